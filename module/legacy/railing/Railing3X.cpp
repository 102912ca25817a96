// The railings of the oldest types: one rail and a row of plain bars, all solids of the symbol.
#include "Orbisk/Plane.h"
#include "Orbisk/SweptSolid.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "frame/AscendraFailures.h"
#include "frame/Warn.h"
#include "legacy/railing/OldestRailing.h"
#include "legacy/railing/RailOutlines51.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/symbol/OlderRailingGenerators.h"
#include "stairs/drawing/StairsCategories.h"

namespace {

// Where neighbours reach different heights, the end baluster of the lower one grows: its first one by a value below 0,
// its last one by a value above.
std::vector<double> computeEndBalusterCorrections(const Arr<HeightProfile>& profiles) {
  // One span per curve, from its lowest to its highest point. The corrections below compare these
  // spans between neighbours.
  std::vector<Interval> spans;
  for (const HeightProfile& profile : profiles) {
    Interval& span = spans.emplace_back(Interval{profile.front().second, profile.front().second});
    // A point at the same parameter as the one before it is the far side of an upright jump. It is
    // left out, so the jump itself does not widen the span; points after it count again.
    for (std::size_t i = 1; i < profile.size(); ++i)
      if (!doublesAlmostEqual(profile[i].first, profile[i - 1].first))
        span = {std::min(span.start, profile[i].second), std::max(span.end, profile[i].second)};
  }
  // Starts at 0 throughout, so a path of one curve gets no correction.
  std::vector<double> corrections(spans.size());
  for (std::size_t i = 0; i + 1 < spans.size(); ++i) {
    // Spans of 3 to 5 and then 0 to 2 give the second curve 2 - 3 = -1, which raises its first
    // baluster by 1. Spans of 0 to 0 and then 3 to 6 give the first curve 3 - 0 = 3, which raises
    // its last one by 3. A curve holds one value: the pass for its far neighbour comes later and
    // replaces the earlier one unless that neighbour is lower.
    if (spans[i].end > spans[i + 1].end + almostZero)
      corrections[i + 1] = spans[i + 1].end - spans[i].start;
    else
      corrections[i] = spans[i + 1].end > spans[i].end + almostZero ? spans[i + 1].start - spans[i].end : 0;
  }
  return corrections;
}

// Walks the path curve by curve and cuts each curve at the points of its height profile. Each
// segment gets a rail solid first and its balusters second, since the balusters of a round rail
// use face ids that the rail's section has set aside. The rail goes straight into the symbol's
// geometry; balusters are collected in local geometries, trimmed there and then copied in.
class Railing3XGenerator {
 public:
  // Keeps references alone, so the symbol and the railing must outlive the generator.
  Railing3XGenerator(BaseRailingSym& symbol, const OldestRailing& railing)
      : m_symbol(symbol), m_railing(railing), m_type(railing.type), m_geometry(*symbol.getGeometryForWrite()) {}

  Err generate() {
    const std::vector<double> corrections = computeEndBalusterCorrections(m_railing.heights);
    // One segment in the whole railing sets the first baluster of its layout: the first segment of
    // this curve. The others skip theirs, so that a joint does not get one from both sides. When
    // the railing descends, the last curve of the path takes this part.
    const int startCurve = m_railing.isDescending() ? m_railing.path.numCurves() - 1 : 0;
    for (int i = 0; i < m_railing.path.numCurves(); ++i) {
      const HeightProfile& profile = m_railing.heights[i];
      // A profile of n points gives n - 1 segments. The index moves on by two for each, skipped
      // ones included, so a segment keeps its pair of indexes (0 and 1, then 2 and 3) even if
      // another one yields nothing.
      for (std::size_t j = 0; j + 1 < profile.size(); ++j, m_geometryIndex += 2) {
        const Segment segment{copyBetweenParams(*m_railing.path.getCurve(i), profile[j].first, profile[j + 1].first),
                              profile[j].second, profile[j + 1].second};
        // Two profile points at one parameter, an upright jump, give a segment without length,
        // which could not be swept.
        if (segment.flat->approxLength() < vertexTolerance) continue;
        // The first failure ends the work. Solids of earlier segments stay in the geometry.
        if (addRail(segment)) return fail(AscendraFailures::CannotCreateRail);
        if (addBalusters(segment, i == startCurve && j == 0, corrections[i]))
          return fail(AscendraFailures::CannotCreateBaluster);
      }
    }
    return ErrCode::ok;
  }

