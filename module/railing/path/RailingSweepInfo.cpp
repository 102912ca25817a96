/*
 * Answers what the sweep of a railing's path asks: profile, ids, materials, trim planes, heights,
 * and what happens where two segments meet. Railing and type are read afresh through the symbol's
 * id. initSegmentHeights lays the path onto the host, while setRailIndex picks the rail whose
 * index and profile bounds the ids, trim planes and corner joins rely on. Joint questions come in
 * two sets, for StairsSweepSegment paths and for projected RailingSegment paths; both go through
 * getJoinOption, where an override for the joint comes before the type.
 */
#include "railing/path/RailingSweepInfo.h"

#include "Orbisk/Plane.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/StyleSettings.h"
#include "curves/DrawnCurves.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "railing/baluster/BalusterLayout.h"
#include "railing/element/BaseRailing.h"
#include "railing/path/RailingSweepPath.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/PostPattern.h"
#include "sweep/StairsSweepPath.h"

RailingSweepInfo::RailingSweepInfo(const BaseRailingSym& symbol, bool closed, bool forContinuousRail)
    : m_document(symbol.getDocument()),
      m_symbolId(symbol.getId()),
      m_isClosed(closed),
      m_forContinuousRail(forContinuousRail) {
  // The host may be null: the height helper is then not asked for and its flag stays false.
  Element* host = railing().getHost();
  m_hostKind = RailingHostHelper::create(host)->getHostType().kind;
  m_hostHasHeightHelper = host && HeightHelper::createHelper(host);
}

// Looked up by id at each call, and railing() and type() build on it. All three dereference the
// result at once, so the symbol, its railing and its type must exist in the document as long as
// this object is used.
BaseRailingSym& RailingSweepInfo::symbol() const { return *m_document->get<BaseRailingSym>(m_symbolId); }
const BaseRailing& RailingSweepInfo::railing() const { return *symbol().getBaseRailing(); }
const BaseRailingAttr& RailingSweepInfo::type() const { return *railing().getBaseRailingAttr(); }

// Ramps alone have their own warning; every other kind of host gets the one for stairs.
int RailingSweepInfo::getRailCurveTypeForHost() const {
  return m_hostKind == HostKind::Ramp ? RailingWarning::unsplitOnRamp : RailingWarning::unsplitOnStairs;
}

// -- Copies of a path that may have been loaded

Owner<RailingSweepPath> RailingSweepPath::createAsCopyForBaseRailing(const BaseRailingSym* baseRailingSym,
                                                                     const RailingSweepPath& path) {
  checks(FUNCTION_ID).notNull(baseRailingSym, "baseRailingSym");
  // A path that already has its sweep info is copied with it. Only one without gets new info
  // below, and with it fresh closure data.
  if (path.m_sweepInfo) return path.copy();
  const BaseRailing* railing = baseRailingSym->getBaseRailing();
  if (!railing) return warnAnd("Where is the BaseRailing element for the symbol?", nullptr);
  // The sketch may have changed since, or have fallen into pieces.
  CurveLoop loop;
  for (const Owner<RailingSweepSegment>& segment : path.getSegments()) loop.appendCopy(*segment->getFlatCurve());
  // The open status is worked out once all the pieces are in, since the railing judges by this
  // loop whether the path is closed.
  loop.updateOpenStatus();
  auto copy = path.copyWith(makeOwner<RailingSweepInfo>(*baseRailingSym, railing->isPathCurveLoopClosed(&loop)));
  baseRailingSym->updateRailingSweepPathClosureData(*copy);
  return copy;
}

// Here the caller says whether the path is closed, and no loop is rebuilt. The info is marked for
// a continuous rail, so shouldBreakAtCorner never breaks the path and getCornerJoinType leaves out
// pieces that would stand upright.
Owner<RailingSweepPath> RailingSweepPath::createAsCopyForContinuousRail(const BaseRailingSym* baseRailingSym,
                                                                        const RailingSweepPath& path, bool closed) {
  checks(FUNCTION_ID).notNull(baseRailingSym, "baseRailingSym");
  if (path.m_sweepInfo) return path.copy();
  auto copy = path.copyWith(makeOwner<RailingSweepInfo>(*baseRailingSym, closed, true));
  baseRailingSym->updateRailingSweepPathClosureData(*copy);
  return copy;
}

