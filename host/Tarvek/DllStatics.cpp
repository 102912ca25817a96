/*
 * Chains a module's singletons through `m_older`, destroys them from the newest back, and logs a
 * module's notifications without acting on them.
 */
#include "Tarvek/DllStatics.h"

#include <utility>

#include "Tarvek/BoundedLog.h"

void Singleton::_registerSingleton(Singleton* object, DllRoots& roots) {
  object->m_older = std::exchange(roots.newest, object);
}

void Singleton::_nukeAllFromOneDll(DllRoots& roots) {
  while (Singleton* object = roots.newest) {
    // Unlinked before `delete`, since `m_older` dies with the object.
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
  appendToLog(notifications(), {&statics, reason});
  return 1;
}
