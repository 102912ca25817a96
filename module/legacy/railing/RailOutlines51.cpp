/*
 * Draws rails as pairs of edge lines closed by lines across their ends. The path is offset to both
 * sides of a rail, the edges are joined at the corners and tagged, and the strip then goes one of
 * two ways. On stairs in a plan it passes through the cutter, which needs a second copy of the
 * path running upstairs with its heights; otherwise its curves go straight into the group, with a
 * face beneath them in a plan. generatePlanGRep51 gathers the path, settles the side and chooses
 * between the two.
 */
#include "legacy/railing/RailOutlines51.h"

#include "Drumvel/Floor.h"
#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/Sketch.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "legacy/drawing/PlanCurveCutter.h"
#include "legacy/railing/OldestRailing.h"
#include "railing/drawing/RailCutting.h"
#include "railing/symbol/OlderRailingGenerators.h"
#include "stairs/drawing/StairsCategories.h"

namespace {

// Tags made from the position of a curve start here; the running counter starts one below. A
// railing uses one of the two schemes, by the version of its type.
constexpr int firstRailPlanTag = 1 << 30;

// The curve and the one before it end where they meet, unless nothing would be left of them.
void joinRailSideCurve51(CurveLoop& side, Owner<GCurve> curve) {
  GCurve* last = side.last();
  if (const auto meeting = last ? findDrawnCorner(*last, *curve, curve->getEnd(0)) : std::nullopt) {
    // Both parameters are read before either curve changes. Each curve is then tested by itself,
    // so one may be cut while the other keeps its length.
    const double end = last->settleParam(meeting->paramA), start = curve->settleParam(meeting->paramB);
    if (start < curve->getEndParam(1) - almostZero) curve->setEndParam(0, start);
    if (end > last->getEndParam(0) + almostZero) last->setEndParam(1, end);
  }
  side.append(std::move(curve));
}

// Two sides that run with the path. The second one begins and ends with the lines across.
struct RailStrip {
  CurveLoop first, second;