// -- Profile and solid

void RailingSweepInfo::setRailIndex(int railIndex) {
  m_railIndex = railIndex;
  m_sweepFailed = false;
  m_bounds = ProfileBounds::of(getProfileLoop(0, nullptr).get());
}

// The profile family comes first and a rectangle of the type's width and thickness second; a
// negative rail index goes straight to the rectangle. The answer is null, with a warning, if
// neither can be made.
Owner<CurveLoop> RailingSweepInfo::getProfileLoop(int, Geometry* target) const {
  using namespace StairsRailingGeometryUtils;
  const BaseRailingAttr& attr = type();
  Owner<CurveLoop> profile;
  if (m_railIndex >= 0) profile = getProfileLoopFromProfileFamily(m_document, attr.getRailProfileId(m_railIndex));
  if (!profile) profile = makeRectangularProfileLoop(attr.getRailingWidth(), attr.getRailingThickness());
  if (!profile) return warnAnd("cannot get profile loop", nullptr);
  // Each profile curve gets a tag made of its own id and the rail index, so that faces of
  // different rails can be told apart. This comes before the mirroring, so a flipped railing
  // derives its tags from the same ids.
  if (target)
    for (Owner<GCurve>& curve : profile->getCurveArray())
      curve->setId(getStartFaceTag(RailingCurveType::profile, curve->getId(), m_railIndex, target));
  // Mirroring x to -x turns a counter-clockwise loop clockwise; flip() then reverses it so that
  // the loop keeps its sense.
  if (symbol().isFlipped()) {
    profile->transformLoop({-vecBasis(0), vecBasis(1), zAxis, {}});
    profile->flip();
  }
  return profile;
}

ElementId RailingSweepInfo::getGraphicsStyleId() const {
  return m_document->getStyleSettings().getCategoryTable().getGStyleId(RailingCategory::rails.below,
                                                                       GStyleKind::Projection);
}

ElementId RailingSweepInfo::getMaterialId() const {
  return m_railIndex < 0 ? invalidElementId : type().getRailMaterialId(m_railIndex);
}

Geometry* RailingSweepInfo::getTargetGeometry() const { return symbol().getGeometryForWrite(); }

// The warning stays with the symbol, while m_sweepFailed holds only until setRailIndex moves to
// another rail.
bool RailingSweepInfo::reportSweepFailure(int, int, Err) {
  symbol().setWarning(RailingWarning::railSweep, true);
  m_sweepFailed = true;
  return true;
}

namespace {
// The mitre of a weld. It stands upright where the two do not touch.
Owner<Surface> makeWeldPlane(const GCurve& curve, int end, const GCurve& other) {
  XYZ own = curve.unitTangent(end, true), next = other.unitTangent(1 - end, true);
  if (vecDist(curve.getEnd(end), other.getEnd(1 - end)) >= vertexTolerance) {
    // A rail that ends upright has no direction in plan, so no upright plane can be set across it.
    if (vecLength2d(own) < almostZero) return nullptr;
    own = asUnitOrZero(atHeight(own, 0));
    next = asUnitOrZero(atHeight(next, 0));
  }
  constexpr double turnsBack = 0.1;  // the mitre would be twenty times as long as the rail is wide
  // The sum is twice the cosine of half the turn: 1.41 for a right angle, and below 0.1 only past
  // about 174 degrees. Such a hairpin is cut square to its own end.
  const XYZ normal = vecLength(own + next) < turnsBack ? own : own + next;
  // The normal points out of the curve, along the tangent at its end and against it at its start.
  return makeOwner<Plane>(curve.getEnd(end), end ? normal : -normal);
}
}  // namespace

Owner<Surface> RailingSweepInfo::getProperStartEndTrimPlane(const SweepLoopEnd& at) {
  if (!at.isPlain || at.loop.isEmpty()) return nullptr;
  // These ends are trimmed on their own: nothing usable lies beyond them, or they end an open
  // path. In a closed path the last end goes on to the mitre with the first.
  if (!at.neighbour || at.neighbour->isEmpty() || !at.neighbourIsPlain || (at.isEndOfPath() && !m_isClosed))
    return StairsStringerRailUtil::getProperStartEndTrimPlane(&at.loop, at.end);
  // Without vertical planes the two rails share a mitre; otherwise the cut is left to the stairs
  // helper, which also gets the neighbour and the measured profile.
  if (!type().useVerticalTrimPlanes())
    return at.end ? makeWeldPlane(*at.loop.last(), 1, *at.neighbour->first())
                  : makeWeldPlane(*at.loop.first(), 0, *at.neighbour->last());
  const StairsStringerRailUtil::TrimNeighbour neighbour{*at.neighbour, m_bounds};
  return StairsStringerRailUtil::getProperStartEndTrimPlane(&at.loop, at.end, &neighbour);
}

