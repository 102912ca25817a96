#include "legacy/stringer/ClosedStringers.h"

#include "Orbisk/Plane.h"
#include "Orbisk/SweptSolid.h"
#include "frame/Warn.h"
#include "legacy/railing/RailHeights51.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/host/CurvesAlongStairs.h"
#include "sweep/SweepCurves.h"
#include "sweep/TrimParams.h"
#include "sweep/TrimPlanes.h"

namespace {

// A solid whose faces are numbered apart from those of the stairs.
struct StringerPart {
  StringerPart() { solid.setGeomGenerator(&generator); }
  LocalGeomGenerator generator;
  Geometry solid;

  void addTo(Geometry& target, int index) const {
    if (!solid.geomIsEmpty() && target.addCopyOfGeometry(solid, index))
      warn("Geometry::addCopyOfGeometry failed in createOldClosedStringerGeometry.");
  }
  void cut(const StringerBuild& build, const Plane& plane, int index) {
    const FaceHist key{StairsStringerRailUtil::planeCutFace, index};
    if (!solid.geomIsEmpty())
      StairsStringerRailUtil::cutGeometryWithPlane(solid, plane, build.style, build.material, &key);
  }
  void cutAtBase(const StringerBuild& build) { cut(build, Plane({0, 0, build.base}, zAxis), -1); }
};

Owner<GCurve> offsetOutwards(const StringerBuild& build, const GCurve& boundary, bool left) {
  return boundary.offset(left ? -build.thickness : build.thickness);
}

// From the start of an outer edge to the boundary.
XYZ getInwards(const StringerBuild& build, const GCurve& edge, bool left) {
  return vecCross(edge.unitTangent(0, true), zAxis) * (left ? build.thickness : -build.thickness);
}

// The section stands at the start of the arc.
Err windStringer(const StringerBuild& build, const GArc& arc, double rise, const OwnerArr<CurveLoop>& section,
                 CurveId startId, CurveId endId, Geometry& target) {
  const XYZ axis = arc.getPlaneNormal();
  return createHelixSolid(arc.getCenter(), asUnitOrZero(arc.getEnd(0) - arc.getCenter()), axis, section, 0,
                          arc.getEndParam(1) - arc.getEndParam(0), axis.z < 0 ? -rise : rise, target, startId, endId,
                          build.style, build.material);
}

// The outer edge of the stringer beside one boundary curve, and the heights of the nosings along it.
struct StringerEdge {
  Owner<GCurve> curve;
  double start, end;  // an edge that begins level ends so, whatever its last height

  bool isLevel() const { return doublesAlmostEqual(start, end); }
  void trimCurveEndWithHeights(int which, double param) {
    (which ? end : start) = std::lerp(start, end, curve->normalisedParam(param));
    curve->setEndParam(which, param);
  }
};

// The path of a helical one is a flat arc and its rising chord.
struct StringerSection {
  CurveLoop path;
  Owner<CurveLoop> uncutPath;  // once it is swept
  OwnerArr<CurveLoop> profile;
  bool isHelical = false;
  XYZ slope;
};

class ClosedStringerBuilder {
 public:
  ClosedStringerBuilder(StringerBuild& build, bool left)
      : m_build(build),
        m_isLeft(left),
        m_isTrimmed(build.version >= 3),
        m_cosine(std::cos(std::atan2(build.riserHeight, build.stairs.getTreadDepth()))),
        m_above(build.height - build.carriage),
        m_bounds{left ? 0 : -build.thickness, left ? build.thickness : 0, -build.carriage, m_above} {}

  void build() {
    collectEdges();
    bool startsAnew = false;
    for (std::size_t i = 0; i < m_edges.size(); ++i) {
      if (m_isTrimmed && !checkJoints(i, startsAnew)) continue;
      if (!StairsStringerRailUtil::isShortCurve(*m_edges[i].curve))
        addPiece(m_edges[i], std::exchange(startsAnew, false));
    }
    StringerPart side;
    bool isSound = true;
    for (std::size_t i = 0; i < m_sections.size(); ++i) {
      if (!m_sections[i].isHelical && !trimPath(m_sections[i].path)) {
        m_build.setWarning(OlderStringerWarning::pieceMissing, true);
        isSound |= m_isTrimmed;
        continue;
      }
      StringerPart part;
      const bool isSwept = sweep(i, part.solid) == ErrCode::ok;
      isSound = isSwept && (isSound || m_isTrimmed);
      if (!isSwept) m_build.setWarning(OlderStringerWarning::pieceMissing, true);
      if (isSwept && m_isTrimmed) cutEndsLevel(i, part);
      part.addTo(side.solid, static_cast<int>(i));
    }
    if (!isSound && m_build.version > 0) return;
    side.cutAtBase(m_build);
    side.addTo(m_build.target, !m_isLeft);
  }