  Owner<CurveLoop> makeOutline() const {
    // The second side runs back against the first and already carries the lines across, so the two
    // close into a loop. Copies are used because the strip itself is still to be drawn.
    Owner<CurveLoop> outline = second.copy();
    outline->flip();
    mergeCurveLoopsInPlace(*first.copy(), *outline, true);
    outline->updateOpenStatus();
    return !outline->isOpen() && outline->isValid() ? std::move(outline) : nullptr;
  }
};

std::optional<RailStrip> makeRailStrip(const OldestRailing& railing, int rail, double width, double lift) {
  const bool isCentred = railing.type.getAttrVersion() >= 2;
  // With an offset of 0.5 and a width of 0.2, the edges of a centred rail lie at 0.6 and 0.4. For
  // older types they lie at 0 and minus the width, so that the path itself is one edge.
  const double middle = isCentred ? railing.type.getRailOffset(rail) : -width / 2;
  RailStrip strip;
  for (const Owner<GCurve>& curve : railing.path.getCurveArray())
    for (const auto& [side, distance] :
         {std::pair(&strip.first, middle + width / 2), {&strip.second, middle - width / 2}}) {
      Owner<GCurve> edge = railing.offset(*curve, distance);
      // An edge that vanishes in the offset ends a centred rail; an older one takes the curve of
      // the path in its place.
      if (!edge && isCentred) return {};
      if (!edge) edge = curve->copy();
      edge->move(zAxis * lift);
      joinRailSideCurve51(*side, std::move(edge));
    }
  // The lines run from the first side to the second at the start and back at the end, so the
  // second side stays one continuous chain. It now has two curves more than the first.
  strip.second.prepend(makeOwner<GLine>(strip.first.first()->getEnd(0), strip.second.first()->getEnd(0)));
  strip.second.append(makeOwner<GLine>(strip.second.last()->getEnd(1), strip.first.last()->getEnd(1)));
  return strip;
}

// With a counter the curves are numbered as they were made.
void tagRailStrip(RailStrip& strip, int rail, int* counter) {
  const auto tag = [&](GCurve* curve, int segment, bool isFirst, bool isEndLine) {
    curve->setTag(counter ? (*counter)++ : getRailPlanTag51(rail, segment, isFirst, isEndLine));
  };
  for (int i = 0; i < strip.first.numCurves(); ++i) {
    tag(strip.first.getCurve(i), i, true, false);
    // Index 0 of the second side is the line across, hence the shift by one, which goes into the
    // tag as well. With a counter this order of calls is the numbering, so changing it would
    // change the tags.
    tag(strip.second.getCurve(i + 1), i + 1, false, false);
  }
  tag(strip.second.first(), 0, true, true);
  tag(strip.second.last(), 0, false, true);
}

void addRailPlanFace(Geometry& faces, const RailStrip& strip, ElementId style, ElementId material) {
  constexpr double belowLines = 1. / 192;
  Owner<CurveLoop> outline = strip.makeOutline();
  if (!outline) return;
  // Lowers the face by 1/16 inch, so that the edge lines lie above it.
  outline->move(zAxis * -belowLines);
  // The outline has to run counter-clockwise to agree with the upward normal of the plane.
  if (!outline->isCCW()) outline->flip();
  const Plane plane(outline->first()->getEnd(0), zAxis);
  Face* face = faces.addFace(*outline, &plane);
  if (!face) return warn("Invalid plan view face for rail");
  face->setGStyleId(style);
  face->setMaterialId(material);
  face->setEdgesVisibleType(VisibleType::Hidden);
}

double getRailPlanWidth(const OldestRailing& railing, int rail) {
  // Without a profile the plan shows the thickness, not the railing width that getRailBounds would
  // give.
  return railing.findRailProfile(rail) ? railing.getRailBounds(rail).width() : railing.type.getRailingThickness();
}

std::optional<RailStrip> makeTaggedRailStrip(const OldestRailing& railing, int rail, double baseHeight, int& counter) {
  const BaseRailingAttr& type = railing.type;
  // On stairs the strip stays at the height of the sketch, since the cutter is given the offsets.
  // Elsewhere a base at 0, a rail height of 3 and a profile whose top is 0.1 above its origin give
  // 3.1.
  const double lift = railing.stairs ? 0 : baseHeight + type.getRailHeight(rail) + railing.getRailBounds(rail).maxY;
  std::optional<RailStrip> strip = makeRailStrip(railing, rail, getRailPlanWidth(railing, rail), lift);
  if (strip) tagRailStrip(*strip, rail, type.getAttrVersion() < 1 ? &counter : nullptr);
  return strip;
}

constexpr double railsBelowCut = 0.04;

// In a plan, on a sketched stairs. The oldest versions close each rail at the cut line.
void addCutRailOutlines(const OldestRailing& railing, GGroup& group, PlanCutLine& cut) {
  const double zero = railing.railing.getSketch()->getTrf().origin.z + railsBelowCut;
  // Offsets are measured from the sketch, less the margin: with its origin at 10 and a cut at 14,
  // the lines move up by 3.96 and come to lie at 13.96, just under the cut. Without a cut both
  // parts take the offset to the base.
  const XYZ toBase = zAxis * (getAdjustedElevation(*railing.stairs, cut.cutElevation) - zero);
  const XYZ below = cut.isCut ? zAxis * (cut.cutElevation - zero) : toBase;
  PlanCurveCutter cutter(*railing.stairs, group, cut, {below, cut.isBelowCut ? toBase : below}, railing.version() > 0);
  // A path of its own, because the cutter needs one that runs upstairs while the strips follow the
  // direction of the sketch.
  OldestRailing upstairs(railing.symbol);
  upstairs.gatherPath(true);
  upstairs.computeHeightsUpstairs(0);
  // A fresh railing has the sign of the symbol, and only a turn changes it, so a difference means
  // that the sketch runs downstairs. The sign of the given railing would not do, as takeSides51
  // may have changed it.
  const bool descends = upstairs.sideSign != railing.symbol.getSideSign();
  int counter = firstRailPlanTag - 1;
  for (int rail = 0; rail < railing.type.getNumRails(); ++rail) {
    std::optional<RailStrip> strip = makeTaggedRailStrip(railing, rail, 0, counter);
    if (!strip) return;
    if (cut.group)
      boundGroupCurvesOfCategory(*railing.symbol.getDocument(), *cut.group,
                                 std::abs(railing.type.getRailOffset(rail)) + getRailPlanWidth(railing, rail));
    if (descends)
      for (CurveLoop* side : {&strip->first, &strip->second}) side->flip();
    const auto from = cutter.cutRailCurvesWithCutline(strip->first, upstairs.path, upstairs.heights, false);
    const auto to = cutter.cutRailCurvesWithCutline(strip->second, upstairs.path, upstairs.heights, true);
    // The closing line needs a crossing on both edges.
    if (!from || !to || !cut.isCut || railing.version() >= 3) continue;
    auto across = makeOwner<GLine>(*from + below, *to + below);
    across->setGStyleId(getStyleOfCategory(railing.symbol, RailingCategory::railings));
    group.attachSubNode(std::move(across));
  }
}

}  // namespace

