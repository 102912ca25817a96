#include "sweep/ProfileSweep.h"

#include "Orbisk/SweptSolid.h"
#include "frame/Warn.h"
#include "sweep/StairsSweepPath.h"
#include "sweep/TrimPlanes.h"

using namespace StairsRailingGeometryUtils;

namespace {

// A loop of a path as the sweep sees it; the caller owns the curves, of which the planes at its ends cut some.
struct PathLoop {
  PathLoop(CurveLoop& itsCurves, bool plain) : curves(itsCurves), isPlain(plain), uncut(itsCurves.copy()) {}

  CurveLoop& curves;
  bool isPlain;
  Owner<CurveLoop> uncut;
};
using PathLoops = std::vector<PathLoop>;

bool isHelix(const GCurve* curve) { return as<GCylindricalHelix>(curve) != nullptr; }

SweepLoopEnd endOfPathLoop(const PathLoops& loops, std::size_t index, int end, bool isNeighbourCut) {
  const PathLoop& neighbour = loops[(index + (end ? 1 : loops.size() - 1)) % loops.size()];
  return {end,
          loops[index].curves,
          loops[index].isPlain,
          isNeighbourCut ? &neighbour.curves : neighbour.uncut.get(),
          neighbour.isPlain,
          static_cast<int>(loops.size()),
          static_cast<int>(index)};
}

// The sweep of one loop. It builds in a geometry of its own, so that a failure leaves the target alone.
class LoopSweep {
 public:
  LoopSweep(const ProfileSweepContext& context, const PathLoops& loops, std::size_t index, Geometry& target)
      : m_context(context),
        m_info(context.info),
        m_loops(loops),
        m_index(index),
        m_path(loops[index].curves),
        m_target(target),
        m_solid(context.info.getOptions()) {
    m_solid.setGeomGenerator(target.getGeomGenerator());
  }

  Err sweepPathLoop() {
    if (!m_path.first()) return warnAnd("Can't sweep along empty loop");
    if (m_path.isOpen()) m_caps = {computeSweepCapPlane(0), computeSweepCapPlane(1)};
    const Owner<CurveLoop> profile = getProfile(m_context.profileScale);
    Owner<CurveLoop> placed = place(StairsSweepPath::getTransformedProfile, profile.get());
    if (!placed) return ErrCode::failed;
    refineSweepProfile(m_context, placed, m_path.first()->getId(), m_target, isHelix(m_path.first()));
    m_profiles.append(std::move(placed));

    if (const Err err = trimPath()) return err;
    if (sweepPlain(true) != ErrCode::ok)
      if (const Err err = sweepCurveByCurve(*profile)) return err;
    hideTangentEdges(m_solid);
    return deliver();
  }

  Err sweepPathLoopV8X(bool alwaysHideTangentEdges) {
    if (!m_path.first()) return warnAnd("can't sweep along empty loop");
    std::array<Owner<Surface>, 2> levelCuts;
    if (m_path.isOpen()) {
      m_caps = {m_info.getProperStartEndTrimPlane(end(0)), m_info.getProperStartEndTrimPlane(end(1))};
      levelCuts = {m_info.getHorizontalTrimPlane(end(0, true)), m_info.getHorizontalTrimPlane(end(1, true))};
    }
    const bool isPlain = m_loops[m_index].isPlain, onHelix = isHelix(m_path.first());
    const Owner<CurveLoop> profile = getProfile(isPlain || onHelix ? m_context.profileScale : getSlopeFactor());
    Owner<CurveLoop> placed = place(StairsSweepPath::getTransformedProfileV8X, profile.get());
    if (!placed) return ErrCode::failed;

    const bool isRoundOnHelix = onHelix && isCircularProfileLoop(placed.get());
    if (isPlain || isRoundOnHelix) {
      m_profiles.append(std::move(placed));
      if (const Err err = trimPath()) return err;
      if (const Err err = sweepPlain(isRoundOnHelix || m_context.mayFallApart);
          err && (!m_context.mayFallApart || sweepCurveByCurve(*profile) != ErrCode::ok))
        return err;
    } else if (const Err err = sweepHelical(*placed)) {
      return err;
    }

    const auto isArc = [](const Owner<GCurve>& curve) { return as<GArc>(curve.get()) != nullptr; };
    if (alwaysHideTangentEdges || std::ranges::any_of(m_profiles[0]->getCurveArray(), isArc)) hideTangentEdges(m_solid);
    for (const int at : {0, 1}) cutLevel(at, levelCuts[at != 0].get());
    return deliver();
  }