// -- Ids

CurveId RailingSweepInfo::getRailCurveId(const GCurve& flatCurve, int index) const {
  const BaseRailingSym& owner = symbol();
  // The id is built in two steps, a tag for the segment and from it one for the rail, so the same
  // path curve yields an id for each m_railIndex. Where the symbol tags by index, the index also
  // stands in for the curve's id.
  const int pathCurve = owner.usesIndexesForTags() ? index : static_cast<int>(flatCurve.getId());
  const int segment = owner.getCurveTag(RailingCurveType::segment, pathCurve, index);
  return static_cast<CurveId>(owner.getCurveTag(RailingCurveType::rail, segment, m_railIndex));
}

CurveId RailingSweepInfo::getSegmentTag(const RailingSegment& segment, int index) const {
  return getRailCurveId(*segment.getFlatCurve(), index);
}

CurveId RailingSweepInfo::getSegmentStartTag(const Segment& segment, int index) const {
  return getRailCurveId(*segment.getFlatCurve(), index);
}

// -- Heights

namespace {
void takeHeightsOfBaseCurve(StairsSweepSegment& segment, const GCurve& lifted) {
  constexpr CurveId besideStairs = 1;
  segment.setHeights(lifted.getEnd(0).z, lifted.getEnd(1).z);
  // The id of the lifted curve is read as a mark here: 1 flags the heights as unset, although both
  // were just written.
  segment.setHeightsUnset(lifted.getId() == besideStairs);
}

// Each lifted curve takes its stretch of the segment that lies under its ends.
bool reconstructSegments(OwnerArr<StairsSweepSegment>& segments, const OwnerArr<GCurve>& lifted) {
  OwnerArr<StairsSweepSegment> pieces;
  std::size_t i = 0;
  for (const Owner<GCurve>& curve : lifted) {
    // The end is brought to the height of the flat curve first, so that the distance is measured
    // in plan and a climb does not count. It reads segments[i], so i must be in range.
    const auto footOf = [&](int end) {
      const GCurve& flat = *segments[i]->getFlatCurve();
      return flat.closestPoint(atHeight(curve->getEnd(end), flat.getEnd(0).z), false);
    };
    while (curve && i < segments.size() && std::max(footOf(0).distance, footOf(1).distance) > shortCurveTolerance) ++i;
    // On failure the caller's segments are untouched, since the pieces replace them only at the
    // very end.
    if (!curve || i == segments.size()) return false;
    pieces.append(segments[i]->clone());
    if (pieces.back()->boundSegment(footOf(0).param, footOf(1).param)) return false;
    takeHeightsOfBaseCurve(*pieces.back(), *curve);
  }
  if (pieces.empty()) return false;
  segments = std::move(pieces);
  return true;
}
}  // namespace