 private:
  void collectEdges() {
    const CurveLoop boundary = getBoundaryChain(m_build.symbol, m_isLeft);
    Arr<HeightProfile> profiles = generateCurvesAlongStairs3X(true, &m_build.stairs, boundary, m_build.base).profiles;
    if (m_isTrimmed) alignFlatLineProfilesWithNextSlope(boundary, profiles, m_build.thickness + vertexTolerance / 10);
    for (int i = 0; i < boundary.numCurves(); ++i) {
      Owner<GCurve> curve = offsetOutwards(m_build, *boundary.getCurve(i), m_isLeft);
      std::ranges::stable_sort(profiles[i], {}, &std::pair<double, double>::first);
      const auto points = extractDistinctPointValues(profiles[i]);
      if (!points || !curve) continue;
      const double start = points->first.second,
                   end = isLastEdgeOfLanding(profiles[i]) ? start : points->getEndHeight();
      m_edges.push_back({std::move(curve), start, end});
    }
  }

  // The oldest heights let it climb to the riser at its end. Taken for a flight, it would hang a riser too low.
  bool isLastEdgeOfLanding(const HeightProfile& profile) const {
    return !m_isTrimmed && profile.count() == 2 && !m_edges.empty() && m_edges.back().isLevel() &&
           doublesAlmostEqual(m_edges.back().end, profile.front().second);
  }

  // Of the path below the nosings. Trimmed stringers keep their top edge in line where they turn level.
  double getDrop(const StringerEdge& edge) const {
    const double tread = m_build.treadThickness, sloped = m_build.riserHeight + tread;
    if (!edge.isLevel()) return sloped;
    return m_isTrimmed ? std::max(tread, sloped + (m_cosine < almostZero ? 0 : (1 - 1 / m_cosine) * m_above)) : tread;
  }

  double arcStringerHeightFactor(const StringerEdge& edge) const {
    const double length = edge.curve->approxLength();
    if (!as<GArc>(edge.curve.get()) || edge.isLevel() || length <= almostZero) return 1;
    return 1 / std::max(m_cosine, length / std::hypot(length, edge.end - edge.start));
  }

  FlatCurveWithHeights getPath(std::size_t index, bool isNext = false) const {
    if (index >= m_edges.size()) return {};
    const StringerEdge& edge = m_edges[index];
    const double shift = (isNext ? (arcStringerHeightFactor(edge) - 1) * m_above : 0) - getDrop(edge);
    return {edge.curve.get(), {edge.start + shift, edge.end + shift}};
  }

  // False for an edge that its neighbours consume.
  bool checkJoints(std::size_t index, bool& startsAnew) {
    const SegmentTrim trim = StairsStringerRailUtil::computeTrimmedCurves(
        getPath(index), index > 0 ? getPath(index - 1) : FlatCurveWithHeights(), getPath(index + 1, true), {m_bounds});
    StringerEdge& edge = m_edges[index];
    startsAnew |= !trim.moved(0);
    if (!trim.degenerate) return true;
    if (!as<GArc>(edge.curve.get())) {
      m_build.setWarning(OlderStringerWarning::pieceMissing, true);
      return false;
    }
    if (index + 1 < m_edges.size() && edge.isLevel() && !m_edges[index + 1].isLevel() &&
        trim.ends[1].thisParam > edge.curve->getEndParam(0)) {
      edge.trimCurveEndWithHeights(1, trim.ends[1].thisParam);
      m_edges[index + 1].trimCurveEndWithHeights(0, trim.ends[1].otherParam);
    }
    return true;
  }

