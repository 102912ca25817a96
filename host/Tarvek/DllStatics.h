#pragma once
#include <vector>

class Singleton;

// The anchor of a module's singletons; a static, zero-initialised object of the module.
struct DllRoots {
  Singleton* newest = nullptr;
};

// An object of which a module has one. It lives until the module's last teardown.
class Singleton {
 public:
  static void _registerSingleton(Singleton* object, DllRoots& roots);  // takes the object over
  // Destroys all, newest first.
  static void _nukeAllFromOneDll(DllRoots& roots);

 protected:
  virtual ~Singleton() = default;
  // Called before the object is destroyed: clears the module's pointer to it.
  virtual void breakIdentity() {}

 private:
  Singleton* m_older = nullptr;
};

// How the host knows a module; a static, constant-initialised object of the module.
struct DllStatics {
  enum Reason { ProcessDetach = 0, ProcessAttach = 1, ThreadAttach = 2, ThreadDetach = 3 };

  const char* name;
  DllRoots* roots;

  // What a module's entry function calls. Not 0 for success. What a module registered withdraws itself when the
  // library unloads, so there is nothing else to do here.
  static int DllMainFunc(const DllStatics& statics, void* handle, int reason);

  struct Notification {
    const DllStatics* statics;
    int reason;
  };
  static std::vector<Notification>& notifications();
};
