// The railings of release 5.1: each rail is swept in as few pieces as its slopes allow.
#include "Orbisk/Plane.h"
#include "Orbisk/SweptSolid.h"
#include "Velkin/Sketch.h"
#include "curves/DrawnCurves.h"
#include "frame/AscendraFailures.h"
#include "frame/Warn.h"
#include "legacy/railing/Balusters51.h"
#include "legacy/railing/OldestRailing.h"
#include "legacy/railing/RailHeights51.h"
#include "legacy/railing/RailJoints51.h"
#include "legacy/railing/RailOutlines51.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/host/CurvesAlongStairs.h"
#include "railing/symbol/OlderRailingGenerators.h"
#include "stairs/drawing/StairsCategories.h"
#include "sweep/ProfileSweep.h"
#include "sweep/RailFaceTag.h"
#include "sweep/SweepCurves.h"

namespace {

using namespace StairsStringerRailUtil;

constexpr double oneDegree = pi / 180;

// False for a curve that is neither a line nor an arc.
bool replaceArcsByChords(CurveLoop& section) {
  // The section is emptied and refilled in the same order. If false is returned it is left
  // incomplete, and the caller must drop it.
  for (Owner<GCurve>& curve : section.relinquishCurves()) {
    if (as<GLine>(curve.get())) {
      section.append(std::move(curve));
      continue;
    }
    if (!as<GArc>(curve.get())) return false;
    constexpr double leastAngle = oneDegree / 10;
    const auto [start, end] = curve->getEndParams();
    // An arc above 60 degrees is cut into six equal parts, a smaller one into steps of 10 degrees.
    // So 90 degrees gives six chords of 15, and 25 degrees gives 10, 10 and 5.
    const double step = end - start > 60 * oneDegree + leastAngle ? (end - start) / 6 : 10 * oneDegree;
    // The least angle keeps rounding from adding a sliver at the end, and the last chord ends
    // exactly where the arc did.
    for (double at = start; end - at > leastAngle; at += step)
      section.append(
          makeOwner<GLine>(curve->evaluate(at), curve->evaluate(end - at - step > leastAngle ? at + step : end)));
  }
  return true;
}

// What one solid of a rail is swept along, at the heights of the railing's base.
struct RailSweep51 {
  // Kept at base height; addSolid adds the rail's own height to a copy of it.
  CurveLoop path;  // of a winding one: the flat arc and its chord
  // Null until the first curve of the sweep is appended, and shared by the curves that follow.
  Owner<CurveLoop> section;
  bool isHelical = false;
};

// Lays out one rail as a list of sweeps and then turns each sweep into a solid. layOut goes along
// the path, addPiece finds how a piece meets the one before it, and append adds the piece or the
// transition to the current sweep or opens a new one. layOut must run before getSweeps and
// addSolid, which read what it has gathered.
class RailBuilder51 {
 public:
  // A trial has no offset.
  RailBuilder51(const OldestRailing& railing, int rail, bool isTrial)
      : m_railing(railing),
        m_rail(rail),
        m_offset(isTrial ? 0 : railing.type.getRailOffset(rail)),
        m_height(railing.type.getRailHeight(rail)),
        m_bounds(railing.getRailBounds(rail)),
        m_isTrial(isTrial) {}

  Err layOut() {
    for (m_index = 0; m_index < m_railing.path.numCurves(); ++m_index) {
      const GCurve& curve = *m_railing.path.getCurve(m_index);
      // A copy, since a profile whose parameters run backwards is turned round to follow the
      // curve.
      HeightProfile profile = m_railing.heights[m_index];
      if (profile.front().first > profile.back().first) std::ranges::reverse(profile);
      const std::optional<DistinctPointValues> ends = extractDistinctPointValues(std::move(profile));
      // A short curve, or one that cannot be offset, is passed over without an error. The next
      // piece is then joined to the last one that was laid out.
      Owner<GCurve> flat = isShortCurve(curve) ? nullptr : m_railing.offset(curve, m_offset);
      if (!flat || !ends) continue;
      if (const Err err = addPiece({std::move(flat), ends->first.second, ends->getEndHeight()})) return err;
    }
    return ErrCode::ok;
  }

  const std::vector<RailSweep51>& getSweeps() const { return m_sweeps; }