void RailingSweepInfo::initSegmentHeights(StairsSweepPath& path, const StairsElevationData*, const double* baseOffset,
                                          bool useBaseOffset) {
  // The offset handed in counts only if it is given, wanted, and the host has a height helper;
  // otherwise the railing's own base height holds.
  m_baseHeight = m_hostHasHeightHelper && baseOffset && useBaseOffset ? *baseOffset : railing().getBaseHeight();
  OwnerArr<StairsSweepSegment>& segments = path.getSegments();
  OwnerArr<GCurve> flat, lifted;
  Arr<const GCurve*> curves;
  for (Owner<StairsSweepSegment>& segment : segments) {
    // Every segment starts level at the base height, which is also what remains if the host yields
    // no curves.
    segment->setHeights(m_baseHeight, m_baseHeight);
    flat.append(segment->getFlatCurve()->copy());
    // On stairs the copies carry the parent's tag as their id when they are passed to the host
    // helper; the segments keep their own ids.
    if (m_hostKind == HostKind::Stairs)
      flat.back()->setId(
          static_cast<CurveId>(railing().getParentTagForCurveElem(symbol().getCurveElementIdFromCurve(*flat.back()))));
    curves.append(flat.back().get());
  }
  bool splitNeeded = false;
  if (RailingHostHelper::create(&railing())->getRailingBaseCurves(curves, lifted, &splitNeeded)) return;
  // A different count means that the curves no longer match one to one, so the segments are cut
  // anew by position.
  if (lifted.size() != segments.size()) {
    if (!reconstructSegments(segments, lifted)) warn("cannot reconstruct the segments");
    return;
  }
  m_splitNeeded = splitNeeded;
  for (std::size_t i = 0; i < segments.size(); ++i) {
    segments[i]->setHeights(m_baseHeight, m_baseHeight);
    if (lifted[i]) takeHeightsOfBaseCurve(*segments[i], *lifted[i]);
    // The base height travels along the path: if the first segment climbs from 0 to 3 and the
    // second has no lifted curve, the second lies level at 3. Afterwards m_baseHeight holds the
    // height at the end of the path.
    m_baseHeight = segments[i]->getHeight(1);
  }
}

namespace {
// The defaults leave the decision to type and host; they stand unless the railing writes an
// override for the curve's element over them.
struct CurveOverride {
  RailingHeightCorrectionOption::Enum correction = RailingHeightCorrectionOption::ByType;
  RailingSlopeOption::Enum slope = RailingSlopeOption::ByHost;
  double height = 0;

  CurveOverride(const BaseRailingSym& symbol, const GCurve& flatCurve) {
    symbol.getBaseRailing()->getRailCurveOverride(symbol.getCurveElementIdFromCurve(flatCurve), correction, slope,
                                                  height);
  }
};
}  // namespace

RailingSlopeOption::Enum RailingSweepInfo::getSegmentSlopeOption(const Segment& segment) const {
  return CurveOverride(symbol(), *segment.getFlatCurve()).slope;
}

RailingSlopeOption::Enum RailingSweepInfo::getRailingSegmentSlopeOption(const RailingSegment& segment) const {
  return CurveOverride(symbol(), *segment.getFlatCurve()).slope;
}

// Keeping to the host beats everything, then comes a custom height for the curve, on slopes too.
// The type's shift is the last resort and applies to level parts only, with adjustment type 1.
double RailingSweepInfo::getHeightShift(const GCurve& flatCurve, bool isLevel) const {
  if (m_keepsToHost) return 0;
  if (const CurveOverride own(symbol(), flatCurve); own.correction == RailingHeightCorrectionOption::Custom)
    return own.height;
  return isLevel && type().getHeightAdjustmentType() == 1 ? type().getHeightShift() : 0;
}

double RailingSweepInfo::getSegmentHeightShift(const Segment& segment, int) const {
  return getHeightShift(*segment.getFlatCurve(), segment.isLevel());
}

// Flatness is asked of the single piece, as one segment may run level in one piece and climb in
// another.
double RailingSweepInfo::getHeightCorrection(const RailingSegment& segment, int piece) const {
  return getHeightShift(*segment.getFlatCurve(), segment.getSegmentProjectionData(piece)->isFlat());
}

// -- What is wanted at a joint

namespace {
using Join = RailingPathCurveJoinOption;

bool isTangentJoint(const GCurve& a, const GCurve& b) { return findDrawnSenseAtJoint(a, b) != 0; }

// The two heights of a range may come in either order, and touching counts: 0 to 3 overlaps 3 to
// 6, but not 4 to 7.
bool heightRangesOverlap(const std::array<double, 2>& a, const std::array<double, 2>& b) {
  return std::ranges::min(a) < std::ranges::max(b) + almostZero &&
         std::ranges::min(b) < std::ranges::max(a) + almostZero;
}
}  // namespace

// ByType as the answer means that nobody has decided for this joint.
Join::Enum RailingSweepInfo::getJoinOverride(const GCurve& a, const GCurve& b) const {
  Join::Enum option = Join::ByType;
  railing().getRailCurveConnectionOverride(symbol().getCurveElementIdFromCurve(a),
                                           symbol().getCurveElementIdFromCurve(b), option);
  return option;
}