  bool continuesLastSection(const StringerEdge& edge) const {
    using namespace StairsStringerRailUtil;
    if (m_sections.empty() || m_sections.back().isHelical) return false;
    const GCurve& last = *m_sections.back().path.last();
    const double drop = m_isTrimmed ? getDrop(edge) : 0;
    return makeRailJointBetweenCurves({edge.curve.get(), edge.start, edge.end, edge.end - edge.start},
                                      {.curve = &last, .rise = last.getEnd(1).z - last.getEnd(0).z},
                                      {.smooth = true, .base = drop, .offset = drop}) == NewSweep::None;
  }

  void addPiece(StringerEdge& edge, bool startsAnew) {
    const bool isHelical = as<GArc>(edge.curve.get()) && !edge.isLevel();
    const bool isNew = startsAnew || !continuesLastSection(edge);
    Owner<GCurve> lead;
    if (!m_isTrimmed && edge.isLevel() && !m_sections.empty() && m_sections.back().isHelical)
      lead = carrySlopeOverOneRiser(edge);
    if (isNew) m_sections.push_back({.isHelical = isHelical});
    StringerSection& section = m_sections.back();
    const auto append = [&](Owner<GCurve> curve) {
      curve->setId(m_build.nextId());
      section.path.append(std::move(curve));
    };
    const double drop = getDrop(edge);
    const GCurve* first = lead.get();
    if (lead) append(std::move(lead));
    if (isHelical) append(edge.curve->copy());
    append(
        makeSweepCurve(*edge.curve, edge.start - drop, edge.end - drop, StairsStringerRailUtil::SweepCurveForm::Plain));
    if (!isNew) return;

    if (!first) first = section.path.last();
    section.slope = asUnitOrZero(first->getEnd(1) - first->getEnd(0));
    XYZ up = zAxis * (m_isTrimmed ? arcStringerHeightFactor(edge) : 1);
    if (!isHelical && as<GLine>(first)) up = asUnitOrZero(vecCross(vecCross(section.slope, zAxis), section.slope));
    section.profile = makeStringerSectionLoop(m_build, first->getEnd(0) + up * m_above, up * m_build.height,
                                              getInwards(m_build, *edge.curve, m_isLeft));
  }

  // After a helix. An arc gives its start to the helix; a line begins with the sloped piece that is answered.
  Owner<GCurve> carrySlopeOverOneRiser(StringerEdge& edge) {
    StringerSection& helix = m_sections.back();
    GCurve& curve = *edge.curve;
    const double rise = m_build.riserHeight, run = rise * std::hypot(helix.slope.x, helix.slope.y) / helix.slope.z;
    if (run <= 0 || run >= curve.approxLength()) return nullptr;
    const GArc* arc = as<GArc>(&curve);
    const double advance = arc ? run / arc->getRadius() : run, level = edge.start - m_build.treadThickness;
    const XYZ start = curve.getEnd(0);
    curve.setEndParam(0, curve.getEndParam(0) + advance);
    if (!arc) return makeOwner<GLine>(atHeight(start, level - rise), atHeight(curve.getEnd(0), level));
    helix.path.first()->setEndParam(1, helix.path.first()->getEndParam(1) + advance);
    as<GLine>(helix.path.last())->setEnd(1, helix.path.last()->getEnd(1) + zAxis * rise);
    return nullptr;
  }

  const StringerSection* getNeighbour(std::size_t index, int end) const {
    if (end ? index + 1 == m_sections.size() : index == 0) return nullptr;
    return &m_sections[end ? index + 1 : index - 1];
  }

  // False for a path that is not swept.
  bool trimPath(CurveLoop& path) const {
    path.trimCurvesToNbrs({}, nullptr, false);
    std::erase_if(path.getCurveArray(), [](const Owner<GCurve>& curve) { return curve->approxLength() <= almostZero; });
    if (path.isValid() || (m_build.version == 0 && !path.isEmpty())) return true;
    return m_isTrimmed && warnAnd("Invalid loop for sweeping", false);
  }

