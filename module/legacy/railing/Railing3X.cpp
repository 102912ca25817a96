// The railings of the oldest types: one rail and a row of plain bars, all solids of the symbol.
#include "Orbisk/Plane.h"
#include "Orbisk/SweptSolid.h"
#include "Velkin/Sketch.h"
#include "frame/AscendraFailures.h"
#include "frame/NotBuiltYet.h"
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
  std::vector<Interval> spans;
  for (const HeightProfile& profile : profiles) {
    Interval& span = spans.emplace_back(Interval{profile.front().second, profile.front().second});
    for (std::size_t i = 1; i < profile.size(); ++i)
      if (!doublesAlmostEqual(profile[i].first, profile[i - 1].first))
        span = {std::min(span.start, profile[i].second), std::max(span.end, profile[i].second)};
  }
  std::vector<double> corrections(spans.size());
  for (std::size_t i = 0; i + 1 < spans.size(); ++i) {
    if (spans[i].end > spans[i + 1].end + almostZero)
      corrections[i + 1] = spans[i + 1].end - spans[i].start;
    else
      corrections[i] = spans[i + 1].end > spans[i].end + almostZero ? spans[i + 1].start - spans[i].end : 0;
  }
  return corrections;
}

class Railing3XGenerator {
 public:
  Railing3XGenerator(BaseRailingSym& symbol, const OldestRailing& railing)
      : m_symbol(symbol), m_railing(railing), m_type(railing.type), m_geometry(*symbol.getGeometryForWrite()) {}

  Err generate() {
    const std::vector<double> corrections = computeEndBalusterCorrections(m_railing.heights);
    const int startCurve = m_railing.isDescending() ? m_railing.path.numCurves() - 1 : 0;
    for (int i = 0; i < m_railing.path.numCurves(); ++i) {
      const HeightProfile& profile = m_railing.heights[i];
      for (std::size_t j = 0; j + 1 < profile.size(); ++j, m_geometryIndex += 2) {
        const Segment segment{copyBetweenParams(*m_railing.path.getCurve(i), profile[j].first, profile[j + 1].first),
                              profile[j].second, profile[j + 1].second};
        if (segment.flat->approxLength() < vertexTolerance) continue;
        if (addRail(segment)) return fail(AscendraFailures::CannotCreateRail);
        if (addBalusters(segment, i == startCurve && j == 0, corrections[i]))
          return fail(AscendraFailures::CannotCreateBaluster);
      }
    }
    return ErrCode::ok;
  }

 private:
  enum Shape { Rectangular = 0, NoBalusters = 2 };

  struct Segment {
    Owner<GCurve> flat;
    double startHeight, endHeight;

    bool isLevel() const { return doublesAlmostEqual(startHeight, endHeight); }
    XYZ pointAt(double share) const {
      return atHeight(flat->evaluate(share, true), std::lerp(startHeight, endHeight, share));
    }
    XYZ directionAt(double share) const { return flat->unitTangent(share, true); }
    XYZ chord() const { return pointAt(1) - pointAt(0); }
  };

  Err fail(const FailureDefinitionId& failure) const {
    m_railing.postFailure(failure);
    return ErrCode::failed;
  }

  // -- Sections. Their curves and the solids draw their ids from one counter.

