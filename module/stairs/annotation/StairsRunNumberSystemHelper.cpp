// The numbers of a run stand at its nosings.
#include "Orbisk/Plane.h"
#include "TolvaneDB/ParamTable.h"
#include "Velkin/DBView.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopRange.h"
#include "curves/CurveLoopUtils.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"

namespace {

using ReferenceOption = StairsNumberSystemReferenceOption;

bool looksLevel(const DBView& view) { return std::abs(view.getLookingDirection().z) < almostZero; }

CurveLoop projectLoopOnView(const CurveLoop& loop, const DBView& view) {
  CurveLoop projected;
  for (Owner<GCurve>& curve : StairsGRepUtils::projectCurvesOnViewPlane(loop.getCurveArray(), view))
    projected.append(std::move(curve));
  return projected;
}

class StairsRunNumberSystemHelper : public NumberSystemHelper {
 public:
  // The cast is unchecked; it holds because the factory below is registered for StairsRun. The run
  // is kept by reference, so the helper must not outlive it.
  explicit StairsRunNumberSystemHelper(Element& element)
      : NumberSystemHelper(element), m_run(static_cast<const StairsRun&>(element)) {}

  Arr<GeomRef> getNosingCurves(ElementId numberParameter) const override {
    const bool ofRisers = numberParameter == ElementId(NumberParameter::riser);
    if (!ofRisers && numberParameter != ElementId(NumberParameter::tread)) return {};
    const Arr<const CurveLoop*> nosings = m_run.getOrderedNosingCurvesRef();
    // Example with five nosings, indices 0 to 4: if the run begins and ends with a riser, risers
    // get all five, while treads get 0 to 3, and 4 as well only when the run leads on. Without a
    // first riser, risers start at index 1. Without a last riser, index 4 is dropped for both.
    const int first = ofRisers && !m_run.getBeginWithRiser();
    const bool countsLast = m_run.getEndWithRiser() && (ofRisers || leadsOn());
    Arr<GeomRef> items;
    // A nosing without a curve or an id is warned about and skipped; the others still get their
    // items.
    for (int i = first; i < nosings.count() - !countsLast; ++i) {
      if (!nosings[i] || !nosings[i]->first())
        warn("invalid nosing");
      else if (const CurveId id = StairsGRepUtils::getCurveId(*nosings[i]); id == noCurveId)
        warn("invalid nosing tag");
      else
        items.append(GeomRef(m_run.getId(), static_cast<int>(id)));
    }
    return items;
  }

  bool isNumberVisible(const GeomRef&, ElementId) const override {
    const StairsElement* stairs = findStairs();
    return stairs && !isStairsInEditing(m_run.getDocument(), stairs->getId());
  }

  // Counted by heights from the foot of the lowest run.
  std::optional<int> getNumber(const GeomRef& item, ElementId numberParameter) const override {
    const StairsElement* stairs = findStairs();
    if (!stairs) return std::nullopt;
    ElementId topId, bottomId;
    double top = 0, bottom = 0;
    stairs->getTopAndBottomComponents(&topId, &bottomId, &top, &bottom);
    const auto* lowest = m_run.getOther<StairsRun>(bottomId);
    if (!lowest) return warnAnd("cannot get bottom run", std::optional<int>());
    const bool ofTreads = numberParameter == ElementId(NumberParameter::tread);
    const CurveLoop* nosing =
        ofTreads || numberParameter == ElementId(NumberParameter::riser) ? findNosing(item) : nullptr;
    if (!nosing) return std::nullopt;
    // Heights are taken from the lowest run, so the numbers go on from run to run. With a riser
    // height of 0.5 and base index 1, a nosing at 0.98 gives 1.96; adding 0.5 and cutting off the
    // fraction makes 2, so a small error in height does not shift the number. For treads, when the
    // lowest run has no first riser, the nosing at height 0 already bears a tread, and the extra
    // one makes its number 1 instead of 0.
    const double foot = StairsGRepUtils::getCurveLoopEndXYZ(*nosing, 0).z - lowest->getBottomElevation();
    const double number = std::trunc(foot / stairs->getActualRiserHeight() + 0.5) +
                          (ofTreads && !lowest->getBeginWithRiser()) + stairs->getTriserNumberBaseIndex() - 1;
    // A riser height of zero yields infinity or NaN above. Both fail this comparison, as does a
    // number too large for int, so the cast is reached only with a value that fits.
    return std::abs(number) <= std::numeric_limits<int>::max() ? std::optional(static_cast<int>(number)) : std::nullopt;
  }

