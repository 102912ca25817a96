/*
 * Draws the stringers of a stair, first as hidden plan curves and then as solids. generateStringer
 * offsets the boundaries into outlines, hands them to the curve group if there is one, and fills a
 * StringerBuild that carries the inputs, the target and the running id through the solid steps.
 * createStringerSolids then chooses between open and closed sides and adds the middle stringer
 * last. Arcs under risers, or a tread front that cannot be followed, lead to closed sides and no
 * middle one.
 */
#include "legacy/stringer/StairsStringer.h"

#include "Lumora/GRep.h"
#include "curves/DrawnCurves.h"
#include "frame/AscendraFailures.h"
#include "frame/StairsRailsWarningsTable.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/stringer/ClosedStringers.h"
#include "legacy/stringer/OpenStringers.h"
#include "legacy/symbol/OlderRiserShape.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/reference/ReferenceGeometry.h"

namespace {

bool hasSideStringer(const Stairs_Legacy& stairs, bool left) {
  return stairs.hasStringer(left ? StairsStringerPosition::Left : StairsStringerPosition::Right);
}

// Only curves on which a riser ends count. An arc along a landing, with no riser on it, does not
// rule out open stringers.
bool anyRiserMeetsArcBoundary(const StairsSym_Legacy& symbol) {
  // A plan may be drawn after a boundary was deleted.
  const auto isArc = [](const Arr<BdryCurveInfo>& side, int index) {
    return side.isValidIndex(index) && as<GArc>(side[index].m_pCurve.get());
  };
  return std::ranges::any_of(symbol.getOrderedStairs(), [&](const IntStairInfo& riser) {
    return isArc(symbol.getLeftBdry(), riser.m_leftInt) || isArc(symbol.getRightBdry(), riser.m_rightInt);
  });
}

bool hasOpenSides(const Stairs_Legacy& stairs) {
  return stairs.getStairsAttributes()->getOpenSideStringers() &&
         !anyRiserMeetsArcBoundary(*stairs.getStairsSym_Legacy());
}

bool isBoundaryCurveWithoutRisers(const StairsSym_Legacy& symbol, bool left, int index) {
  return std::ranges::none_of(symbol.getOrderedStairs(),
                              [&](const IntStairInfo& riser) { return riser.getPlace(left).index == index; });
}

// A curve that the joint consumes is dropped.
void appendTrimmedOffsetCurve(OwnerArr<GCurve>& chain, Owner<GCurve> curve) {
  if (!chain.empty()) {
    GCurve& last = *chain.back();
    const auto nearest = [](const GCurve& on, const auto& params, int end) {
      return on.settleParam(std::ranges::min(
          params, {}, [&](double param) { return std::abs(on.settleParam(param) - on.getEndParam(end)); }));
    };
    // Both curves are extended to find the joint. Of several meetings, each curve takes the one
    // nearest to the end that is being joined. Curves without a meeting, such as parallel lines,
    // are appended untrimmed.
    if (const CurveMeetings cuts = findDrawnMeetings(last, *curve, false, false);
        !cuts.paramsA.empty() && !cuts.paramsB.empty()) {
      const double start = nearest(*curve, cuts.paramsB, 0), end = nearest(last, cuts.paramsA, 1);
      // With parameters from 0 to 4, a meeting at 0.5 makes the curve start there, but one at 4.6
      // lies past its end: the curve is dropped and the last one keeps its end.
      if (start > curve->getEndParam(1) + almostZero) return;
      curve->setEndParam(0, start);
      if (last.getEndParam(0) > end + almostZero)
        chain.pop_back();
      else
        last.setEndParam(1, end);
    }
  }
  chain.append(std::move(curve));
}

// None where the stringers cannot follow the front profile of the treads.
std::optional<StringerStepShape> findStepShape(const StringerBuild& build) {
  const StairsAttributes& type = build.type;
  const double rise = build.riserHeight;
  if (type.getAttrVersion() < 1) {
    const double slant = getSlantOfRiserAngle(type.getRiserAngle());
    // Here the nosing follows from the riser angle: a slant of 0.25 over a rise of 0.6 gives 0.15.
    // Below it is the other way round, and the slant is nosing / rise.
    return StringerStepShape{slant * rise, slant, std::abs(slant) > almostZero, type.getRisersPresent()};
  }
  const double nosing = type.getNosingLength();
  StringerStepShape shape{nosing, rise > almostZero ? nosing / rise : 0,
                          type.getRiserType() == StairsAttributes::SlantedRisers,
                          type.getRiserType() != StairsAttributes::NoRisers};
  if (!type.getTreadFrontProfileId().isValid()) return shape;
  // An empty result makes the caller fall back to closed sides without a middle stringer. Before
  // version 3 this happens without a warning.
  if (build.version < 3) return {};
  const OlderRiserShape front = computeOlderRiserShape(build.stairs);
  if (!front.frontProfileRiserAngle) {
    build.setWarning(OlderStringerWarning::frontProfileNotFollowed, true);
    return {};
  }
  shape.nosing = front.nosing;
  shape.slant = getSlantOfRiserAngle(*front.frontProfileRiserAngle);
  return shape;
}

Err createStringerSolids(StringerBuild& build) {
  const Stairs_Legacy& stairs = build.stairs;
  // Cleared first, because the steps below only ever switch these warnings on.
  for (const int index : {OlderStringerWarning::frontProfileNotFollowed, OlderStringerWarning::pieceMissing})
    build.setWarning(index, false);
  const bool middle = stairs.hasStringer(StairsStringerPosition::Middle) && !anyRiserMeetsArcBoundary(build.symbol);
  // A middle stringer without sides takes the open way too. The side profiles are then computed
  // although no side plate is wanted, because the landing frames are kept only when both sides
  // work out; their plates just use up ids.
  const bool open = hasOpenSides(stairs) || (middle && !build.hasSide(true) && !build.hasSide(false));
  const std::optional<StringerStepShape> shape = open || middle ? findStepShape(build) : std::nullopt;
  const OpenStringerProfiles profiles =
      shape ? computeOpenStringerProfiles(build, *shape, open, middle) : OpenStringerProfiles();

  Err result = ErrCode::ok;
  if (shape && open)
    result = createOpenStringerGeometry(build, profiles);
  else if (stairs.getCreateOldPlanGRep() || stairs.getUseOldStringerHeightDef())
    result = createOldClosedStringerGeometry(build);
  else
    createClosedStringerGeometry(build);
  // Runs even if the sides failed, and comes last so that its ids follow theirs. Without a shape
  // the profiles are empty and nothing is added.
  createMiddleStringerGeometry(build, profiles);
  return result;
}

}  // namespace

