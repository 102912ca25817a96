#include "Tarvek/DllStatics.h"

#include <utility>

void Singleton::_registerSingleton(Singleton* object, DllRoots& roots) {
  object->m_older = std::exchange(roots.newest, object);
}

void Singleton::_nukeAllFromOneDll(DllRoots& roots) {
  while (Singleton* object = roots.newest) {
    roots.newest = object->m_older;
    object->breakIdentity();
    delete object;
  }
}

std::vector<DllStatics::Notification>& DllStatics::notifications() {
  static std::vector<Notification> list;
  return list;
}

int DllStatics::DllMainFunc(const DllStatics& statics, void*, int reason) {
  notifications().push_back({&statics, reason});
  return 1;
}