 private:
  // One for each lower edge of the section in makeSpaceAboveSheet: two wings and three sides of
  // the hexagon.
  static constexpr CurveId numSheetFaces = 5;
  static constexpr const char* cannotCleanBalusters = "Failure in trying to clean balusters to the railing";

  // The outline of a baluster at the height of the path, counterclockwise, from which it is pushed
  // up.
  struct Foot {
    Owner<CurveLoop> loop;
    int id;  // of the baluster's ends
  };

  // A piece of one path curve between neighbouring profile points. The curve stays flat and the
  // height runs evenly from one end to the other.
  struct Segment {
    Owner<GCurve> flat;
    double startHeight, endHeight;

    bool isLevel() const { return doublesAlmostEqual(startHeight, endHeight); }
    // The share runs from 0 to 1 along the segment: with heights 2 and 5, a share of 0.5 lies at
    // 3.5.
    XYZ pointAt(double share) const {
      return atHeight(flat->evaluate(share, true), std::lerp(startHeight, endHeight, share));
    }
    // Comes from the flat curve, so it has no rise even on a slope. Sections built on it therefore
    // stand upright.
    XYZ directionAt(double share) const { return flat->unitTangent(share, true); }
    // Includes the rise. On an arc it cuts across the bend, so there addRail takes just its z.
    XYZ chord() const { return pointAt(1) - pointAt(0); }
  };

  Err fail(const FailureDefinitionId& failure) const {
    m_railing.postFailure(failure);
    return ErrCode::failed;
  }

  // -- Sections. Their curves and the solids draw their ids from one counter.

  Owner<CurveLoop> makeRectangle(const XYZ& corner, const XYZ& first, const XYZ& second) {
    // Builds a unit square and then maps its x onto the first vector and its y onto the second, so
    // the point (1, 1) lands on corner + first + second. Moving the ends of the lines keeps the
    // ids they were given.
    Owner<CurveLoop> loop = makePolygonProfile({{0, 0}, {1, 0}, {1, 1}, {0, 1}}, m_id + 1);
    m_id += 4;
    for (Owner<GCurve>& curve : loop->getCurveArray()) {
      const auto [p, q] = curve->getEnds();
      as<GLine>(curve.get())->setEnds(corner + first * p.x + second * p.y, corner + first * q.x + second * q.y);
    }
    return loop;
  }

  // Of two arcs, or as a hexagon.
  Owner<CurveLoop> makeCircle(const XYZ& centre, double radius, const XYZ& x, const XYZ& y, bool isHexagon = false) {
    auto loop = makeOwner<CurveLoop>();
    const int count = isHexagon ? 6 : 2;
    if (isHexagon) m_id += 2;
    for (int k = 0; k < count; ++k) {
      // With six pieces each spans 60 degrees, and the line between the arc's ends is one side of
      // the hexagon. With two pieces each is a half circle.
      const GArc arc(centre, radius, x, y, twoPi * k / count, twoPi * (k + 1) / count);
      // The temporary line lives to the end of the statement, long enough to be copied.
      loop->appendCopy(isHexagon ? static_cast<const GCurve&>(GLine(arc.getEnd(0), arc.getEnd(1))) : arc);
      loop->last()->setId(m_id++);
    }
    loop->setIsOpen(false);
    return loop;
  }

  // -- The rail

  bool hasRoundRail() const { return m_type.getRailShape() != BaseRailingAttr::Rectangle; }

  // The top corner of a rectangular rail at the start of the segment, from which the section
  // extends back across and down. A baluster width of 0.1 and a rail offset of 0.3 put it 0.2 away
  // from the railing's side.
  XYZ getRailCorner(const Segment& segment) const {
    const double aside = m_type.getBalusterWidth() - (m_type.getNumRails() > 0 ? m_type.getRailOffset(0) : 0);
    return segment.pointAt(0) + m_railing.getSideOf(segment.directionAt(0)) * aside + zAxis * m_type.getRailingHeight();
  }