Join::Enum RailingSweepInfo::getJoinOption(const GCurve& a, const GCurve& b) const {
  if (const Join::Enum own = getJoinOverride(a, b); own != Join::ByType) return own;
  const bool isTangent = isTangentJoint(a, b);
  const int smoothing = isTangent ? type().getTangentConnectionSmoothing() : type().getAngledConnectionSmoothing();
  if (smoothing == BaseRailingAttr::FlatVertical) return Join::AddVerticalOrHorizontalSegments;
  // Smooth extends the rails only where they are tangent; at an angled joint it yields no
  // connector.
  return isTangent && smoothing == BaseRailingAttr::Smooth ? Join::ExtendRailsToMeet : Join::NoConnector;
}

bool RailingSweepInfo::mayShiftJoint(const GCurve& a, const GCurve& b) const {
  if (m_keepsToHost) return false;
  const Join::Enum own = getJoinOverride(a, b);
  return own == Join::ByType ? type().getTangentConnectionSmoothing() == BaseRailingAttr::Smooth
                             : own == Join::ExtendRailsToMeet;
}

bool RailingSweepInfo::canTrimStart(const RailingSegment& a, const RailingSegment& b) const {
  return mayShiftJoint(*a.getFlatCurve(), *b.getFlatCurve());
}

bool RailingSweepInfo::canTrimEnd(const Segment& a, const Segment& b) const {
  return mayShiftJoint(*a.getFlatCurve(), *b.getFlatCurve());
}

// A corner post takes the place of a connecting piece: shouldBreakAtCorner and getCornerJoinType
// both give way to it.
bool RailingSweepInfo::hasCornerPost(const GCurve& a, const GCurve& b) const {
  const PostPattern& posts = *type().getPostPattern();
  return posts.getCornerPost() && posts.getCornerPost()->getBalusterFamilyId().isValid() &&
         shouldCreateCornerBaluster(posts, a, b);
}

// -- Jumps in the paths of older railings

bool RailingSweepInfo::shouldBreakAtCorner(const Segment& a, const Segment& b) const {
  const GCurve &first = *a.getFlatCurve(), &second = *b.getFlatCurve();
  // An angled joint never breaks here, only a tangent one without a corner post.
  if (m_forContinuousRail || hasCornerPost(first, second) || !isTangentJoint(first, second)) return false;
  // An override for the joint breaks the path on slopes too, while the type's setting does so only
  // where neither segment is sloped.
  return getJoinOption(first, second) == Join::AddVerticalOrHorizontalSegments &&
         (getJoinOverride(first, second) != Join::ByType || (!a.isSlopedCurve() && !b.isSlopedCurve()));
}

// Makes the line that bridges the jump between the end of a and the start of b, or nothing if the
// gap is too small or a post stands there. Needs the bounds from setRailIndex.
CornerJoin RailingSweepInfo::getCornerJoinType(CornerJoinPosition position, const Segment* a, const Segment* b,
                                               bool useCurveIds) const {
  if (position == CornerJoinPosition::StartOfLoop || !a || !b) return {};
  const GCurve &first = *a->getFlatCurve(), &second = *b->getFlatCurve();
  XYZ from, to;
  a->evaluate(1, &from, nullptr, true);
  b->evaluate(0, &to, nullptr, true);
  // The gap must hold the profile: for one 0.2 high it takes 0.2 with vertical trim planes and 0.1
  // with mitres.
  const double shortest = type().useVerticalTrimPlanes() ? m_bounds.height() : m_bounds.height() / 2;
  if (vecDist(from, to) < std::max(shortest, shortCurveTolerance) || hasCornerPost(first, second)) return {};
  if (m_forContinuousRail && vecLength2d(to - from) < vertexTolerance) return {};
  // At the end of a loop the line becomes a piece of its own, and only there must the join option
  // ask for it.
  const bool standsAlone = position == CornerJoinPosition::EndOfLoop;
  if (standsAlone && getJoinOption(first, second) != Join::AddVerticalOrHorizontalSegments) return {};

  // Where it climbs, the profile's y runs along the path, and its middle is to stand over the joint. Inside a loop the
  // line must still meet both neighbours, which may go straight on but for a hair.
  const bool climbs = std::abs(to.z - from.z) > vertexTolerance;
  // Over a jog within the thickness of the rail it stands upright: leaning, it would reach far above and below. Two
  // flights that touch have their rails just so far apart.
  if (climbs && standsAlone && vecLength2d(to - from) < m_bounds.width() + drawingTolerance) to = atHeight(from, to.z);
  auto line = makeOwner<GLine>(from, to);
  if (climbs && (standsAlone || (as<GLine>(&first) && as<GLine>(&second)))) {
    // Half the sum is the middle of the profile. For y from 0 to 0.2 the shift is 0.1 when rising
    // and -0.1 when falling, because the profile then faces the other way along the path.
    const double shift = (m_bounds.minY + m_bounds.maxY) / (to.z > from.z ? 2 : -2);
    // A share of the length that may pass the end: a shift of 0.1 on a curve 10 long gives 1.01,
    // and -0.1 gives 0.99.
    const double beyond = 1 + shift / first.approxLength();
    if (standsAlone) {
      line->move(first.evaluate(beyond, true) - first.getEnd(1));
    } else {
      // Both ends slide by the same shift along their own segments, heights included, so the line
      // still starts and ends on its neighbours. That is why both must be straight.
      a->evaluate(beyond, &from, nullptr, true);
      b->evaluate(shift / second.approxLength(), &to, nullptr, true);
      line = makeOwner<GLine>(from, to);
    }
  }
  constexpr int connectionTag = 4001;
  // The added number keeps this tag apart from those of segments, which use their plain index.
  line->setId(useCurveIds ? first.getId() : getSegmentStartTag(*a, a->getLoopIndex() + connectionTag));
  return {std::move(line), standsAlone};
}

