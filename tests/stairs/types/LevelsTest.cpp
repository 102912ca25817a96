/*
 * Checks how levels are sorted by elevation and how many flights of a stairs fit up to a given
 * level. Each test creates its levels in a document with an open transaction and passes their ids
 * to StairsUtils. The outcome is read from several places: the result code, the output arguments,
 * the failures posted to the undo stack and the warnings kept in the document.
 */
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/UndoStack.h"
#include "Velkin/Level.h"
#include "frame/AscendraFailures.h"
#include "stairs/types/Types.h"

namespace {

class Levels : public testing::Test {
 protected:
  ElementId addLevel(double elevation) {
    return document.addElement(makeOwner<Level>(ControlledDocAccess(&document), elevation));
  }
  ADocument document;
  // Declared after the document it refers to, so it is constructed later and destroyed first.
  Transaction transaction{&document, "Test"};
};

TEST_F(Levels, AreSortedWithUnknownIdsLast) {
  const ElementId high = addLevel(20), low = addLevel(-5), middle = addLevel(10);
  Arr<ElementId> ids;
  // Long enough that a library sort leaves its simple method.
  for (int i = 0; i < 20; ++i)
    for (ElementId id : {high, ElementId(999), low, invalidElementId, middle}) ids.append(id);
  StairsUtils::sortLevelsByElevation(&document, ids);
  // Five ids, 20 times each, make 100 places: elevation -5 first, then 10, then 20. The last 40
  // hold the id 999 and the invalid id in any order, as both lead to no level and compare equal to
  // nullptr.
  for (std::size_t i = 0; i < 100; ++i)
    EXPECT_EQ(document.get<Level>(ids[i]), i < 20   ? document.get<Level>(low)
                                           : i < 40 ? document.get<Level>(middle)
                                           : i < 60 ? document.get<Level>(high)
                                                    : nullptr);
  // One warning for each of the 40 unknown ids, however often the sort compares them.
  EXPECT_EQ(takeWarnings(), std::vector<std::string>(40, "Where is the level?"));
}

TEST_F(Levels, CountTheFlightsBetweenThem) {
  const ElementId base = addLevel(2), top = addLevel(12);
  // With the base at 2 and a height of 10, a level at 32 gives (32 - 2) / 10 = 3 flights, and 1e-9
  // more changes nothing. A level at 27 gives 2.5, which counts as 2. A level no higher than the
  // top, or a height of about 0, leaves 1 flight.
  const struct {
    double upTo, height;
    // Whether a pointer for the level error is passed. Without one, a level that is too low is
    // reported by a different failure.
    bool wantsLevelError;
    int flights;
    Err result;
    bool levelError;
    const FailureIdConstant* failure;
  } cases[] = {
      {32, 10, true, 3, 0, false, nullptr},
      {32 + 1e-9, 10, true, 3, 0, false, nullptr},
      {27, 10, true, 2, 0, false, nullptr},
      {12, 10, true, 1, 1, true, &AscendraFailures::MultistoryLevelBelowTopbottomLevel},
      {0, 10, false, 1, 0, false, &AscendraFailures::MultistoryLevelBelowTopbottomLevelError},
      {32, 0, true, 1, 0, true, nullptr},
      {32, 1e-8, true, 1, 0, true, nullptr},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.upTo);
    SubTransaction undone(&document);
    undone.start();
    // Failures are counted from here, so those of earlier cases do not matter.
    const auto failuresBefore = document.undoStack().failures().size();
    int flights = 0;
    bool levelError = false;
    EXPECT_EQ(StairsUtils::getNumFlightsForStair(&document, ElementId(77), addLevel(c.upTo), top, base, 0, c.height,
                                                 &flights, c.wantsLevelError ? &levelError : nullptr, false, true),
              c.result);
    EXPECT_EQ(flights, c.flights);
    // Where no pointer was passed, this is still the initial false.
    EXPECT_EQ(levelError, c.levelError);
    const auto& failures = document.undoStack().failures();
    ASSERT_EQ(failures.size() - failuresBefore, c.failure ? 1u : 0u);
    if (c.failure) {
      EXPECT_EQ(failures.back()->getFailureDefinitionId(), FailureDefinitionId(*c.failure));
    }
  }
}

TEST_F(Levels, AStairsThatEndsBetweenFlightsIsWarnedOf) {
  const ElementId base = addLevel(0), stairs = addLevel(0);  // any element bears the warning
  const auto warningsUpTo = [&](double elevation) {
    int flights = 0;
    EXPECT_EQ(StairsUtils::getNumFlightsForStair(&document, stairs, addLevel(elevation), invalidElementId, base, 10, 10,
                                                 &flights, nullptr, true, true),
              ErrCode::ok);
    const ADocWarnings* warnings = ADocWarnings::get(&document);
    // There may be no warnings object at all, which counts as 0.
    return warnings ? warnings->getKept().getAll().size() : 0;
  };
  // 30 / 10 and 40 / 10 are whole flights, 25 / 10 is not. The order matters: the last call shows
  // that the warning of the second is withdrawn once the stairs fits again.
  EXPECT_EQ(warningsUpTo(30), 0u);
  EXPECT_EQ(warningsUpTo(25), 1u);
  EXPECT_EQ(warningsUpTo(40), 0u);
}

}  // namespace