void StringerBuild::setWarning(int index, bool on) const {
  if (warnings) warnings->setWarning(index, on);
}

bool StringerBuild::hasSide(bool left) const { return hasSideStringer(stairs, left); }

CurveLoop getBoundaryChain(const StairsSym_Legacy& symbol, bool left) {
  CurveLoop chain;
  // The boundary is stored from the top, so prepending gives a chain that runs from the bottom up.
  for (const BdryCurveInfo& record : symbol.getBoundary(left)) chain.prepend(record.m_pCurve->copy());
  return chain;
}

OwnerArr<CurveLoop> makeStringerSectionLoop(StringerBuild& build, const XYZ& corner, const XYZ& up, const XYZ& across) {
  // The corner is the upper one of the section, which hangs down from it by the length of up. Each
  // section uses up four ids.
  const XYZ corners[] = {corner, corner - up, corner - up + across, corner + across};
  auto section = makeOwner<CurveLoop>();
  for (int i = 0; i < 4; ++i) {
    section->append(makeOwner<GLine>(corners[i], corners[(i + 1) % 4]));
    section->last()->setId(build.nextId());
  }
  section->setIsOpen(false);
  OwnerArr<CurveLoop> profiles;
  profiles.append(std::move(section));
  return profiles;
}

std::optional<StringerOutlines> makeStringerOutlines(const Stairs_Legacy& stairs) {
  StringerOutlines outlines;
  if (!stairs.hasAnyStringers() || stairs.isSketchBeingEdited()) return outlines;
  const StairsSym_Legacy& symbol = *stairs.getStairsSym_Legacy();
  const StairsAttributes& type = *stairs.getStairsAttributes();
  const bool open = hasOpenSides(stairs);
  int nextTag = 715827882;
  for (const bool left : {true, false}) {
    // In version 0 a side without a stringer is still worked out, so that it uses up its tags, and
    // is cleared at the end.
    if (stairs.getStairsVersion() > 0 && !hasSideStringer(stairs, left)) continue;
    const CurveLoop boundary = getBoundaryChain(symbol, left);
    // Open stringers lie inside the boundaries and closed ones outside. For open ones that is to
    // the right of the left boundary and to the left of the right one; for closed ones the signs
    // swap.
    const double toRight = left == open ? 1 : -1;
    for (int i = 0, count = boundary.numCurves(); i < count; ++i) {
      // The chain counts from the bottom but the symbol from the top, so with 5 curves i = 0
      // stands for index 4. Curves that no riser meets, as along landings, get no inset.
      const double inset =
          open && !isBoundaryCurveWithoutRisers(symbol, left, count - 1 - i) ? type.getStringerOffset() : 0;
      Owner<GCurve> nearCurve = boundary.getCurve(i)->offset(toRight * inset);
      Owner<GCurve> farCurve = boundary.getCurve(i)->offset(toRight * (inset + type.getStringerThickness()));
      if (!nearCurve || !farCurve) return {};
      nearCurve->setTag(nextTag++);
      appendTrimmedOffsetCurve(outlines.boundarySide[!left], std::move(nearCurve));
      appendTrimmedOffsetCurve(outlines.farSide[!left], std::move(farCurve));
    }
  }
  // Sets aside four tags, one for each end of both sides, before the far curves are numbered. If
  // nextTag is N, the ends get N to N + 3 and the far curves start at N + 4.
  int nextEndTag = std::exchange(nextTag, nextTag + 4);
  for (const bool left : {true, false}) {
    OwnerArr<GCurve>& chain = outlines.farSide[!left];
    if (chain.empty()) continue;
    for (Owner<GCurve>& curve : chain) curve->setTag(nextTag++);
    const CurveLoop boundary = getBoundaryChain(symbol, left);
    chain.insertAt(0, makeOwner<GLine>(boundary.first()->getEnd(0), chain.front()->getEnd(0)));
    chain.append(makeOwner<GLine>(boundary.last()->getEnd(1), chain.back()->getEnd(1)));
    chain.front()->setTag(nextEndTag++);
    chain.back()->setTag(nextEndTag++);
    if (hasSideStringer(stairs, left)) continue;
    chain.clear();
    outlines.boundarySide[!left].clear();
  }
  return outlines;
}