  Err sweep(std::size_t index, Geometry& solid) {
    using namespace StairsStringerRailUtil;
    constexpr CurveId fixedEndId = 28;
    StringerSection& section = m_sections[index];
    CurveLoop& path = section.path;
    if (section.isHelical) {
      const CurveId id = path.first()->getId();
      return windStringer(m_build, *as<GArc>(path.first()), path.last()->getEnd(1).z - path.last()->getEnd(0).z,
                          section.profile, id, m_build.type.getAttrVersion() < 2 ? id + 1 : fixedEndId, solid);
    }
    section.uncutPath = path.copy();
    std::array<Owner<Plane>, 2> caps;
    for (const int end : {0, 1}) {
      std::optional<TrimNeighbour> neighbour;
      if (const StringerSection* other = getNeighbour(index, end); m_isTrimmed && other && !other->isHelical)
        neighbour.emplace(TrimNeighbour{other->uncutPath ? *other->uncutPath : other->path, m_bounds});
      caps[end] = getProperStartEndTrimPlane(&path, end, neighbour ? &*neighbour : nullptr,
                                             end ? nullptr : section.profile.front().get());
    }
    return createSweptSolid(solid, path, section.profile, caps[0].get(), caps[1].get(), m_build.style,
                            m_build.material);
  }

  void cutEndsLevel(std::size_t index, StringerPart& part) {
    const StringerSection& section = m_sections[index];
    for (const int end : {0, 1}) {
      const StringerSection* other = getNeighbour(index, end);
      const int id = ++m_build.id;
      if (const Owner<Plane> plane = StairsStringerRailUtil::getHorizontalTrimPlane(
              &section.path, end, !section.isHelical, {m_bounds.minY, m_bounds.maxY}, m_cosine, zAxis,
              other ? &other->path : nullptr, other && !other->isHelical))
        part.cut(m_build, *plane, id);
    }
  }

  StringerBuild& m_build;
  const bool m_isLeft, m_isTrimmed;
  const double m_cosine;  // of the slope of the stairs
  const double m_above;   // the part of the height above the path
  const ProfileBounds m_bounds;
  std::vector<StringerEdge> m_edges;
  std::vector<StringerSection> m_sections;
};

Err addOldClosedPiece(StringerBuild& build, const GCurve& edge, double start, double end, bool left, Geometry& solid) {
  const XYZ from = atHeight(edge.getEnd(0), start), to = atHeight(edge.getEnd(1), end);
  const XYZ corner = from + zAxis * (build.height - 2 * build.riserHeight);
  const OwnerArr<CurveLoop> section =
      makeStringerSectionLoop(build, corner, zAxis * build.height, getInwards(build, edge, left));
  const int id = std::exchange(build.id, build.id + 2);
  if (!build.hasSide(left)) return ErrCode::ok;
  if (const GArc* arc = as<GArc>(&edge))
    return windStringer(build, *arc, end - start, section, static_cast<CurveId>(id), static_cast<CurveId>(id + 1),
                        solid);
  return solid.extrudeCurveLoop(*section.front(), asUnitOrZero(to - from), vecDist(from, to), id, id + 1, -1, -1,
                                build.style, build.material);
}

Err addOldClosedSide(StringerBuild& build, bool left) {
  const CurveLoop boundary = getBoundaryChain(build.symbol, left);
  const Arr<HeightProfile> profiles = generateCurvesAlongStairs3X(true, &build.stairs, boundary, build.base).profiles;
  bool isFirst = true;
  for (int i = 0; i < boundary.numCurves(); ++i) {
    Owner<GCurve> edge = offsetOutwards(build, *boundary.getCurve(i), left);
    for (int k = 1; edge && k < profiles[i].count(); ++k) {
      const auto [from, to] = std::minmax(profiles[i][k - 1], profiles[i][k]);
      if (to.first - from.first + almostZero < shortCurveTolerance) continue;
      edge->boundCurve(from.first, to.first);
      StringerPart part;
      if (!isFirst) part.solid.setGeomGenerator(build.target.getGeomGenerator());
      if (addOldClosedPiece(build, *edge, from.second, to.second, left, part.solid)) return ErrCode::failed;
      if (std::exchange(isFirst, false)) {
        part.cutAtBase(build);
        part.addTo(build.target, left ? 2 : 1);
      } else {
        build.target.transferContent(part.solid);
      }
    }
  }
  return ErrCode::ok;
}

}  // namespace

void createClosedStringerGeometry(StringerBuild& build) {
  for (const bool left : {true, false})
    if (build.hasSide(left)) ClosedStringerBuilder(build, left).build();
}

Err createOldClosedStringerGeometry(StringerBuild& build) {
  return addOldClosedSide(build, true) || addOldClosedSide(build, false) ? ErrCode::failed : ErrCode::ok;
}
