#include <functional>

#include "TolvaneDB/FailureDefinition.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/UndoStack.h"
#include "fixtures/House.h"
#include "fixtures/Loops.h"

namespace {

using Justification = StairsRunLocationPathJustification;
constexpr double nan = std::numeric_limits<double>::quiet_NaN();

// "argument: message" of what is thrown.
std::string complaintOf(const std::function<void()>& call) {
  try {
    call();
  } catch (const ArgumentException& fault) {
    return fault.getArgument().utf8() + ": " + fault.what();
  } catch (const ApplicationException& fault) {
    return fault.what();
  }
  return "none";
}

class WrongInput : public testing::Test {
 protected:
  struct Case {
    std::function<void()> call;
    const char* complaint;  // its beginning
  };
  // Each must tell what is wrong, and change nothing.
  void expectComplaints(const std::vector<Case>& cases) {
    const std::string before = storedForm(document);
    const int depth = document.undoStack().depth();
    for (const auto& [call, complaint] : cases) {
      EXPECT_TRUE(complaintOf(call).starts_with(complaint)) << complaintOf(call);
      EXPECT_TRUE(storedForm(document) == before) << complaint;
      EXPECT_EQ(document.undoStack().depth(), depth) << complaint;
      EXPECT_FALSE(document.regeneration().hasPendingWork()) << complaint;
    }
  }
  std::function<void()> newRun(const XYZ& from, const XYZ& to) {
    return [=, this] {
      const GLine path(from, to);
      StairsRun::createStraightRun(&document, stairsId, &path, Justification::Center);
    };
  }
  std::function<void()> newLanding(const std::vector<XYZ>& corners, double height, bool isClosed = true) {
    return [=, this] {
      const CurveLoop boundary = isClosed ? closedPolyline(corners) : polyline(corners);
      StairsLanding::createSketchedLanding(&document, stairsId, &boundary, height);
    };
  }
  std::function<void()> connect(ElementId lower, ElementId upper) {
    return [=, this] { StairsLanding::createAutomaticLanding(&document, lower, upper); };
  }

  House house{{"", {FlightPlan::BackOnTheLeft}}};
  ADocument& document = house.document;
  StairsElement& stairs = house.stairs();
  const ElementId stairsId = house.stairsId, foreign = ElementId(99999);
  const GLine path{{20, 0, 0}, {25, 0, 0}};
  const std::vector<XYZ> square{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}};
};

TEST_F(WrongInput, ForRuns) {
  const char* const notValid = "locationPath: The input locationPath is not a valid location path line";
  Transaction transaction(&document, "edit");
  expectComplaints({
      {[&] { StairsRun::createStraightRun(nullptr, stairsId, &path, Justification::Center); }, "document: "},
      {[&] { StairsRun::createStraightRun(&document, stairsId, (const GLine*)nullptr, Justification::Center); },
       "locationPath: The argument locationPath is null."},
      {[&] { StairsRun::createStraightRun(&document, foreign, &path, Justification::Center); }, "stairsId: "},
      {[&] { StairsRun::createStraightRun(&document, house.ground, &path, Justification::Center); }, "stairsId: "},
      {newRun({1, 1, 0}, {1, 1, 0}), notValid},
      {newRun({1, 1, 0}, {1, 1, 10}), notValid},
      {newRun({1, 1, 0}, {8, 1, 3}), notValid},
      {newRun({1, 1, -1}, {8, 1, -1}), notValid},
      {newRun({1, 1, 0}, {3e9, 1, 0}), notValid},
      {newRun({1, 1, 0}, {nan, 1, 0}), "locationPath: "},
      {newRun({1, 1, nan}, {8, 1, nan}), "locationPath: "},
      {[&] { house.run(0).setActualRunWidthForAPI(nan); }, "runWidth: "},
      {[&] { house.run(0).setRelativeBottomElevationForAPI(4.9); }, "baseElevation: "},
      {[&] { house.run(0).setRelativeTopElevationForAPI(nan); }, "topElevation: "},
  });
}

TEST_F(WrongInput, ForLandings) {
  const char* const notClosed = "curveLoop: The curveLoop is not closed.";
  Transaction transaction(&document, "edit");
  expectComplaints({
      {connect(house.runs[0], house.runs[0]), "Cannot create automatic landing(s) between stairs runs"},
      {connect(house.runs[0], house.runs[1]), "Cannot create automatic landing(s) between stairs runs"},
      {connect(foreign, house.runs[1]), "firstRunId: "},
      {connect(house.runs[0], house.landings[0]), "secondRunId: "},
      {[&] { StairsLanding::createAutomaticLanding(nullptr, house.runs[0], house.runs[1]); }, "document: "},
      {newLanding({}, 3, false), notClosed},
      {newLanding({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}, 3, false), notClosed},
      {newLanding({{0, 0, 0}, {4, 4, 0}, {4, 0, 0}, {0, 4, 0}}, 3), notClosed},
      {newLanding({{nan, 0, 0}, {4, 0, 0}, {2, 3, 0}}, 3), notClosed},
      {newLanding({{0, 0, 0}, {1e-4, 0, 0}, {0, 1e-4, 0}}, 3), "The input curves don't satisfy restrictions"},
      {newLanding(square, 0.1), "baseElevation: The baseElevation is less than half of the riser height"},
      {newLanding(square, nan), "baseElevation: "},
      {[&] { house.landing(0).setRelativeBaseElevation(nan); }, "height: "},
  });
}