  Err addSolid(Geometry& geometry, const RailSweep51& sweep) const {
    const ElementId style = getStyleOfCategory(m_railing.symbol, RailingCategory::rails.below);
    const ElementId material = m_railing.type.getRailMaterialId(m_rail);
    OwnerArr<CurveLoop> sections;
    sections.append(sweep.section->copy());
    // For a winding sweep the flat arc gives the centre, axis and angle, while the chord gives the
    // heights. The section was already placed at the rail's height, so nothing is raised here. The
    // rise takes the sign of the axis, which may point down.
    if (const auto* arc = as<GArc>(sweep.path.first()); arc && sweep.isHelical) {
      constexpr CurveId endCapOffset = 6;
      const auto [start, end] = sweep.path.last()->getEnds();
      const XYZ axis = arc->getPlaneNormal();
      return createHelixSolid(atHeight(arc->getCenter(), start.z), arc->getEnd(0) - arc->getCenter(), axis, sections, 0,
                              arc->getEndParams().length(), (end.z - start.z) * axis.z, geometry, arc->getId(),
                              arc->getId() + endCapOffset, style, material);
    }

    // Works on a copy, as the sweep itself stays at base height. Trimming can leave curves without
    // length, which are removed before the loop is checked.
    Owner<CurveLoop> path = sweep.path.copy();
    path->move(zAxis * m_height);
    path->trimCurvesToNbrs({}, nullptr, false);
    std::erase_if(path->getCurveArray(),
                  [](const Owner<GCurve>& curve) { return curve->approxLength() <= almostZero; });
    if (path->isEmpty()) return ErrCode::ok;
    // A path that cannot be swept is left out quietly while a sketch is open, and with a warning
    // otherwise. Version 0 outside a sketch tries to sweep it all the same.
    if (!path->isValid()) {
      const bool isSketched = !m_railing.symbol.shouldRailingSymReportError();
      if (!isSketched) warn("Invalid loop for sweeping");
      if (isSketched || m_railing.version() > 0) return ErrCode::ok;
    }
    // The ends of a rail are cut plumb, even on a slope. An end curve that stands upright has no
    // level direction and is cut level instead.
    const auto capAt = [](const GCurve& curve, int end) {
      const XYZ level = asUnitOrZero(atHeight(curve.unitTangent(end, true), 0));
      return Plane(curve.getEnd(end), level == XYZ() ? zAxis : level);
    };
    const Plane start = capAt(*path->first(), 0), end = capAt(*path->last(), 1);
    const Err err = createSweptSolid(geometry, *path, sections, &start, &end, style, material);
    // An arc in the profile leaves seams where its faces run smoothly into their neighbours; these
    // are not shown as edges.
    if (!err && m_hasArcs) hideTangentEdges(geometry);
    return err;
  }

 private:
  GCurve* getLastCurve() { return m_sweeps.empty() ? nullptr : m_sweeps.back().path.last(); }

  Err addPiece(RailPiece51 piece) {
    // The first piece, and a piece after a winding sweep, always open a sweep, since a helix is a
    // solid of its own.
    RailConnection51 connection{.needsNewSweep = true};
    if (m_previous.flat && !m_sweeps.back().isHelical)
      connection = joinRailCurves(piece, m_previous, *getLastCurve(), m_bounds.size(), m_railing.version() > 2);
    const bool isBar = connection.isUpright && m_railing.type.getAttrVersion() >= 3;
    // A bar that cannot be fitted is left out, and the pieces around it are still laid.
    if (connection.transition && (!isBar || fitBar(*connection.transition))) {
      // Up to version 2 an upright bar is a solid of its own; later it may continue the sweep
      // before it. The piece after a bar opens a new sweep in either case.
      const bool startsSweep = connection.needsNewSweep || (isBar && m_railing.version() <= 2);
      if (const Err err = append({connection.transition.get()}, startsSweep, true, isBar)) return err;
    }
    const double rise = piece.endHeight - piece.startHeight;
    const Err err = append({piece.flat.get(), piece.startHeight, piece.endHeight, rise},
                           connection.needsNewSweep || isBar, false, false);
    m_previous = std::move(piece);
    return err;
  }

  // For upright bars, a rail without a profile is two inches deep.
  double getUnderside() const { return m_railing.findRailProfile(m_rail) ? m_bounds.minY : -1. / 6; }

  // An upright bar reaches from the underside of one rail to the top of the other.
  bool fitBar(GCurve& bar) const {
    // Lowers the start by the underside, which is below 0 for the default depth, and raises the
    // end by the profile's top.
    return !bar.boundCurve_(bar.getEndParam(0) + getUnderside(), bar.getEndParam(1) + m_bounds.maxY);
  }

  // Moves a bar that continues a sweep under the middle of the rail. False when the curve before it is too short.
  bool shiftBar(GCurve& bar, const GCurve& last) const {
    // Half way between underside and top: with -1/6 and 0 the shift is -1/12, back along the rail.
    // On an arc the distance is divided by the radius to give an angle.
    const double shift = (getUnderside() + m_bounds.maxY) / 2;
    const auto* arc = as<GArc>(&last);
    bar.move(arc ? arc->evaluate(arc->getEndParam(1) + shift / arc->getRadius()) - arc->getEnd(1)
                 : getPlanDirection(&last) * shift);
    return shift + m_bounds.maxY <= last.approxLength();
  }