 private:
  SweepLoopEnd end(int at, bool isNeighbourCut = false) const {
    return endOfPathLoop(m_loops, m_index, at, isNeighbourCut);
  }

  Owner<Surface> computeSweepCapPlane(int at) {
    SweepLoopEnd loopEnd = end(at);
    const bool isFree = loopEnd.isEndOfPath() && !m_info.isClosed();  // else it goes on as its neighbour begins
    loopEnd.isPlain = loopEnd.neighbourIsPlain =
        isFree || !isHelix(m_path.last()) || !isHelix(loopEnd.neighbour->first());
    return m_info.getProperStartEndTrimPlane(loopEnd);
  }

  double getRiseOfChord() const {
    return vecDot(m_path.last()->getEnd(1) - m_path.last()->getEnd(0), m_context.referenceDirection);
  }
  double getSlopeFactor() const {
    return m_info.getSlopeFactor(getRiseOfChord(), as<GArc>(m_path.first()) ? m_path.first()->approxLength() : 1);
  }

  Owner<CurveLoop> getProfile(double scale) const {
    Owner<CurveLoop> profile = m_info.getProfileLoop(static_cast<int>(m_index), &m_target);
    if (!profile || doublesAlmostEqual(scale, 1)) return profile;
    profile = makeProfileOfLines(m_info, *profile, m_target);  // an arc would become its chord
    scaleProfileLoop(profile, 1, scale);
    return profile;
  }

  static std::optional<PreviousTangents> getTangents(const GCurve* curve) {
    if (!curve || vecLengthSqr(curve->firstDerivative(1, true)) <= almostZero) return {};
    return PreviousTangents{curve->firstDerivative(1, true), curve->firstDerivative(0, true)};
  }
  std::optional<PreviousTangents> getPreviousTangents() const {
    if (m_index == 0) return {};
    const PathLoop& before = m_loops[m_index - 1];
    return getTangents(before.isPlain ? before.curves.last() : before.curves.first());
  }

  template <class Placement>
  Owner<CurveLoop> place(Placement placement, const CurveLoop* profile) const {
    const std::optional<PreviousTangents> previous = getPreviousTangents();
    Owner<CurveLoop> placed = placement(m_context, profile, m_path, previous ? &*previous : nullptr);
    if (!placed) warn("invalid profile loop");
    return placed;
  }

  Err trimPath() {
    return m_path.numCurves() > 1 ? m_path.trimCurvesToNbrs({}, nullptr, !m_path.isOpen()) : ErrCode::ok;
  }

  Err sweep(const CurveLoop& path, const OwnerArr<CurveLoop>& profiles, const Surface* start = nullptr,
            const Surface* end = nullptr) {
    return createSweptSolid(m_solid, path, profiles, start, end, m_info.getGraphicsStyleId(), m_info.getMaterialId());
  }

  Err sweepPlain(bool mayDropCaps) {
    const Err err = sweep(m_path, m_profiles, m_caps[0].get(), m_caps[1].get());
    return err && mayDropCaps && (m_caps[0] || m_caps[1]) ? sweep(m_path, m_profiles) : err;
  }

  Err sweepCurveByCurve(const CurveLoop& profile) {
    CurveId id = noCurveId;
    std::optional<PreviousTangents> previous = getPreviousTangents();
    for (const Owner<GCurve>& curve : m_path.getCurveArray()) {
      if (static_cast<int>(curve->getId()) > 0) id = curve->getId();
      CurveLoop single;
      single.appendCopy(*curve);
      single.first()->setId(id);
      OwnerArr<CurveLoop> placed;
      placed.append(
          StairsSweepPath::getTransformedProfile(m_context, &profile, single, previous ? &*previous : nullptr));
      if (!placed[0]) return warnAnd("invalid profile loop");
      if (const Err err = sweep(single, placed)) return err;
      previous = getTangents(curve.get());
    }
    constexpr int railNotContinuous = 5;
    m_info.onSweepCreated(railNotContinuous, static_cast<int>(m_index), true);
    return ErrCode::ok;
  }