  Owner<CurveLoop> makeRectangle(const XYZ& corner, const XYZ& first, const XYZ& second) {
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
      const GArc arc(centre, radius, x, y, twoPi * k / count, twoPi * (k + 1) / count);
      loop->appendCopy(isHexagon ? static_cast<const GCurve&>(GLine(arc.getEnd(0), arc.getEnd(1))) : arc);
      loop->last()->setId(m_id++);
    }
    loop->setIsOpen(false);
    return loop;
  }

  // -- The rail

  XYZ getRailCorner(const Segment& segment) const {
    const double aside = m_type.getBalusterWidth() - (m_type.getNumRails() > 0 ? m_type.getRailOffset(0) : 0);
    return segment.pointAt(0) + m_railing.getSideOf(segment.directionAt(0)) * aside + zAxis * m_type.getRailingHeight();
  }

  Owner<CurveLoop> makeRailSection(const Segment& segment) {
    constexpr CurveId idsOfCuttingSheet = 5;
    const XYZ side = m_railing.getSideOf(segment.directionAt(0)), corner = getRailCorner(segment);
    const XYZ across = side * -m_type.getRailingWidth(), up = zAxis * m_type.getRailingThickness();
    if (m_type.getRailShape() == Rectangular) return makeRectangle(corner, across, -up);
    Owner<CurveLoop> circle =
        makeCircle(corner + (across + up) / 2, m_type.getRailingWidth() / 2, side, zAxis, !segment.isLevel());
    m_id += idsOfCuttingSheet;
    return circle;
  }

  Err addRail(const Segment& segment) {
    OwnerArr<CurveLoop> sections;
    sections.append(makeRailSection(segment));
    const ElementId style = getStyleOfCategory(m_symbol, BaseRailingSym::railCategory);
    const CurveId id = std::exchange(m_id, m_id + 2);
    if (const auto* arc = as<GArc>(segment.flat.get())) {
      const XYZ axis = arc->getPlaneNormal();
      return createHelixSolid(atHeight(arc->getCenter(), segment.startHeight), arc->getEnd(0) - arc->getCenter(), axis,
                              sections, 0, arc->getEndParams().length(), segment.chord().z * axis.z, m_geometry, id,
                              id + 1, style, invalidElementId);
    }
    return m_geometry.extrudeCurveLoop(*sections[0], segment.chord(), vecLength(segment.chord()), -1, -1,
                                       static_cast<int>(id), static_cast<int>(id + 1), style, invalidElementId);
  }

  // -- Balusters

  Err addBalusters(const Segment& segment, bool hasFirst, double correction) {
    const double spacing = m_railing.getBalusterSpacing(), length = segment.flat->approxLength();
    if (m_type.getBalusterShape() == NoBalusters || spacing < almostZero) return ErrCode::ok;
    const auto distances = layOutOldestBalusters(length, m_type.getBalusterWidth(), spacing);
    if (!distances) {
      m_symbol.setWarning(RailingWarning::patterns, true);
      return ErrCode::ok;
    }

    LocalGeomGenerator ofRegular, ofRaised;
    Geometry regular(m_geometry.getTessEpsCntrl()), raised(m_geometry.getTessEpsCntrl());
    regular.setGeomGenerator(&ofRegular);
    raised.setGeomGenerator(&ofRaised);
    for (std::size_t k = hasFirst ? 0 : 1; k < distances->size(); ++k) {
      const bool isRaised =
          (k == 0 && correction < -almostZero) || (k + 1 == distances->size() && correction > almostZero);
      const double height = m_type.getRailingHeight() + (isRaised ? std::abs(correction) : 0);
      if (const Err err = addBaluster(isRaised ? raised : regular, segment, (*distances)[k] / length, height))
        return err;
    }
    cleanBalustersToRail(regular, segment);
    for (const auto& [balusters, index] : {std::pair(&regular, m_geometryIndex), {&raised, m_geometryIndex + 1}})
      if (!balusters->geomIsEmpty() && m_geometry.addCopyOfGeometry(*balusters, index))
        return warnAnd("Geometry::addCopyOfGeometry failed in generateRailingAndBalustersSym3XImpl.", ErrCode::ok);
    return ErrCode::ok;
  }

  Err addBaluster(Geometry& target, const Segment& segment, double share, double height) {
    const XYZ ahead = segment.directionAt(share), side = m_railing.getSideOf(ahead);
    const XYZ corner = segment.pointAt(share) - side * m_type.getBalusterOffset();
    const XYZ across = side * m_type.getBalusterWidth(), along = ahead * m_type.getBalusterLength();
    Owner<CurveLoop> foot = m_type.getBalusterShape() == Rectangular
                                ? makeRectangle(corner, across, along)
                                : makeCircle(corner + (across + along) / 2, m_type.getBalusterWidth() / 2, ahead, side);
    if (!foot->isCCW()) foot->flip();
    const int id = static_cast<int>(std::exchange(m_id, m_id + 2));
    return target.extrudeCurveLoop(*foot, zAxis, height, -1, -1, id, id, getBalusterStyle(), invalidElementId);
  }

  // They end at the underside of a rail that does not wind.
  void cleanBalustersToRail(Geometry& balusters, const Segment& segment) {
    const bool isArc = as<GArc>(segment.flat.get());
    if (balusters.geomIsEmpty() || (isArc && !segment.isLevel())) return;
    if (m_type.getRailShape() != Rectangular) {
      if (!isArc) notBuiltYet("SewShell for prisms");
      return;
    }
    const XYZ down = asUnitOrZero(vecCross(segment.chord(), vecCross(segment.chord(), zAxis)));
    const Plane underside(getRailCorner(segment) - zAxis * m_type.getRailingThickness(), down);
    Face* cap = nullptr;
    if (balusters.cutWithPlaneInPlace(underside, {.faceTag = ++m_cutId}, &cap))
      dbgWarn(__FILE__, __LINE__, "Failure in trying to clean balusters to the railing");
    for (Face* face : balusters.getFaces()) face->setGStyleId(getBalusterStyle());
  }

  ElementId getBalusterStyle() const { return getStyleOfCategory(m_symbol, TypeKinds::baluster.category); }

  BaseRailingSym& m_symbol;
  const OldestRailing& m_railing;
  const BaseRailingAttr& m_type;
  Geometry& m_geometry;
  CurveId m_id = 0;
  int m_geometryIndex = 0, m_cutId = 1000000;
};

}  // namespace

// The host has one way to revolve a section, whatever the version of the step.
Err generateRailingAndBalustersSym3X(BaseRailingSym& symbol, unsigned) {
  GGroup& graphics = beginOldestGraphics(symbol);
  OldestRailing railing(symbol);
  if (!symbol.shouldRailingSymReportError() || !railing.hasCurves()) return ErrCode::ok;
  if (const Err err = railing.gatherPath()) return err;
  addRailOutlines51(railing, graphics, false, 0);
  railing.computeHeights(railing.stairs ? railing.stairs->getMinHeight()
                                        : railing.railing.getSketch()->getTrf().origin.z);
  const Err err = Railing3XGenerator(symbol, railing).generate();
  finishOldestGraphics(symbol, railing.path);
  return err;
}