TEST_F(WrongInput, ForStairsAndLevels) {
  Transaction transaction(&document, "edit");
  expectComplaints({
      {[&] { stairs.setActualTreadDepth(nan); }, "actualTreadDepth: "},
      {[&] { stairs.setActualTreadDepth(0); }, "actualTreadDepth: "},
      {[&] { stairs.setDesiredNumberOfRisers(0); }, "numberOfRisers: "},
      {[&] { stairs.setBaseLevelId(house.runs[0]); }, "baseLevelId: "},
      {[&] { stairs.setBaseLevelId(invalidElementId); }, "baseLevelId: "},
      {[&] { stairs.setTopLevelId(house.runs[0]); }, "topLevelId: "},
      {[&] { stairs.setMultistoryUpToLevelId(house.runs[0]); }, "multistoryUpToLevelId: "},
      {[&] { stairs.setStairsHeightForAPI(12); }, "The stairs top level is not \"None\""},
      {[&] { house.level(house.upper).setElevation(nan); }, "elevation: "},
  });
}

TEST_F(WrongInput, ForTheEditMode) {
  const char* const notPermitted = "This StairsEditScope is not permitted to start at this moment";
  StairsEditScope second(&document, "Second");
  expectComplaints({
      {[&] { StairsEditScope(nullptr, "Stairs"); }, "document: "},
      {[&] { StairsEditScope(&document, ""); }, "transactionName: "},
      {[&] { second.start(house.ground, house.upper); }, notPermitted},
      {[&] { second.start(stairsId); }, notPermitted},
      {newRun({20, 0, 0}, {25, 0, 0}), "document: The document is read-only, or no transaction is open."},
  });
  EXPECT_EQ(house.scope->commit(), ErrCode::ok);
  EXPECT_NE(house.scope->commit(), ErrCode::ok);
  EXPECT_NE(house.scope->cancel(), ErrCode::ok);
  expectComplaints({
      {[&] { second.start(house.upper, house.ground); }, "topLevelId: Top level should be higher than base level."},
      {[&] { second.start(house.ground, house.ground); }, "topLevelId: "},
      {[&] { second.start(foreign, house.upper); }, "baseLevelId: "},
      {[&] { second.start(house.ground); }, "stairsId: "},
  });
  Transaction transaction(&document, "edit");
  const char* const notInMode = "The stairs element represented by stairsId is not in an active StairsEditScope.";
  expectComplaints({
      {newRun({20, 0, 0}, {25, 0, 0}), notInMode},
      {newLanding(square, 3), notInMode},
      {[&] { second.start(stairsId); }, notPermitted},
  });
}

// Values that turn out to be impossible only when everything follows them: the transaction says why it is rolled back.
TEST_F(WrongInput, IsRefusedWithTheTransaction) {
  const std::string before = storedForm(document);
  const struct {
    std::function<void()> change;
    const char* failure;
  } cases[] = {
      {[&] { stairs.setDesiredNumberOfRisers(1000000); }, "RiserHeightIsTooSmall"},
      {[&] { stairs.setTopLevelId(house.ground); }, "StairsTopLowerThanBaseFailure"},
      {[&] { house.level(house.upper).setElevation(-1); }, "StairsTopLowerThanBaseFailure"},
      {[&] { house.landing(0).setRelativeBaseElevation(9.9); }, "IntermediateLandingHigherThanTopRunFailure"},
      {[&] { house.run(0).setActualRunWidthForAPI(20000); }, "StairsAutomaticLandingLayoutFailure"},
  };
  for (const auto& [change, failure] : cases) {
    Transaction transaction(&document, "edit");
    change();
    EXPECT_EQ(transaction.commit(), TransactionStatus::RolledBack) << failure;
    std::string reasons;
    for (const auto& message : document.reportedFailures())
      reasons += FailureDefinition::find(message->getFailureDefinitionId())->getMessage().name;
    EXPECT_NE(reasons.find(failure), std::string::npos) << reasons;
    document.reportedFailures().clear();
    EXPECT_TRUE(storedForm(document) == before) << failure;
  }
}

}  // namespace