  Err sweepHelical(const CurveLoop& placed) {
    const CurveId startId = m_path.first()->getId(), endId = m_path.last()->getId();
    const ElementId style = m_info.getGraphicsStyleId(), material = m_info.getMaterialId();
    m_profiles.append(makeLoopForHelix(m_context, placed, startId, m_target));
    if (!m_profiles[0]) return ErrCode::failed;
    if (const auto* helix = as<GCylindricalHelix>(m_path.first()))
      return createHelixSolid(*helix, m_profiles, m_solid, startId, endId, style, material);

    const GArc* arc = as<GArc>(m_path.first());
    if (!arc) return ErrCode::badArgument;
    const XYZ axis = arc->getPlaneNormal();
    const XYZ lift = vecDecompose(m_path.last()->getEnd(0) - arc->getCenter(), m_context.referenceDirection).along;
    m_profiles[0]->move(lift);
    return createHelixSolid(arc->getCenter() + lift, arc->getEnd(0) - arc->getCenter(), axis, m_profiles, 0,
                            arc->getEndParams().length(), axis.z < 0 ? -getRiseOfChord() : getRiseOfChord(), m_solid,
                            startId, endId, style, material);
  }

  // A cut that fails is left out, and so is one that would take off a hair: what it leaves has an edge of that length,
  // with which the kernel can neither unite nor cut it.
  void cutLevel(int at, const Surface* surface) {
    const FaceHist history{StairsStringerRailUtil::planeCutFace, at + 1, static_cast<int>(m_path.first()->getId())};
    const Plane* plane = as<Plane>(surface);
    const std::optional<Outline> box = plane ? m_solid.computeBBox() : std::nullopt;
    if (!box) return;
    const double height = plane->getOrigin().z,
                 beyond = plane->getNorm().z > 0 ? height - box->getMin().z : box->getMax().z - height;
    if (beyond > vertexTolerance)
      StairsStringerRailUtil::cutGeometryWithPlane(m_solid, *plane, m_info.getGraphicsStyleId(), m_info.getMaterialId(),
                                                   &history, m_context.cutFlag);
  }

  Err deliver() {
    if (m_info.flagSlot53() && !m_target.geomIsEmpty())
      return booleanSolidsAbsorbSecondOperand(m_target, m_solid, BooleanKind::Union);
    m_target.transferContent(m_solid);
    return ErrCode::ok;
  }

  const ProfileSweepContext& m_context;
  StairsSweepInfo& m_info;
  const PathLoops& m_loops;
  std::size_t m_index;
  CurveLoop& m_path;
  Geometry& m_target;
  Geometry m_solid;
  std::array<Owner<Surface>, 2> m_caps;
  OwnerArr<CurveLoop> m_profiles;  // the placed one
};

template <class SweepOne>
Err sweepEachLoop(const ProfileSweepContext& context, const PathLoops& loops, Geometry* target, SweepOne sweepOne) {
  if (!target) return warnAnd("Bad arguments");
  constexpr int loopFailed = 1;
  for (std::size_t i = 0; i < loops.size(); ++i) {
    const Err err = sweepOne(LoopSweep(context, loops, i, *target));
    if (!err)
      context.info.onSweepFinished();
    else if (!context.info.reportSweepFailure(loopFailed, static_cast<int>(i), err))
      return err;
  }
  return ErrCode::ok;
}

}  // namespace

namespace StairsRailingGeometryUtils {

Err sweepProfileAlongPath(const ProfileSweepContext& context, OwnerArr<CurveLoop>& loops, Geometry* target) {
  PathLoops path;
  for (Owner<CurveLoop>& loop : loops) {
    if (!loop) loop = makeOwner<CurveLoop>();
    path.emplace_back(*loop, true);
  }
  return sweepEachLoop(context, path, target, [](LoopSweep&& one) { return one.sweepPathLoop(); });
}

Err sweepProfileAlongPathV8X(const ProfileSweepContext& context, SweepLoops& loops, Geometry* target,
                             bool alwaysHideTangentEdges) {
  PathLoops path;
  for (SweepLoop& loop : loops) path.emplace_back(loop.curves, loop.isPlain);
  return sweepEachLoop(context, path, target,
                       [&](LoopSweep&& one) { return one.sweepPathLoopV8X(alwaysHideTangentEdges); });
}

}  // namespace StairsRailingGeometryUtils

void hideTangentEdges(Geometry& geometry) { hideEdgesBetweenTangentFaces(geometry, nullptr, 0.1 * pi / 180); }
