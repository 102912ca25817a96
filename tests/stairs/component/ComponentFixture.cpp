#include "stairs/component/ComponentFixture.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(TestRun, 1)
RUNTIME_CLASS_IMPL(TestLanding, 1)

TestRun::TestRun(const ControlledDocAccess& access, ElementId stairs, const XYZ& start, int numRisers)
    : StairsRunAndLanding(access, stairs), start(start), numRisers(numRisers), top(start.z + numRisers * 0.5) {
  makeLayout();
}

Owner<CurveLoop> TestRun::getStairsPath() const {
  if (!hasPath) return makeOwner<CurveLoop>();
  return owned(polyline({start, start + XYZ(0, (numRisers - 1) * treadDepth, 0)}));
}

void TestRun::makeLayout() {
  const double length = (numRisers - 1) * treadDepth;
  const XYZ left(-width / 2, 0, 0), right(width / 2, 0, 0), up(0, 1, 0);
  std::array<OwnerArr<GCurve>, 2> boundaries;
  boundaries[0].append(makeOwner<GLine>(start + left, start + left + up * length));
  boundaries[1].append(makeOwner<GLine>(start + right, start + right + up * length));
  OwnerArr<GCurve> risers;
  for (int i = 0; i < numRisers; ++i)
    risers.append(makeOwner<GLine>(start + left + up * (i * treadDepth), start + right + up * (i * treadDepth)));
  getCompatibleCrvInfoForWrite().generateRunLayout(boundaries, risers);
  FailureDefinitionId failure;
  ElementIdSet failing;
  generateIntAndBdryInfo(&failure, &failing);
}

Err TestRun::computePartOfStairsLoop(const CurveLoop* loop, const GeomGenerator*, bool,
                                     const crs::Map<ElementId, bool>& front, bool right, bool, int, Arr<bool>& wanted,
                                     Arr<ElementId>* components) const {
  for (int i = 0; i < loop->numCurves(); ++i) {
    wanted.append(i == 0 ? front.at(getId()) : right);
    components->append(i == 0 ? getId() : invalidElementId);
  }
  return ErrCode::ok;
}

void TestLanding::getAdjacentBoundaryCurves(ElementId, Owner<CurveLoop>& left, Owner<CurveLoop>& right) const {
  left = makeOwner<CurveLoop>();
  left->appendCopy(*outline.last());
  right = makeOwner<CurveLoop>();
  right->appendCopy(*outline.getCurve(1));
}

ComponentTest::ComponentTest() {
  const auto addType = [&](auto owned) {
    auto* type = owned.get();
    document.addSymbol(std::move(owned));
    return type;
  };
  runType = addType(makeOwner<StairsRunType>(&document));
  landingType = addType(makeOwner<StairsLandingType>(&document));
  stairsType = addType(makeOwner<StairsType>(&document));
  stairsType->setRunTypeId(runType->getId());
  stairs = &addStairs();
  debugWarnings().clear();
}

StairsElement& ComponentTest::addStairs() {
  StairsElement* added = StairsElement::create(&document, stairsType->getId());
  added->setStairsHeight_(10);
  added->setActualRiserHeight(0.5);
  added->setActualTreadDepth(treadDepth);
  return *added;
}

TestLanding& ComponentTest::landingAbove(const TestRun& run, double gap) {
  const double x = run.start.x, y = run.start.y + (run.numRisers - 1) * treadDepth + gap;
  return landing(run.top, {{x - 2, y, 0}, {x + 2, y, 0}, {x + 2, y + 4, 0}, {x - 2, y + 4, 0}});
}

std::string joinsOf(const StairsRunAndLanding& component) {
  std::string text;
  for (const StairsLogicJoin& join : component.getLogicJoinInfo().getAllJoins())
    text += (text.empty() ? "" : " ") + std::to_string(join.getThisElementId().asInteger64()) + "-" +
            std::to_string(join.getPeerElementId().asInteger64());
  return text;
}