Err generateStringer(const Stairs_Legacy& stairs, Geometry& geometry, GGroup* curves, int lastId,
                     StairsRailsWarningsTable* warnings, FailureDefinitionId* failure) {
  if (!stairs.hasAnyStringers() || stairs.isSketchBeingEdited()) return ErrCode::ok;
  // An empty optional means that a boundary could not be offset, which ends the work before any
  // solid is made. Empty outlines are no error.
  std::optional<StringerOutlines> outlines = makeStringerOutlines(stairs);
  if (!outlines) {
    if (failure) *failure = AscendraFailures::StairStringerCantOffset;
    return ErrCode::failed;
  }
  const ElementId style = stairs.getStyleIdByCategoryId(StairsCategory::supports.below);
  for (auto* chains : {&outlines->boundarySide, &outlines->farSide})
    for (OwnerArr<GCurve>& chain : *chains)
      for (Owner<GCurve>& curve : chain) {
        curve->setGStyleId(style);
        curve->setFlag(ReferenceFlag::reference | GNodeFlag::viewSpecific, true);
        curve->setVisibleType(VisibleType::Hidden);
        if (curves) curves->attachSubNode(std::move(curve));
      }

  const StairsAttributes& type = *stairs.getStairsAttributes();
  StringerBuild build{.stairs = stairs,
                      .symbol = *stairs.getStairsSym_Legacy(),
                      .type = type,
                      .target = geometry,
                      .warnings = warnings,
                      .version = stairs.getStairsVersion(),
                      .base = stairs.getMinHeight(),
                      .riserHeight = stairs.getRiserHeight(),
                      .treadThickness = stairs.getTreadThickness(),
                      .thickness = type.getStringerThickness(),
                      .height = type.getStringerHeight(),
                      .carriage = type.getStringerCarriage(),
                      .style = style,
                      .material = type.getStringerMaterialId(),
                      .id = lastId};
  return createStringerSolids(build);
}
