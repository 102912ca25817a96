#pragma once
#include "Tarvek/Registered.h"
#include "Tarvek/RuntimeClass.h"

// What the command that purges unused types does with those of a class. A module announces it by a static object.
class PurgeUnusedTest : public Registered<PurgeUnusedTest> {
 public:
  static constexpr int generatedSymbol = 2;  // not the user's to purge: it goes with its owner

  const ARuntimeClass* getElementClass() const { return m_class; }
  int getVerdict() const { return generatedSymbol; }

 protected:
  explicit PurgeUnusedTest(const ARuntimeClass* elementClass) : m_class(elementClass) {}

 private:
  const ARuntimeClass* m_class;
};

template <class Class>
struct PurgeUnusedTestImpl : PurgeUnusedTest {
  PurgeUnusedTestImpl() : PurgeUnusedTest(Class::s_GetARunTimeClass()) {}
};