int getRailPlanTag51(int rail, int segment, bool isFirst, bool isEndLine) {
  if (rail >= 128 || segment >= 512) return warnAnd("Can't handle that many rails", firstRailPlanTag);
  // The first curve of the first side of rail 1 gets the base plus 4096 + 2. Lines across use 0
  // and 1 within a rail, and the highest segment, 511, reaches 1025, so the ranges of two rails do
  // not overlap. Beyond the limits the base tag is shared.
  return firstRailPlanTag + 4096 * rail + (isEndLine ? 0 : 2 * segment + 2) + !isFirst;
}

Err addRailOutlines51(const OldestRailing& railing, GGroup& group, bool isPlanView, double baseHeight) {
  constexpr std::uint32_t railCurveFlags = 0x2000204;
  const BaseRailingAttr& type = railing.type;
  const ElementId style = getStyleOfCategory(railing.symbol, RailingCategory::rails.below);
  const bool hasFaces = isPlanView && !railing.stairs;
  auto faces = makeOwner<Geometry>();
  int counter = firstRailPlanTag - 1;
  for (int rail = 0; rail < type.getNumRails(); ++rail) {
    std::optional<RailStrip> strip = makeTaggedRailStrip(railing, rail, baseHeight, counter);
    if (!strip) return ErrCode::failed;
    // Has to come before the loop below, which takes the curves out of the strip.
    if (hasFaces) addRailPlanFace(*faces, *strip, style, type.getRailMaterialId(rail));
    for (CurveLoop* side : {&strip->first, &strip->second})
      for (Owner<GCurve>& curve : side->relinquishCurves()) {
        curve->setGStyleId(style);
        curve->setFlag(railCurveFlags, true);
        // Outside a plan the curves are still added, but hidden.
        curve->setVisibleType(isPlanView ? VisibleType::Shown : VisibleType::Hidden);
        group.attachSubNode(std::move(curve));
      }
  }
  if (hasFaces) group.attachSubNode(std::move(faces));
  return ErrCode::ok;
}

Owner<GRep> generatePlanGRep51(const BaseRailingSym& symbol, const DBViewPlan& view, bool& shown) {
  if (!symbol.getBaseRailing() || !symbol.getBaseRailingAttr()) return nullptr;
  OldestRailing railing(symbol);
  if (!railing.hasCurves() || railing.gatherPath(true)) return nullptr;
  // Must precede the strips, whose offsets read the side sign.
  if (symbol.shouldUse51code()) railing.takeSides51();

  auto group = makeOwner<GGroup>();
  group->setTag(1);
  double controlHeight = 0;
  if (railing.stairs) {
    std::optional<PlanCutLine> cut = computeSharedCutline(*railing.stairs, view, {.withNormals = true});
    if (!cut) return nullptr;
    // The flip control lies at the same height as the rails under the cut.
    controlHeight = cut->cutElevation - railsBelowCut;
    addCutRailOutlines(railing, *group, *cut);
  } else {
    const auto* floor = as<Floor>(railing.railing.getHost());
    double baseHeight = floor ? floor->getTopElevation() : railing.railing.getBaseHeight();
    // From version 2 on the base is counted from the sketch: a floor top at 10 with the sketch at
    // 10 gives 0.
    if (railing.version() >= 2) baseHeight -= railing.railing.getSketch()->getTrf().origin.z;
    addRailOutlines51(railing, *group, true, baseHeight);
  }

  railing.railing.addFlipControl(*group, railing.stairs ? &controlHeight : nullptr, false);
  auto graphics = makeOwner<GRep>();
  graphics->setObjectType(3);
  graphics->setGStyleId(getStyleOfCategory(symbol, railing.railing.getCategoryId()));
  graphics->attachSubNode(std::move(group));
  // Set on success alone; the early returns leave the caller's value untouched.
  shown = true;
  return graphics;
}