  std::optional<XYZ> getTagTestPoint(const GeomRef& item, ElementId, int option) const override {
    const CurveLoop* nosing = findNosing(item);
    if (!nosing) return std::nullopt;
    if (!Enum::findMember<ReferenceOption>(option)) warn("unsupported reference option");
    // Every option but the two right ones, even an unsupported one after its warning, takes the
    // point at a quarter of the nosing's length.
    const bool isRight = option == ReferenceOption::Right || option == ReferenceOption::RightQuarter;
    XYZ point = StairsGRepUtils::getPositionAtLengthRatio(*nosing, isRight ? 0.75 : 0.25).getPoint();
    // No tread lies on a last riser.
    if (nosing == m_run.getOrderedNosingCurvesRef().back() && m_run.getEndWithRiser() && !leadsOn())
      point.z -= m_run.getTreadThickness();
    return point;
  }

  Owner<CurveLoop> getReferencePathCurve(int option) const override {
    if (!Enum::findMember<ReferenceOption>(option)) return warnAnd("unsupported reference path", Owner<CurveLoop>());
    // Indexed by the number of the option, so the order here must match the values of
    // ReferenceOption; the check above keeps the index in range.
    const CurveLoop* const byOption[] = {m_run.getRunPath3D(), m_run.getLeftBoundary3D(), m_run.getRightBoundary3D(),
                                         m_run.getLeftQuarter3D(), m_run.getRightQuarter3D()};
    return byOption[option] ? byOption[option]->copy() : nullptr;
  }

  Owner<Pick> getReference(int option) const override {
    return m_run.getNumberSystemReference(static_cast<ReferenceOption::Enum>(option));
  }
  bool isValidReference(const Pick& pick) const override { return m_run.isValidStairsNumberSystemReference(pick); }
  int getReferenceOptionFromPick(const Pick& pick) const override {
    return isValidReference(pick) ? m_run.getNumberSystemReferenceOption(pick) : -1;
  }

  // From the side a nosing is a point; the level line through it stands in for it.
  std::optional<Placement> computeNumberPlacement(const GeomRef& item, ElementId, const DBView& view,
                                                  int option) const override {
    const CurveLoop* nosing = findNosing(item);
    const Owner<CurveLoop> path = nosing ? getReferencePathCurve(option) : nullptr;
    if (!path) return std::nullopt;
    const bool isSideView = looksLevel(view);
    CurveLoop level;
    if (isSideView) {
      // The cross product is level and lies in the view plane. Looking along (0, 1, 0) it is (1,
      // 0, 0), so a nosing that starts at (2, 3, 1) gives a line from there to (3, 3, 1).
      const XYZ start = StairsGRepUtils::getCurveLoopEndXYZ(*nosing, 0);
      level.append(makeOwner<GLine>(start, start + vecCross(view.getLookingDirection(), zAxis)));
    }
    const CurveLoop across = projectLoopOnView(isSideView ? level : *nosing, view),
                    along = projectLoopOnView(*path, view);
    const auto crossings = StairsGRepUtils::intersectCurveLoops(across, along, !isSideView, true, false);
    if (crossings.empty()) return std::nullopt;
    // Only the first crossing is used; the last one serves to detect a second place. With a single
    // crossing both are the same, the distance is 0 and no warning follows.
    const auto& [onItem, onPath] = crossings.front();
    // Two curves of the path end at each nosing, and both meet it there.
    if (const auto& [lastOnItem, lastOnPath] = crossings.back();
        vecDist(lastOnPath.getPoint(), onPath.getPoint()) > vertexTolerance)
      warn("have multiple intersections");
    // The curves are copied because the loops they come from are local to this call.
    Placement placement{onPath.getCurve()->copy(), onItem.getCurve()->copy()};
    // Makes the item's curve start at the crossing and span one unit of its parameter.
    if (isSideView) placement.onItem->boundCurve(onItem.param, onItem.param + 1);
    return placement;
  }

