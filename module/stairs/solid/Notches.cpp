#include "stairs/solid/Notches.h"

#include "curves/CurveHistTypes.h"
#include "curves/CurvePlacement.h"
#include "curves/SharedSides.h"
#include "frame/Warn.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "stairs/component/TreadLoops.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/solid/Neighbours.h"
#include "stairs/solid/SolidDiagnosis.h"
#include "sweep/tread/TabsAndNotches.h"
#include "sweep/tread/TreadRecord.h"

namespace {

enum NotchEnd : std::size_t { notchAtTop, notchAtBottom, numNotchEnds };

const Arr<const StairsRunAndLanding*>& neighboursAt(const ComponentNeighbours& neighbours, NotchEnd end) {
  return end == notchAtTop ? neighbours.next : neighbours.previous;
}

const GCurve* notchDrivenCurve(const StairsRun& run, NotchEnd end) {
  const OwnerArr<GCurve>& curves = run.getNotchDrvCrvArr();
  return curves.size() == numNotchEnds ? curves[end].get() : nullptr;
}

// The end of the run lies to its left.
Owner<GCurve> makeNotchDrivenCurve(const StairsRun& run, NotchEnd end, GeomGenerator& generator) {
  const bool isTop = end == notchAtTop;
  const StairsType* type = run.getStairsType();
  if (!type || (isTop ? run.getEndWithRiser() : run.getBeginWithRiser())) return nullptr;
  const auto beside = neighboursAt(ComponentNeighbours(run), end);
  if (!beside.empty() && beside.front()->isRun()) return nullptr;

  const int tread = isTop ? run.getNumberOfTreads() - 1 : 0;
  const RiserChain* riser = run.getCompatibleCrvInfo().getRiserItorAtIdx(tread + isTop).get();
  CurveLoop line;
  if (StairsRailingGRepConstructionUtils::addBoundaryChainToLoop(riser, &line, &generator, CurveHistType::treadOutline,
                                                                 !isTop, isTop, 0) != ErrCode::ok)
    return warnAnd("Fail to get the driven curve for notch.", nullptr);
  if (line.numCurves() != 1) return nullptr;
  moveCurveToElevation(*line.first(), run.getHeightAtRiserNew(tread) - run.getTreadOrLandingThickness(tread) -
                                          type->getNotchThickness());
  return line.remove(0);
}

// The block that the type asks for, in the middle of the edge.
TabOrNotch makeNotchBlock(const GCurve& edge, const StairsRunAndLanding& component, double sideMargin = 0) {
  const StairsType& type = *component.getStairsType();
  const double width = type.getNotchWidthStyle() == StairsNotchWidthStyle::FullRunWidth ? edge.approxLength()
                       : type.getNotchWidthStyle() == StairsNotchWidthStyle::Custom     ? type.getNotchCustomWidth()
                                                                                        : 0;
  const XYZ middle = edge.evaluate(0.5, true), half = edge.unitTangent(0.5, true) * (width / 2 + sideMargin);
  return {.ends = {middle - half, middle + half},
          .reach = type.getNotchExtension(),
          .thickness = type.getNotchThickness(),
          .id = static_cast<int>(edge.getId()),
          .material = component.getFillerMaterialId()};
}

// The room that a block needs, with the gaps of the type behind and below it.
TabOrNotch withClearance(TabOrNotch block, const StairsType& type, double slabThickness) {
  block.gap = type.getNotchHorizontalGap();
  block.slabThickness = slabThickness;
  if (std::abs(block.reach) <= almostZero) return block;
  block.reach += block.reach > 0 ? block.gap : -block.gap;
  block.thickness += type.getNotchVerticalGap();
  for (XYZ& end : block.ends) end.z -= type.getNotchVerticalGap();
  return block;
}

void handOverFloorCut(StairsRun& run, const GCurve& edge, const SolidBuild& build) {
  const StairsType& type = *run.getStairsType();
  const auto* runType = run.getOther<StairsRunType>(run.getTypeId());
  TabOrNotch room = withClearance(makeNotchBlock(edge, run, type.getNotchHorizontalGap()), type,
                                  runType ? runType->getStructuralDepth() : 0);
  room.id = static_cast<int>(edge.getId() << 8);
  Owner<Geometry> solid;
  if (makeTabOrNotchGeom(room, build, solid) != ErrCode::ok) return;
  showIntermediateSolid(*solid, "TabGeom2CutFloor", "TabGeom2CutFloor_%I64d", run.getId());
  solid->setGeomGenerator(nullptr);
  run.addGeoms2CutFloor(std::move(solid));
}

Err createNotchGeomAtEnd(StairsRun& run, NotchEnd end, const SolidBuild& build, Geometry& body, bool& isTooThick,
                         bool& isWhole) {
  const GCurve* edge = notchDrivenCurve(run, end);
  if (!edge || std::abs(run.getStairsType()->getNotchExtension()) <= almostZero) return ErrCode::failed;
  const auto beside = neighboursAt(ComponentNeighbours(run), end);
  const auto* landing = beside.empty() ? nullptr : as<StairsLanding>(beside.front());
  TabOrNotch block = makeNotchBlock(*edge, run);
  const bool isTab = block.reach > almostZero;
  if (!isTab) block = withClearance(block, *run.getStairsType(), landing ? landing->getThickness() : 0);

  const bool exceedsLanding = landing && block.thickness > landing->getThickness() + almostZero;
  isTooThick |= exceedsLanding;
  if (run.getCutPlaneElev() + almostZero > block.ends[0].z + block.thickness) return ErrCode::ok;
  if (const Err err = addTabOrNotchGeom(block, build, isTab, body)) return isWhole = false, err;
  if (isTab && !exceedsLanding) handOverFloorCut(run, *edge, build);
  return ErrCode::ok;
}

const GCurve* notchDrivenCurveAt(const StairsLanding& landing, const StairsRun& run) {
  const ComponentNeighbours neighbours(run);
  for (const NotchEnd end : {notchAtTop, notchAtBottom})
    if (const auto& beside = neighboursAt(neighbours, end); beside.size() == 1 && beside.front() == &landing)
      if (const GCurve* curve = notchDrivenCurve(run, end)) return curve;
  return nullptr;
}

// A recess for each tab of a run, a nib for each notch. They reach from the lower edge of the run's block up to the
// tread of the landing, which may be thicker or thinner than that of the run.
Err createLandingNotchGeom(const StairsLanding& landing, const Arr<FillerRecord>& fillers, const SolidBuild& build,
                           Geometry& body, bool& isWhole) {
  constexpr double recessMargin = 1.0 / 192;
  const StairsType& type = *landing.getStairsType();
  if (std::abs(type.getNotchExtension()) <= almostZero) return ErrCode::ok;
  const bool isNib = type.getNotchExtension() < 0;
  const double top = landing.getBaseElevation() - landing.getTreadThickness();

  Arr<ElementId> runs;
  OwnerArr<CurveLoop> risers = landing.getRiserCurves(&runs);
  if (risers.size() != runs.size())
    return warnAnd(
        "StairsLanding::getRiserCurves() returns unexpected riser curves number or level landing doesn't "
        "connect expected number of runs.");
  const SharedSides sides = sidesOf(fillers);
  for (std::size_t i = 0; i < risers.size(); ++i) {
    const auto* run = landing.getOther<StairsRun>(runs[i]);
    const GCurve* ofRun = run ? notchDrivenCurveAt(landing, *run) : nullptr;
    if (!ofRun || !risers[i] || risers[i]->numCurves() != 1) continue;
    const double bottom = ofRun->getEnd(0).z;
    if (bottom > top - almostZero) continue;
    GCurve& edge = *risers[i]->first();
    moveCurveToElevation(edge, bottom);
    edge.flip();
    TabOrNotch block = makeNotchBlock(edge, landing, isNib ? 0 : recessMargin);
    block.thickness = top - bottom;
    if (!isNib) block = withClearance(block, type, landing.getThickness());
    sides.giveTo(block.ends);  // so that blocks side by side end in one face, too
    if (addTabOrNotchGeom(block, build, isNib, body) != ErrCode::ok) isWhole = false;
  }
  return ErrCode::ok;
}

void updateRiserAtNotchWarnings(const StairsRun& run, bool hasNotches) {
  using End = StairsComponentLogicJoinEndType;
  for (const StairsLogicJoin& join : run.getLogicJoinInfo().getAllJoins()) {
    const bool hasRiser =
        join.getThisJoinEndType() == End::ET_RunStart ? run.getBeginWithRiser() : run.getEndWithRiser();
    AscendraBasicWarning({run.getId(), join.getPeerElementId()}, AscendraBasicWarning::RunJoiningLandingWithRiserNotch)
        .updateWarning(run.getDocAccess(), hasNotches && hasRiser && join.getPeerJoinEndType() == End::ET_Landing);
  }
}

}  // namespace