  static XYZ getPlanDirection(const GCurve* last) {
    XYZ direction(1, 0, 0);
    if (last) vecUnit(atHeight(last->unitTangent(1, true), 0), direction);
    return direction;
  }

  Err append(const RailPiece& piece, bool startsSweep, bool isTransition, bool isBar) {
    const GCurve* last = getLastCurve();
    // Must be read before a sweep is opened, because getLastCurve would then look into an empty
    // path.
    const XYZ ahead = getPlanDirection(last);
    // The joint decides whether the piece can go on in the current sweep; the force flag asks for
    // a new one whatever the slopes are.
    const NewSweep start = makeRailJointBetweenCurves(
        piece,
        last ? RailPiece{last, last->getEnd(0).z, last->getEnd(1).z, last->getEnd(1).z - last->getEnd(0).z}
             : RailPiece(),
        {.force = startsSweep});
    Owner<GCurve> curve = piece.curve->copy();
    if (start != NewSweep::None)
      m_sweeps.emplace_back().isHelical = start == NewSweep::SlopedArc;
    else if (isBar && !m_isTrial && !shiftBar(*curve, *last))
      return ErrCode::ok;

    // Taken after a sweep may have been added, since growing the list can move its elements.
    RailSweep51& sweep = m_sweeps.back();
    const auto form = isTransition      ? SweepCurveForm::KeepFlat
                      : sweep.isHelical ? SweepCurveForm::ArcAndChord
                                        : SweepCurveForm::Plain;
    makeRailJoint(sweep.path, *curve, piece.startHeight, piece.endHeight, form, m_index, isTransition, m_rail);
    // The first curve of a sweep settles its section: a square bar if that curve is upright, the
    // rail's own profile otherwise.
    if (sweep.section) return ErrCode::ok;
    if (!isUprightLine(*sweep.path.last())) return makeRailSectionLoop(sweep);
    sweep.section = makeSquareBarSection(*sweep.path.last(), ahead);
    return ErrCode::ok;
  }

  Owner<CurveLoop> makeSquareBarSection(const GCurve& bar, const XYZ& ahead) const {
    constexpr double widest = 0.25;
    // The side is the smallest of the rail's width, its height and 0.25. A rail of 0.2 by 0.1 gets
    // a bar of 0.1, with half of that on each side of the centre.
    const double half = std::min({m_bounds.width(), m_bounds.height(), widest}) / 2;
    Owner<CurveLoop> section = makePolygonProfile({{half, half}, {half, -half}, {-half, -half}, {-half, half}});
    section->transformLoop({ahead, vecCross(zAxis, ahead), zAxis, bar.getEnd(0) + zAxis * m_height});
    for (int i = 0; i < section->numCurves(); ++i)
      section->getCurve(i)->setId(makeRailFaceTag(RailFaceTagMode::Narrow, m_index, i + 2, m_rail, 0));
    // The corners above are listed clockwise, so the loop is turned to run counterclockwise seen
    // from above.
    section->flip();
    return section;
  }

  // Square to a line; upright at the start of an arc.
  Err makeRailSectionLoop(RailSweep51& sweep) {
    const CurveLoop* profile = m_railing.findRailProfile(m_rail);
    // A profile must be closed and valid. Without one, the rail's bounds give a rectangle.
    if (profile && (profile->isOpen() || !profile->isValid())) return fail(AscendraFailures::InvalidRailProfile);
    const auto& [left, right, bottom, top] = m_bounds;
    Owner<CurveLoop> section =
        profile ? profile->copy() : makePolygonProfile({{left, top}, {right, top}, {right, bottom}, {left, bottom}});
    // Noted before arcs are replaced, and kept for the whole rail once a section has one.
    m_hasArcs |= std::ranges::any_of(section->getCurveArray(),
                                     [](const Owner<GCurve>& curve) { return as<GArc>(curve.get()) != nullptr; });
    // The section of a winding rail may hold lines alone.
    if (sweep.isHelical && !replaceArcsByChords(*section)) return fail(AscendraFailures::CannotCreateRail);

    const XYZ ahead = sweep.path.first()->unitTangent(0, true), x = -m_railing.getSideOf(ahead);
    // Upright and square to the direction: (0.8, 0, 0.6) gives (-0.6, 0, 0.8). A winding sweep
    // begins with its flat arc, so there the result is straight up.
    const XYZ up = asUnitOrZero(vecCross(vecCross(ahead, zAxis), ahead));
    // The last curve gives the start because in a winding sweep it is the chord, which carries the
    // heights; the arc before it is flat.
    if (section->transformLoop({x, up, vecCross(x, up), sweep.path.last()->getEnd(0) + zAxis * m_height}))
      return fail(AscendraFailures::CannotCreateRail);
    for (int k = 0; k < section->numCurves(); ++k)
      section->getCurve(k)->setId(makeRailFaceTag(RailFaceTagMode::Wide, m_index, 0, m_rail, k));
    // The winding after the transform depends on the side the railing faces, so it is matched to
    // the sweep's direction.
    if (!section->isCCW(ahead)) section->flip();
    sweep.section = std::move(section);
    return ErrCode::ok;
  }