bool RailingSweepInfo::needsConnection(const Segment& a, const Segment& b) const {
  return !a.isAsSteepAs(b) && getJoinOption(*a.getFlatCurve(), *b.getFlatCurve()) == Join::ExtendRailsToMeet;
}

// On stairs overlapping height ranges call for smoothing even between equal slopes; elsewhere the
// slopes must differ. Two level segments are ruled out first, as makeSmoothingSegments cannot join
// them.
bool RailingSweepInfo::needsSmoothingAtJoint(const Segment& a, const Segment& b) const {
  if (a.isLevel() && b.isLevel()) return false;
  const bool overlap = m_hostKind == HostKind::Stairs && heightRangesOverlap(a.getHeights(), b.getHeights());
  return (overlap || !a.isAsSteepAs(b)) &&
         getJoinOption(*a.getFlatCurve(), *b.getFlatCurve()) == Join::AddVerticalOrHorizontalSegments;
}

namespace {
// The part at that end from where the segment passes the height, levelled. None when it does not pass it.
Owner<StairsSweepSegment> splitOffLevelEnd(StairsSweepSegment& segment, int end, double height) {
  if (segment.isLevel()) return nullptr;
  // A segment from 0 to 4 passes height 3 at a share of 0.75. The test for a level segment above
  // keeps this from dividing by zero.
  const double share = (height - segment.getHeight(0)) / (segment.getHeight(1) - segment.getHeight(0));
  // This also catches a height that is never passed: 5 gives a share of 1.25 and a negative rest.
  // Both parts must be longer than a short curve.
  if (std::min(share, 1 - share) * segment.getFlatCurve()->approxLength() < shortCurveTolerance) return nullptr;
  const double cut = segment.getFlatCurve()->rawParam(share);
  // Cloned before the segment is shortened, because the piece needs the stretch that the segment
  // gives up.
  Owner<StairsSweepSegment> piece = segment.clone();
  piece->setEndParam(1 - end, cut);
  piece->setHeights(height, height);
  segment.setEndParam(end, cut);
  return piece;
}
}  // namespace

std::array<Owner<StairsSweepSegment>, 2> RailingSweepInfo::makeSmoothingSegments(Segment& a, Segment& b) const {
  if (a.isLevel() && b.isLevel()) return warnAnd(" Can't make connection - both flat", std::array<Owner<Segment>, 2>());
  if (std::abs(a.getHeight(1) - b.getHeight(0)) <= almostZero)
    return warnAnd(" Can't make connection - ends coincide", std::array<Owner<Segment>, 2>());
  // The lower one ends level, if it can.
  const bool rises = a.getHeight(0) <= b.getHeight(1);
  // With a from 0 to 3 and b from 2 to 5, a passes 2 at two thirds and its last third lies level
  // at 2, where b begins. If the lower one never passes that height, the other is tried; if
  // neither does, both results are null.
  Owner<Segment> piece = rises ? splitOffLevelEnd(a, 1, b.getHeight(0)) : splitOffLevelEnd(b, 0, a.getHeight(1));
  if (!piece) piece = rises ? splitOffLevelEnd(b, 0, a.getHeight(1)) : splitOffLevelEnd(a, 1, b.getHeight(0));
  return {std::move(piece), nullptr};
}