void updateNotchDrivenCurves(StairsRun& run, GeomGenerator& generator) {
  OwnerArr<GCurve> curves;
  for (NotchEnd end : {notchAtTop, notchAtBottom}) curves.append(makeNotchDrivenCurve(run, end, generator));
  run.getNotchDrvCrvArrForWrite() = std::move(curves);
}

Err createNotchGeom(StairsRunAndLanding& component, const Arr<FillerRecord>& fillers, const SolidBuild& build,
                    Geometry& body, bool& isWhole) {
  const StairsType* type = component.getStairsType();
  if (!type) return warnAnd("No stairs type.");
  // Of a run that lies on the floor, the cut plane may leave no body.
  const bool hasNotches = type->createNotch_() && !body.geomIsEmpty();

  auto* run = as<StairsRun>(&component);
  if (!run) {
    if (hasNotches &&
        (createLandingNotchGeom(static_cast<StairsLanding&>(component), fillers, build, body, isWhole) || !isWhole))
      warn("Fail to generate landing tab.");
    return ErrCode::ok;
  }
  updateRiserAtNotchWarnings(*run, hasNotches);
  bool isTooThick = false, isMade = !hasNotches;
  if (hasNotches)
    for (NotchEnd end : {notchAtBottom, notchAtTop})
      isMade |= createNotchGeomAtEnd(*run, end, build, body, isTooThick, isWhole) == ErrCode::ok;
  AscendraBasicWarning(run->getId(), AscendraBasicWarning::NotchThicknessIsLargerThanLanding)
      .updateWarning(run->getDocAccess(), isTooThick);
  return isMade ? ErrCode::ok : ErrCode::failed;
}
