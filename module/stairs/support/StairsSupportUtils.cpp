/*
 * Turns the sizes of a stairs component and a support type into sweep data and path heights, and
 * collects the curves that one pick can extend to. Sweep data and height shifts both take their
 * sizes from collectSupportSizes, so they agree on the same numbers. The user's overrides of slope
 * and height pass through askForOverride, whether they are looked up by line or by tag. A chain is
 * seeded with the picked curve and grows from component to component along their logic joins,
 * while curve ends are compared in plan.
 */
#include "stairs/support/StairsSupportUtils.h"

#include "Orbisk/Edge.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/Controls.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportType.h"
#include "sweep/SweepCurves.h"

DebugModes::DebugMode DebugModes::Stairs_DumpSupportRegenInfo("Stairs_DumpSupportRegenInfo", 2,
                                                              "Dump stairs support regen info.");

namespace {

SweepInfoData collectSupportSizes(const StairsRunAndLanding& component, const StairsSupportType* type) {
  SweepInfoData data;
  // Without stairs the riser height keeps the default of the data.
  if (const StairsElement* stairs = component.getStairs()) data.riserHeight = stairs->getActualRiserHeight();
  data.treadRearOffset = component.computeTreadRearOffset();
  // A component has one tread thickness, so the fields for runs and for landings get the same
  // value.
  data.treadThickness = data.landingTreadThickness = component.getTreadThickness();
  if (!type) return data;
  // The getters are used so that a custom profile counts with the size of its box.
  data.stringerThickness = type->getWidth();
  data.stringerHeight = type->getTotalDepth();
  data.landingCarriageHeight = type->getStructuralDepthOnLanding();
  data.stringerCarriageHeight = type->getStructuralDepthOnRun();
  data.materialId = type->getMaterialId();
  data.subcategoryId = StairsSupportUtils::getSupportStyleId(component);
  return data;
}

// The question answers an Err and fills a slope type and a height.
template <class Question>
std::optional<StringerCurveOverride> askForOverride(const Question& ask) {
  int slopeType = 0;
  double height = 0;
  // After an error the answer is empty, whatever the question may have written to the two values.
  if (ask(&slopeType, &height) != ErrCode::ok) return {};
  return StringerCurveOverride{static_cast<SketchedCurveSlopeOption::Enum>(slopeType), height};
}

// The curves of a chain for a pick, with their ends in plan.
class SupportCurveChain {
 public:
  // The pick is converted before either list changes, so a failure leaves the chain as it was.
  // Each curve becomes a pick of its own with a single entry.
  bool add(const Element& component, const GeomRef& reference) {
    ElemPick entry;
    if (component.convertGeomRefToPick(reference, entry) != ErrCode::ok) return false;
    m_picks.emplace_back().append(std::move(entry));
    // Ends are never taken out again, so a curve may also join where two others already meet, and
    // the chain can branch.
    for (const XYZ& end : getEndsInPlan(component, reference)) m_ends.push_back(end);
    return true;
  }
  bool touches(const Element& component, const GeomRef& reference) const {
    const std::vector<XYZ> ends = getEndsInPlan(component, reference);
    // Either end may meet any end collected so far, within the tolerance of vecAlmostEqual.
    return std::ranges::find_first_of(ends, m_ends, vecAlmostEqual) != ends.end();
  }
  Arr<Pick>& getPicks() { return m_picks; }

 private:
  // Heights are dropped because curves of a run and a landing can meet in plan at different
  // levels: (3, 0, 4.5) and (3, 0, 5) both become (3, 0, 0). A node that is neither curve nor edge
  // has no ends and so touches nothing.
  static std::vector<XYZ> getEndsInPlan(const Element& component, const GeomRef& reference) {
    const GNode* node = component.getGeometryFromId(reference.getReferenceId());
    if (const auto* curve = as<GCurve>(node)) return {atHeight(curve->getEnd(0), 0), atHeight(curve->getEnd(1), 0)};
    if (const auto* edge = as<Edge>(node)) return {atHeight(edge->getEnd(0), 0), atHeight(edge->getEnd(1), 0)};
    return warnAnd("Unexpected gNode found", std::vector<XYZ>());
  }