  // Lies half the thickness above the railing's height, whereas a rectangular rail hangs below
  // that height. With a height of 3 and a thickness of 0.2 the centre is at 3.1.
  XYZ getCentreOfRoundRail(const Segment& segment) const {
    const XYZ side = m_railing.getSideOf(segment.directionAt(0));
    return getRailCorner(segment) + (zAxis * m_type.getRailingThickness() - side * m_type.getRailingWidth()) / 2;
  }

  Owner<CurveLoop> makeRailSection(const Segment& segment) {
    const XYZ side = m_railing.getSideOf(segment.directionAt(0));
    const double width = m_type.getRailingWidth();
    if (!hasRoundRail())
      return makeRectangle(getRailCorner(segment), side * -width, zAxis * -m_type.getRailingThickness());
    // On a slope the round rail becomes a hexagon; on the level it keeps its two arcs.
    Owner<CurveLoop> circle = makeCircle(getCentreOfRoundRail(segment), width / 2, side, zAxis, !segment.isLevel());
    // Sets the sheet's ids aside before the ids of the rail's ends are drawn. They must be known
    // before balusters are cut.
    m_sheetId = std::exchange(m_id, m_id + numSheetFaces);
    return circle;
  }

  Err addRail(const Segment& segment) {
    OwnerArr<CurveLoop> sections;
    sections.append(makeRailSection(segment));
    const ElementId style = getStyleOfCategory(m_symbol, RailingCategory::rails.below);
    const CurveId id = std::exchange(m_id, m_id + 2);
    if (const auto* arc = as<GArc>(segment.flat.get())) {
      const XYZ axis = arc->getPlaneNormal();
      // The rise is measured along the arc's axis. An arc that turns the other way has an axis
      // pointing down, so a rise of 2 is passed as -2 and still goes up.
      return createHelixSolid(atHeight(arc->getCenter(), segment.startHeight), arc->getEnd(0) - arc->getCenter(), axis,
                              sections, 0, arc->getEndParams().length(), segment.chord().z * axis.z, m_geometry, id,
                              id + 1, style, invalidElementId);
    }
    // The upright section is pushed along the slope, so both ends of the rail stay plumb. A run of
    // 4 with a rise of 3 is pushed by 5.
    return m_geometry.extrudeCurveLoop(*sections[0], segment.chord(), vecLength(segment.chord()), -1, -1,
                                       static_cast<int>(id), static_cast<int>(id + 1), style, invalidElementId);
  }

  // -- Balusters

  Err addBalusters(const Segment& segment, bool hasFirst, double correction) {
    const double spacing = m_railing.getBalusterSpacing(), length = segment.flat->approxLength();
    // No shape, or a spacing of almost nothing, means a rail without balusters and is no error.
    if (m_type.getBalusterShape() == BaseRailingAttr::NoShape || spacing < almostZero) return ErrCode::ok;
    const auto distances = layOutOldestBalusters(length, m_type.getBalusterWidth(), spacing);
    // A layout that does not work out costs the balusters of this segment and sets a warning; the
    // rail stays.
    if (!distances) {
      m_symbol.setWarning(RailingWarning::patterns, true);
      return ErrCode::ok;
    }

    // Raised balusters are kept apart because they must not be trimmed at the rail. The generators
    // are declared before the geometries that point to them, so they are destroyed after them.
    LocalGeomGenerator ofRegular, ofRaised;
    Geometry regular(m_geometry.getTessEpsCntrl()), raised(m_geometry.getTessEpsCntrl());
    regular.setGeomGenerator(&ofRegular);
    raised.setGeomGenerator(&ofRaised);
    // The sheet fits a straight segment. It stays null for other segments, or if it cannot be
    // built, and the balusters then keep their height.
    const bool endsAtSheet = hasRoundRail() && as<GLine>(segment.flat.get());
    const Owner<Geometry> aboveSheet = endsAtSheet ? makeSpaceAboveSheet(segment, ofRegular) : nullptr;
    for (std::size_t k = hasFirst ? 0 : 1; k < distances->size(); ++k) {
      const bool isRaised =
          (k == 0 && correction < -almostZero) || (k + 1 == distances->size() && correction > almostZero);
      // A correction of -1 on a railing 3 high gives a first baluster of 4.
      const double height = m_type.getRailingHeight() + (isRaised ? std::abs(correction) : 0);
      const Foot foot = makeFoot(segment, (*distances)[k] / length);
      // When trimming fails, the same foot is used again below for a baluster of plain height.
      if (!isRaised && aboveSheet && addBalusterUpToSheet(regular, foot, segment, *aboveSheet)) continue;
      if (const Err err = addBaluster(isRaised ? raised : regular, foot, height)) return err;
    }
    if (!hasRoundRail()) cutAtUndersideOfRail(regular, segment);
    // The regular balusters take the even index and the raised ones the odd index after it. Empty
    // geometries are not copied. A failed copy ends the segment with a warning, but the railing
    // goes on.
    for (const auto& [balusters, index] : {std::pair(&regular, m_geometryIndex), {&raised, m_geometryIndex + 1}})
      if (!balusters->geomIsEmpty() && m_geometry.addCopyOfGeometry(*balusters, index))
        return warnAnd("Geometry::addCopyOfGeometry failed in generateRailingAndBalustersSym3XImpl.", ErrCode::ok);
    return ErrCode::ok;
  }