void insertSmoothingSegmentsForRailing(StairsSweepPath& path, const BaseRailing& railing) {
  path.insertSmoothingSegments(RailingHostHelper::create(&railing)->getHostType().kind == HostKind::Stairs);
}

// -- Jumps in projected paths

bool RailingSweepInfo::needsRailingConnection(const RailingSegment& a, const RailingSegment& b) const {
  const double step = b.getEndElevation(0) - a.getEndElevation(1);
  if (std::abs(step) < almostZero) return false;
  const double slope = a.isLevelAt(1) ? b.getEndSlope(0) : a.getEndSlope(1);
  // A step in the direction of the slope needs no piece, as levelling cannot close it. Where a
  // rising path ends at 3, going on from 2 overshoots and counts, while going on from 4 does not.
  // Between two level ends any step counts.
  if (!(a.isLevelAt(1) && b.isLevelAt(0)) && (step > 0) == (slope > 0)) return false;
  const bool onStairs =
      m_hostKind == HostKind::Stairs || m_hostKind == HostKind::Run || m_hostKind == HostKind::Landing;
  const bool overlap = onStairs && heightRangesOverlap({a.getEndElevation(0), a.getEndElevation(1)},
                                                       {b.getEndElevation(0), b.getEndElevation(1)});
  return (overlap || !a.isCurveLoopParallelTo(&b)) &&
         getJoinOption(*a.getFlatCurve(), *b.getFlatCurve()) == Join::AddVerticalOrHorizontalSegments;
}

bool RailingSweepInfo::shouldSmoothTangentConnection(const RailingSegment& a, const RailingSegment& b) const {
  // The counterpart of needsRailingConnection for rails that are to be extended until they meet;
  // equal heights or parallel slopes need nothing.
  return std::abs(b.getEndElevation(0) - a.getEndElevation(1)) >= almostZero && !a.isCurveLoopParallelTo(&b) &&
         getJoinOption(*a.getFlatCurve(), *b.getFlatCurve()) == Join::ExtendRailsToMeet;
}

void RailingSweepInfo::connectRailingSegments(RailingSegment& a, RailingSegment& b) const {
  RailingSegment::makeSweepConnectionSegment(&a, &b);
}

// Ends that fall short of each other in plan are lengthened; then the one that overshoots in height is levelled.
bool RailingSweepInfo::fixProjectionGaps(RailingSegment& a, RailingSegment& b) const {
  const GCurve &first = *a.getFlatCurve(), &second = *b.getFlatCurve();
  if (vecDist(first.getEnd(1), second.getEnd(0)) >= shortCurveTolerance)
    if (const auto meeting = findDrawnCorner(first, second, first.getEnd(1));
        meeting && meeting->paramA >= first.getEndParam(1) && meeting->paramB <= second.getEndParam(0)) {
      a.setEndParam(1, meeting->paramA);
      b.setEndParam(0, meeting->paramB);
    }
  // Read after the lengthening, since that moves the ends. False without a warning means that the
  // heights already meet.
  if (std::abs(b.getEndElevation(0) - a.getEndElevation(1)) < shortCurveTolerance) return false;
  // Of two slopes the lower one ends level.
  const auto levelFirst = [&] { return a.levelEnd(1, b.getEndElevation(0)); };
  const auto levelSecond = [&] { return b.levelEnd(0, a.getEndElevation(1)); };
  const bool rises = a.getEndElevation(0) <= b.getEndElevation(1);
  // The second attempt runs only if the first fails, so at most one end is levelled. With a from 0
  // to 3 and b from 2 to 5, a is levelled at 2 first.
  return (rises ? levelFirst() || levelSecond() : levelSecond() || levelFirst()) ||
         warnAnd("flat connection failed", false);
}
