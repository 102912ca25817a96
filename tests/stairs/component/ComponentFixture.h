#pragma once
#include <gtest/gtest.h>

#include "Tarvek/DebugModes.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/Transaction.h"
#include "fixtures/Loops.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunType.h"

inline constexpr double treadDepth = 1;

// A straight run of width 4 that climbs along +Y from a point; it begins and ends with a riser.
class TestRun : public StairsRunAndLanding {
  RUNTIME_CLASS(TestRun, StairsRunAndLanding)
 public:
  TestRun() = default;
  TestRun(const ControlledDocAccess& access, ElementId stairs, const XYZ& start, int numRisers);

  // Anew from the fields below.
  void makeLayout();
  void makeInfo();

  XYZ start;
  int numRisers = 0;
  double top = 0, width = 4, belowBase = 0;
  bool beginWithRiser = true, endWithRiser = true, hasPath = true, isSketched = false;
  ElementId typeId, sketchId;

  StairsComponentType::Enum getStairsComponentType() const override { return StairsComponentType::Run; }
  double getMinHeight() const override { return start.z; }
  double getTopElevation() const override { return top; }
  bool getBeginWithRiser() const override { return beginWithRiser; }
  bool getEndWithRiser() const override { return endWithRiser; }
  bool isSketchedRun() const override { return isSketched; }
  double getActualRunWidth() const override { return width; }
  double getLeftStringerWidth() const override { return 0.25; }
  double getRightStringerWidth() const override { return 0.5; }
  int getActualNumberOfTreads() const override { return numRisers - 1; }
  double getExtendBelowRiserBase() const override { return belowBase; }
  ElementId getSketchId() const override { return sketchId; }
  Owner<CurveLoop> getStairsPath() const override;
  std::optional<int> getSupportSideIndex(int tag) const override { return tag % 2; }
  int getSideIdxFromBdryCrvTag(int tag) const override { return tag; }
  int getAdjacentSupportGeomRefTag(int, int) const override { return -1; }
  const GeomStep* getSupportPathGStep() const override { return getGeomSteps().findGStep(1); }
  // The first curve lies at the front, the others at the right.
  Err computePartOfStairsLoop(const CurveLoop* loop, const GeomGenerator*, bool, const crs::Map<ElementId, bool>& front,
                              bool right, bool, int, Arr<bool>& wanted, Arr<ElementId>* components) const override;

 protected:
  ElementId getTypeId_() const override { return typeId; }
};

// A level landing within a closed outline.
class TestLanding : public StairsRunAndLanding {
  RUNTIME_CLASS(TestLanding, StairsRunAndLanding)
 public:
  TestLanding() = default;
  TestLanding(const ControlledDocAccess& access, ElementId stairs, double height, CurveLoop outline)
      : StairsRunAndLanding(access, stairs), height(height), outline(std::move(outline)) {}

  double height = 0, thickness = 0;
  CurveLoop outline;
  bool isAutomatic = false, isU = false;
  int numConversions = 0;
  ElementId typeId;

  StairsComponentType::Enum getStairsComponentType() const override { return StairsComponentType::Landing; }
  double getMinHeight() const override { return height; }
  double getThickness() const override { return thickness; }
  bool getIsAutomatic() const override { return isAutomatic; }
  bool isUShape() const override { return isU; }
  ElementId getSketchId() const override { return invalidElementId; }
  Owner<CurveLoop> getBoundaryCurves() const override { return outline.copy(); }
  Owner<CurveLoop> getBoundaryCurvesExceptRisers() const override { return outline.copy(); }
  const GeomStep* getSupportPathGStep() const override { return getGeomSteps().findGStep(1); }
  // A run ends at the front side, which has the tag 1; the others follow with 2, 3 and 4.
  ElementId runAtFront;
  int getConnectedCurveTag(int tag, int direction) const override { return (tag + (direction ? 0 : 2)) % 4 + 1; }
  bool isRiserCrv(int tag, ElementId* runId, bool* atRunStart, bool*) const override {
    *runId = runAtFront;
    *atRunStart = false;
    return tag == 1;
  }
  int getRiserCrvTagJoinedToRunAtEnd(ElementId, int side, int* end) const override { return *end = side, 1; }
  // The sides that start and end at the front one.
  void getAdjacentBoundaryCurves(ElementId, Owner<CurveLoop>& left, Owner<CurveLoop>& right) const override;
  bool shouldConvertAutoToSketch(const ElementIdPredicate&) const override { return isAutomatic; }
  Err convertToSketched_(ADocument*) override { return ++numConversions, ErrCode::ok; }
  Err generateTreadRunInfo() override { return ErrCode::ok; }

 protected:
  ElementId getTypeId_() const override { return typeId; }
};

// A document with one stairs, whose risers are 0.5 high and whose treads are 1 deep.
class ComponentTest : public testing::Test {
 protected:
  ComponentTest();

  // Adds an element in the open transaction.
  template <class T, class... Args>
  T& add(Args&&... args) {
    auto owned = makeOwner<T>(&document, std::forward<Args>(args)...);
    T& added = *owned;
    document.addElement(std::move(owned));
    return added;
  }
  StairsElement& addStairs();
  // Members of the stairs.
  TestRun& run(const XYZ& start, int numRisers) { return join(add<TestRun>(stairs->getId(), start, numRisers)); }
  TestLanding& landing(double height, std::vector<XYZ> corners) {
    return join(add<TestLanding>(stairs->getId(), height, closedPolyline(std::move(corners))));
  }
  // 4 by 4, with its front side against the top of the run.
  TestLanding& landingAbove(const TestRun& run, double gap = 0);

  template <class T>
  T& join(T& component) {
    component.typeId = component.isRun() ? runType->getId() : landingType->getId();
    stairs->getGroupHelperForWrite()->addMembers(&document, {component.getId()});
    return component;
  }

  // Of the open transaction.
  std::vector<const FailureMessage*> failures() { return FailuresAccessor(document).getFailureMessages(); }
  int numFailures() { return static_cast<int>(failures().size()); }
  bool hasFailure(const FailureDefinitionId& id) {
    return std::ranges::any_of(failures(), [&](const auto* f) { return f->getFailureDefinitionId() == id; });
  }

  ADocument document;
  Transaction transaction{&document, "stairs"};
  StairsRunType* runType;
  StairsLandingType* landingType;
  StairsType* stairsType;
  StairsElement* stairs;
};

// "5-7 7-5": own and peer id of each join.
std::string joinsOf(const StairsRunAndLanding& component);