  Err fail(const FailureDefinitionId& failure) const {
    m_railing.postFailure(failure);
    return ErrCode::failed;
  }

  const OldestRailing& m_railing;
  const int m_rail;
  const double m_offset, m_height;
  const ProfileBounds m_bounds;
  const bool m_isTrial;
  int m_index = 0;  // of the curve of the path
  // Its curve is null until the first piece has been laid.
  RailPiece51 m_previous;
  std::vector<RailSweep51> m_sweeps;
  bool m_hasArcs = false;
};

void computeHeights51(OldestRailing& railing) {
  const double base = railing.getBaseHeight();
  if (railing.version() <= 2) return railing.computeHeightsUpstairs(base);
  // Turned before the heights are computed, so that profiles and path run the same way.
  if (railing.sideSign != railing.symbol.getSideSign()) railing.turn();
  railing.computeHeights(base);
  alignFlatLineProfilesWithNextSlope(railing.path, railing.heights, 0);
}

Err addRail51(const OldestRailing& railing, int rail, Geometry& geometry) {
  RailBuilder51 builder(railing, rail, false);
  if (const Err err = builder.layOut()) return err;
  for (const RailSweep51& sweep : builder.getSweeps()) {
    const Err err = builder.addSolid(geometry, sweep);
    // Version 0 passes over a solid that fails and says nothing.
    if (!err || railing.version() == 0) continue;
    // From version 3 on, outside a sketch, a failed solid is a warning and the next one is tried.
    // In the other cases the error is posted and ends the rail.
    const bool goesOn = railing.version() >= 3 && railing.symbol.shouldRailingSymReportError();
    railing.postFailure(goesOn ? AscendraFailures::CannotCreateRailWarn : AscendraFailures::CannotCreateRail, !goesOn);
    if (!goesOn) return err == ErrCode::curvesDoNotMeet ? ErrCode::failed : err;
  }
  return ErrCode::ok;
}

Err addRailsAndBalusters51(BaseRailingSym& symbol, const OldestRailing& railing, GGroup& graphics) {
  HostCurvePairs railPath;
  // Balusters of the later versions follow the first rail as laid out without its offset. The
  // trial makes no solids, but an error in it stops the railing before any rail is built.
  if (railing.version() > 2 && railing.type.getNumRails() > 0) {
    RailBuilder51 trial(railing, 0, true);
    if (const Err err = trial.layOut()) return err;
    for (const RailSweep51& sweep : trial.getSweeps())
      railPath.add(sweep.path, sweep.isHelical, railing.path.first()->getEnd(0).z);
  }
  for (int rail = 0; rail < railing.type.getNumRails(); ++rail)
    if (const Err err = addRail51(railing, rail, *symbol.getGeometryForWrite())) return err;
  // Balusters are placed here for versions below 4 alone.
  if (railing.version() >= 4 || railing.type.getMinSymbolVersion() >= 4) return warnAnd(" HOW COME? ", ErrCode::ok);
  return placeBalusters51(symbol, railing, railPath, graphics);
}

}  // namespace

// While a sketch is open nothing is refused.
Err generateRailingAndBalustersSym51(BaseRailingSym& symbol) {
  GGroup& graphics = beginOldestGraphics(symbol);
  if (!symbol.getBaseRailing() || !symbol.getBaseRailingAttr()) return ErrCode::ok;
  OldestRailing railing(symbol);
  if (!railing.hasCurves()) {
    if (railing.version() > 1) railing.postFailure(AscendraFailures::NoCurvesInRailing, true);
    return ErrCode::ok;
  }
  if (const Err err = railing.gatherPath()) return err;
  // Comes before the outlines and solids, which depend on the sides.
  railing.takeSides51();
  // A bad offset is reported as a failure, yet the generator itself ends normally and builds no
  // solids.
  if (addRailOutlines51(railing, graphics, false, 0)) {
    railing.postFailure(AscendraFailures::RailingBadOffset);
    return ErrCode::ok;
  }
  // Heights are measured along z, so a sketch on a tilted plane gets its outlines and nothing
  // more.
  if (!vecsAreParallel(railing.railing.getSketch()->getTrf().z, zAxis)) return ErrCode::ok;

  computeHeights51(railing);
  const Err err = addRailsAndBalusters51(symbol, railing, graphics);
  if (!err) finishOldestRailing(symbol, railing);
  return symbol.shouldRailingSymReportError() ? err : ErrCode::ok;
}
