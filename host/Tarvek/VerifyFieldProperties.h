#pragma once
#include "Tarvek/Events.h"

class ARuntimeClass;

// Asks the modules how they lay out the types that their field tables rest on. Each observer reports one type.
class VerifyFieldProperties : public Event {
 public:
  using Policy = MutableEventPolicy;

  struct TolvaneClass {
    const ARuntimeClass* runTimeClass = nullptr;
    std::uint16_t plainValueFlags = 0;                      // 257 for a plain value type
    std::uint64_t declaredSize = 0, declaredAlignment = 0;  // of a plain value type, in bytes
    bool isGenerated = false;
    const char* declarationFile = "";
    std::uint64_t size = 0, alignment = 0;  // as compiled
  };
  static_assert(sizeof(TolvaneClass) == 64);

  static EventDispatcher<Policy>& getDispatcherStatic();
  void raise() { getDispatcherStatic().dispatch(*this); }

  void verify(const TolvaneClass& record) { m_records.push_back(record); }
  const std::vector<TolvaneClass>& getRecords() const { return m_records; }

 private:
  std::vector<TolvaneClass> m_records;
};