  Arr<Pick> m_picks;
  std::vector<XYZ> m_ends;
};

void addConnectedCurves(const StairsRunAndLanding& component, const GeomRef& picked, SupportCurveChain& chain) {
  Arr<StairsSupportGeomRef> open = component.getAllSupportGeomRefs();
  if (open.empty()) return warn("Stairs component has no any GeomRef for Support host!");
  // The last curves of the component are thus tried first, which also sets the order of the picks.
  std::ranges::reverse(open);
  // The picked curve is in the chain already; left here, it would touch its own ends and be added
  // twice.
  std::erase_if(open, [&](const StairsSupportGeomRef& one) {
    return component.getId() == picked.getElementId() && one.getTag() == picked.getReferenceId();
  });
  // The test itself adds a touching curve to the chain, and erasing it keeps it from being taken
  // again. Passes repeat because a late addition can connect a curve passed over earlier: with A
  // picked, B touching A and C touching B, tried as C, B, the first pass takes B and the second C.
  // One that touches but cannot be converted stays, yet does not count as erased, so the loop
  // still ends.
  while (std::erase_if(open, [&](const StairsSupportGeomRef& one) {
    return chain.touches(component, one.getGeomRef()) && chain.add(component, one.getGeomRef());
  })) {
  }
}

}  // namespace

std::optional<SweepInfoData> createSweepInfoData(const StairsRunAndLanding& component, int side,
                                                 const StairsSupport* support) {
  // Needed even when the support brings its own type, so a component without a stairs type gets no
  // data either way.
  const StairsType* stairsType = component.getStairsType();
  if (!stairsType) return warnAnd("No stairs type.", std::nullopt);
  const ElementId typeId = support ? support->getTypeId() : stairsType->getSupportTypeIdOfSide(side);
  SweepInfoData data = collectSupportSizes(component, component.getOther<StairsSupportType>(typeId));
  // The component is captured by reference, so the data must not be asked for overrides after the
  // component is gone.
  data.findCurveOverride = [&component](ElementId line) {
    return askForOverride(
        [&](int* slope, double* height) { return component.getStringerCurveOverride(line, slope, height); });
  };
  return data;
}