  double getNumberOffset(const GeomRef&, ElementId, const DBView& view, int justifyOption) const override {
    if (!Enum::findMember<NumberSystemJustify>(justifyOption)) return warnAnd("not implemented", 0.0);
    const StairsElement* stairs = findStairs();
    const double step = !stairs ? 0 : looksLevel(view) ? stairs->getActualRiserHeight() : stairs->getActualTreadDepth();
    // Half a step for each place away from Center. With a tread depth of 1 and a view scale of 48,
    // the option one above Center gives 1 * 1 / 2 * 48 = 24 and the one below gives -24. Without a
    // stairs the step, and so the offset, is 0.
    return (justifyOption - NumberSystemJustify::Center) * step / 2 * view.getViewScale_();
  }

  ElementId createNumberSystemWithOptions(ADocument* document, ElementId viewId, const HostOrLinkElementId& host,
                                          TagOrientation::Enum orientation, int option, double referenceOffset,
                                          const HostOrLinkElementId& placementLevelId) const override {
    return withLook(
        NumberSystem::create(document, viewId, host, static_cast<ReferenceOption::Enum>(option), placementLevelId),
        orientation, referenceOffset);
  }
  ElementId createNumberSystem(ADocument* document, ElementId viewId, const HostOrLinkElementId& host,
                               TagOrientation::Enum orientation, const Pick& reference,
                               double referenceOffset) const override {
    return withLook(NumberSystem::create(document, viewId, host, reference), orientation, referenceOffset);
  }

 private:
  static ElementId withLook(NumberSystem* numbers, TagOrientation::Enum orientation, double referenceOffset) {
    if (!numbers) return invalidElementId;
    numbers->setNumberSystemOrientation(orientation);
    numbers->setReferenceOffset(referenceOffset);
    return numbers->getId();
  }

  // Warns but still returns null, so each caller has to test the result.
  const StairsElement* findStairs() const {
    if (!m_run.getStairs()) warn("cannot get stairs from run");
    return m_run.getStairs();
  }

  // A run that is joined to something at its end has a tread at its last nosing even when it ends
  // with a riser.
  bool leadsOn() const { return m_run.getLogicJoinInfo().findAtEnd(StairsComponentLogicJoinEndType::ET_RunEnd); }

  // The way back from a GeomRef made by getNosingCurves. The pointer comes out of the run's own
  // ordered list, which lets getTagTestPoint compare it with the last entry.
  const CurveLoop* findNosing(const GeomRef& item) const {
    if (item.getElementId() != m_run.getId()) return warnAnd<const CurveLoop*>("invalid parameter.", nullptr);
    for (const CurveLoop* nosing : m_run.getOrderedNosingCurvesRef())
      if (nosing && nosing->first() && static_cast<int>(StairsGRepUtils::getCurveId(*nosing)) == item.getReferenceId())
        return nosing;
    return warnAnd<const CurveLoop*>("invalid geom ref to tag", nullptr);
  }

  const StairsRun& m_run;
};

const HelperImpl::HelperFactory<StairsRunNumberSystemHelper, NumberSystemHelper::FactorySlot> runNumbersFactory(
    StairsRun::s_GetARunTimeClass());

const ParamTableInit referenceOptionParameter([](ParamTable& table) {
  auto definition = makeOwner<ParamDefComboStatic>(ElementId(NumberSystemParameter::referenceOption));
  definition->setEnumVersion({1, 0, 0});
  // The entries go from left to right across the run. Each brings its own enum value, so this
  // order need not match that of the array in getReferencePathCurve.
  definition->addImpl(ReferenceOption::Left, {"String_Ascendra_LeftBoundary", 6190});
  definition->addImpl(ReferenceOption::LeftQuarter, {"String_Ascendra_LeftQuarter", 6306});
  definition->addImpl(ReferenceOption::Center, {"String_Ascendra_StairsPath", 6122});
  definition->addImpl(ReferenceOption::RightQuarter, {"String_Ascendra_RightQuarter", 6307});
  definition->addImpl(ReferenceOption::Right, {"String_Ascendra_RightBoundary", 6191});
  table.addParam(std::move(definition));
});

}  // namespace