  Foot makeFoot(const Segment& segment, double share) {
    const XYZ ahead = segment.directionAt(share), side = m_railing.getSideOf(ahead);
    const XYZ corner = segment.pointAt(share) - side * m_type.getBalusterOffset();
    const XYZ across = side * m_type.getBalusterWidth(), along = ahead * m_type.getBalusterLength();
    Owner<CurveLoop> loop = m_type.getBalusterShape() == BaseRailingAttr::Rectangle
                                ? makeRectangle(corner, across, along)
                                : makeCircle(corner + (across + along) / 2, m_type.getBalusterWidth() / 2, ahead, side);
    // The winding depends on which side of the path the railing faces, so it is made uniform
    // before the push along z.
    if (!loop->isCCW()) loop->flip();
    return {std::move(loop), static_cast<int>(std::exchange(m_id, m_id + 2))};
  }

  Err addBaluster(Geometry& target, const Foot& foot, double height) const {
    return target.extrudeCurveLoop(*foot.loop, zAxis, height, -1, -1, foot.id, foot.id, getBalusterStyle(),
                                   invalidElementId);
  }

  // -- Where balusters end. Under a rail that winds, and under a round one that bends, they keep their height.

  void cutAtUndersideOfRail(Geometry& balusters, const Segment& segment) {
    // On a sloping arc the underside winds and no single plane matches it. A level arc has a flat
    // underside and can be cut.
    if (balusters.geomIsEmpty() || (as<GArc>(segment.flat.get()) && !segment.isLevel())) return;
    // Square to the slope and pointing down: a chord of (4, 0, 3) gives (0.6, 0, -0.8), a level
    // one (0, 0, -1).
    const XYZ down = asUnitOrZero(vecCross(segment.chord(), vecCross(segment.chord(), zAxis)));
    const Plane underside(getRailCorner(segment) - zAxis * m_type.getRailingThickness(), down);
    // Each cut gets a tag of its own, counted from a high start to keep it away from the ids in
    // m_id. A cut that fails leaves a warning.
    if (balusters.cutWithPlaneInPlace(underside, {.faceTag = ++m_cutId})) warn(cannotCleanBalusters);
    // The cut adds faces, which need the balusters' style as well.
    for (Face* face : balusters.getFaces()) face->setGStyleId(getBalusterStyle());
  }

  // The sheet is the lower half of the hexagon in a round rail, with level wings.
  Owner<Geometry> makeSpaceAboveSheet(const Segment& segment, GeomGenerator& generator) const {
    // The space is made far larger than the rail in each direction, so that subtracting it leaves
    // nothing of a baluster above the sheet.
    constexpr double reach = 10;
    const double r = m_type.getRailingWidth() / 2, low = -r * std::sin(pi / 3), wing = r + reach;
    const double top = getOvershoot(segment) + reach;
    Owner<CurveLoop> section = makePolygonProfile(
        {{-wing, 0}, {-r, 0}, {-r / 2, low}, {r / 2, low}, {r, 0}, {wing, 0}, {wing, top}, {-wing, top}}, m_sheetId);
    const XYZ side = m_railing.getSideOf(segment.directionAt(0)), along = asUnitOrZero(segment.chord());
    auto space = makeOwner<Geometry>(m_geometry.getTessEpsCntrl());
    space->setGeomGenerator(&generator);
    // Sets the section upright across the rail, starting one reach before the segment, and pushes
    // it one reach past the other end.
    const bool fails =
        section->transformLoop({side, zAxis, vecCross(side, zAxis), getCentreOfRoundRail(segment) - along * reach}) ||
        space->extrudeCurveLoop(*section, along, vecLength(segment.chord()) + 2 * reach, -1, -1, -1, -1,
                                getBalusterStyle(), invalidElementId);
    return fails ? nullptr : std::move(space);
  }