namespace StairsSupportUtils {

ElementId getSupportStyleId(const Element& element) {
  const ADocument* document = element.getDocument();
  if (!document) return invalidElementId;
  return document->getStyleSettings().getCategoryTable().getGStyleId(StairsCategory::supports.below,
                                                                     GStyleKind::Projection);
}

double computeSupportPathHeightShift(const StairsRunAndLanding& host, const StairsSupportType& type,
                                     double slopeAngle) {
  const SweepInfoData sizes = collectSupportSizes(host, &type);
  // The absolute value lets falling slopes count as sloped too, while the angle is passed on with
  // its sign.
  return std::abs(slopeAngle) < almostZero ? sizes.getLevelHeightShift() : sizes.getSlopedHeightShift(slopeAngle);
}

double computeSupportPathHeightShift(const StairsSupport& support, double slopeAngle) {
  const StairsSupportType* type = support.getStairsSupportType();
  const StairsRunAndLanding* host = support.getHostComponent();
  // The 0 returned here looks like a real shift of 0 to the caller; only the warning tells them
  // apart.
  if (!type || !host) return warnAnd(type ? "No host component." : "No support type.", 0.);
  return computeSupportPathHeightShift(*host, *type, slopeAngle);
}

std::optional<StringerCurveOverride> getSupportPathCrvOverride(const StairsRunAndLanding& component, int tag) {
  return askForOverride(
      [&](int* slope, double* height) { return component.getSupportPathCrvOverride(tag, slope, height); });
}

std::optional<double> computeHostRefCurveEndSupportHeight(const StairsRunAndLanding& component, int tag, int end) {
  const auto refuse = [](const char* text) { return warnAnd(text, std::nullopt); };
  const GCurve* curve = component.getSupportPathCurveFromTag(tag);
  if (!curve) return refuse("No host ref crv.");
  const std::optional<double> angle = getSlopeAngle(curve);
  if (!angle) return refuse("Unsupported case.");
  // Only left and right will do: a tag without a side becomes -1 and is refused, as is a curve
  // between the sides.
  const int side = component.getSupportSideIndex(tag).value_or(-1);
  if (side != 0 && side != 1) return refuse("Invalid side idx.");
  const StairsType* stairsType = component.getStairsType();
  if (!stairsType) return refuse("No stairs type.");
  const auto* type = component.getOther<StairsSupportType>(stairsType->getSupportTypeIdOfSide(side));
  if (!type) return refuse("No stairs support type.");

  const StringerCurveOverride chosen = getSupportPathCrvOverride(component, tag).value_or(StringerCurveOverride());
  // The shift depends on the slope and is the same at both ends. For an end at 10 with a shift of
  // 0.5 and an offset of 0.25 the result is 10.75, or 10.5 when the option is Auto, which ignores
  // the offset.
  return curve->getEnd(end).z + computeSupportPathHeightShift(component, *type, *angle) +
         (chosen.slopeOption == SketchedCurveSlopeOption::Auto ? 0 : chosen.heightOffset);
}

Err setSupportPathHeights(CurveLoop& path, double start, double end) {
  // Both heights apply to each curve and are not spread along the path: with 0 and 3, a path of
  // two lines rises from 0 to 3 twice. Curves of other kinds stay as they are, and the result is
  // still ok.
  for (Owner<GCurve>& curve : path.getCurveArray()) {
    const auto* helix = as<GCylindricalHelix>(curve.get());
    if (!helix && !as<GLine>(curve.get())) {
      warn("Unsupported case.");
      continue;
    }
    // A helix is first flattened onto its base plane, so that its old rise does not enter the new
    // one. The flattened curve is a temporary that lives until the end of this statement.
    Owner<GCurve> sloped = StairsStringerRailUtil::makeSlopedCurve(
        helix ? projectCylindricalHelixOntoBasePlane(*helix).get() : curve.get(), start, end);
    // Curves before the failing one have been replaced by now, so after an error the path is
    // partly changed.
    if (!sloped) return ErrCode::failed;
    curve = std::move(sloped);
  }
  return ErrCode::ok;
}

bool areSupportsOnDifferentRuns(const StairsSupport& a, const StairsSupport& b) {
  const StairsRunAndLanding *first = a.getHostComponent(), *second = b.getHostComponent();
  // Two supports of one run, a landing on either side or a missing host all give false.
  return first && second && first != second && first->isRun() && second->isRun();
}

void findCandidatesChainByGeomRef(const ControlledDocAccess& access, const GeomRef& picked, ElementId stairsId,
                                  OwnerArr<GenericCandidate>* candidates, bool thisComponentOnly) {
  const auto refuse = [](const char* text) { warn(text); };
  if (!candidates || !stairsId.isValid()) return refuse("Bad argument!");
  if (!as<StairsElement>(access.getElement(stairsId))) return refuse("Not found specified stairs via its id!");
  const auto* first = as<StairsRunAndLanding>(access.getElement(picked.getElementId()));
  if (!first) return refuse("Not expected stairs component!");
  SupportCurveChain chain;
  // The picked curve must go in first: its ends are what the others are measured against, and an
  // empty chain touches nothing.
  if (!chain.add(*first, picked)) return refuse("Failed to convert GoemRef to pick!");

  std::vector<const StairsRunAndLanding*> components{first};
  // The list grows inside the loop, so it is walked by index; an iterator could dangle after
  // push_back. Peers already listed are skipped, which ends the walk when joins lead round in a
  // circle.
  for (std::size_t i = 0; i < components.size(); ++i) {
    addConnectedCurves(*components[i], picked, chain);
    if (thisComponentOnly) break;
    for (const StairsLogicJoin& join : components[i]->getLogicJoinInfo().getAllJoins())
      if (const auto* peer = first->getOther<StairsRunAndLanding>(join.getPeerElementId());
          peer && std::ranges::find(components, peer) == components.end())
        components.push_back(peer);
  }
  // The count is taken before the picks are moved out, as it also sizes the flags, one false for
  // each pick. A count of 1 is the picked curve alone, which makes no chain.
  if (const std::size_t count = chain.getPicks().size(); count > 1)
    candidates->append(makeOwner<PickChainCand>(std::move(chain.getPicks()), std::vector<bool>(count)));
}

}  // namespace StairsSupportUtils
