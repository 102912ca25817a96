#pragma once
#include <algorithm>
#include <vector>

// Base of the objects by which a library announces something to the host while it loads. They withdraw themselves when
// the library unloads, so the host never holds on to what is gone.
// Each kind needs its list in one source file of the host: REGISTERED_LIST(DebugModes::DebugMode).
template <class T>
class Registered {
 public:
  Registered(const Registered&) = delete;
  // In order of registration.
  static const std::vector<T*>& all() { return list(); }

 protected:
  Registered() { list().push_back(static_cast<T*>(this)); }
  ~Registered() { std::erase(list(), static_cast<T*>(this)); }

 private:
  static std::vector<T*>& list();
};

// The list is asked before the global objects of its file exist.
#define REGISTERED_LIST(T)                    \
  template <>                                 \
  std::vector<T*>& Registered<T>::list() {    \
    static std::vector<T*> registeredObjects; \
    return registeredObjects;                 \
  }