  // More than the sheet lies above the railing's height anywhere over a baluster.
  double getOvershoot(const Segment& segment) const {
    // Rise over run, for straight segments. With a slope of 0.75, a thickness of 0.2 and balusters
    // of 0.1 by 0.1 the result is 0.2 + 1.75 * 0.2 = 0.55.
    const double slope = std::abs(segment.chord().z) / segment.flat->approxLength();
    return m_type.getRailingThickness() + (1 + slope) * (m_type.getBalusterLength() + m_type.getBalusterWidth());
  }

  bool addBalusterUpToSheet(Geometry& target, const Foot& foot, const Segment& segment,
                            const Geometry& aboveSheet) const {
    // Built in a geometry of its own, so a failure leaves the target as it was and the caller can
    // fall back.
    Geometry baluster(target.getTessEpsCntrl());
    baluster.setGeomGenerator(target.getGeomGenerator());
    // Made too long on purpose; the subtraction then shapes its top to the sheet.
    if (addBaluster(baluster, foot, m_type.getRailingHeight() + getOvershoot(segment))) return false;
    if (booleanSolidsCopySecondOperand(baluster, aboveSheet, BooleanKind::Difference))
      return warnAnd(cannotCleanBalusters, false);
    target.transferContent(baluster);
    return true;
  }

  ElementId getBalusterStyle() const { return getStyleOfCategory(m_symbol, TypeKinds::baluster.category); }

  BaseRailingSym& m_symbol;
  const OldestRailing& m_railing;
  const BaseRailingAttr& m_type;
  Geometry& m_geometry;
  CurveId m_id = 0, m_sheetId = 0;
  int m_geometryIndex = 0, m_cutId = 1000000;
};

// All curves that meet where more than two do.
ElementIdSet findBranchingCurves(const Sketch& sketch) {
  // Stops at the first branching point found, so the failure marks the curves of one point.
  for (ElementId id : sketch.getAllElements())
    for (int end : {0, 1}) {
      ElementIdSet meeting{id};
      // Others count when they join with one of their own ends. The set holds a curve once, so
      // joining it twice does not make a branch.
      if (const auto* line = sketch.getOther<CurveElem>(id))
        for (const EndInfo& other : line->getCurveDriver()->getElemsAtControlJoin(end))
          if (other.end <= 1) meeting.insert(other.id);
      if (meeting.size() > 2) return meeting;
    }
  return {};
}

}  // namespace

// The host has one way to revolve a section, whatever the version of the step.
Err generateRailingAndBalustersSym3X(BaseRailingSym& symbol, unsigned) {
  GGroup& graphics = beginOldestGraphics(symbol);
  OldestRailing railing(symbol);
  if (!symbol.shouldRailingSymReportError() || !railing.hasCurves()) return ErrCode::ok;
  // Branches are refused before the path is gathered, so the user sees which curves meet.
  if (ElementIdSet branches = findBranchingCurves(*railing.railing.getSketch()); !branches.empty()) {
    symbol.getDocument()->postFailure(
        makeOwner<FailureMessage>(AscendraFailures::RailingNotConnected, std::move(branches)));
    return ErrCode::failed;
  }
  if (const Err err = railing.gatherPath()) return err;
  // The result is not used: an outline that cannot be made does not stop the solids.
  addRailOutlines51(railing, graphics, false, 0);
  railing.computeHeightsUpstairs(railing.stairs ? railing.stairs->getMinHeight()
                                                : railing.railing.getSketch()->getTrf().origin.z);
  const Err err = Railing3XGenerator(symbol, railing).generate();
  // Runs after a failure too, unlike in the generator for release 5.1.
  finishOldestRailing(symbol, railing);
  return err;
}
