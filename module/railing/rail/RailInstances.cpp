// The base representation of a rail: instances of its symbol, of its terminations and, where it is repeated, of its
// supports.
#include "Lumora/GInstance.h"
#include "Lumora/GVisitor.h"
#include "Velkin/SketchPlane.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathProvider.h"
#include "railing/type/ContinuousRailType.h"
#include "sweep/ProfileLoops.h"
#include "sweep/SweepCurves.h"

namespace {

// Where the rail stands, by tag.
Err getRailPlacements(const ContinuousRail& rail, crs::Map<int, Trf>& placements) {
  const BaseRailing* railing = rail.getRailing();
  if (!railing) return warnAnd("Empty host railing.");
  return railing->forEachStairsInstance([&](int tag, const Trf& placement) { placements[tag] = placement; });
}

Err getLoopsToPlace(const ContinuousRail& rail, OwnerArr<CurveLoop>& loops) {
  if (!rail.getType()) return warnAnd("Cannot get valid rail type");
  if (!rail.getPathProvider()) return warnAnd("cannot get path provider");
  return rail.getPathProvider()->getContinuousRailPathCurves(rail.getDocAccess(), loops);
}

}  // namespace

Err ContinuousRail::regenInstances() {
  GRep& graphics = *getOrCreateAndAddBaseGRep();
  graphics.deleteSubNodes();
  if (getType() && m_oPathProvider) setLength(m_oPathProvider->getContinuousRailPathLength(getDocAccess()));
  OwnerArr<CurveLoop> loops;
  if (const Err err = getLoopsToPlace(*this, loops); err || loops.empty()) return err;
  crs::Map<int, Trf> placements;
  if (const Err err = getRailPlacements(*this, placements)) return err;

  int lastTag = 1;
  for (const auto& [tag, placement] : placements) {
    graphics.attachSubNode(makeInstanceOf(*this, m_symbolId, placement, tag));
    lastTag = tag;
  }
  if (isRailVer9HostedOnMultistoryStairs()) {
    addSupportInstances(graphics, placements);
    if (lastTag > 1) ++lastTag;
  }
  const Err err = addTerminations(graphics, lastTag);
  if (!isRailVer9HostedOnMultistoryStairs()) repeatSupports(graphics, placements, lastTag);
  GOutliner::computeAndSetBBox(graphics);
  return err;
}

void ContinuousRail::addSupportInstances(GGroup& graphics, const crs::Map<int, Trf>& placements) {
  for (int position = 0; position < m_supportIds.count(); ++position) {
    if (!m_supportIds[position].isValid()) continue;
    auto group = makeOwner<GGroup>();
    group->setTag(position + 1);
    group->setFlag(subelementNodeFlag, true);
    for (const auto& [tag, placement] : placements)
      group->attachSubNode(makeInstanceOf(*this, m_supportIds[position], placement, position + 1));
    graphics.attachSubNode(std::move(group));
  }
}

// A support shows itself on the first flight of a stairs that repeats itself.
void ContinuousRail::repeatSupports(GGroup& graphics, const crs::Map<int, Trf>& placements, int lastTag) const {
  constexpr int firstFlight = 1;
  for (const auto& [tag, placement] : placements)
    if (tag != firstFlight)
      for (ElementId support : getValidSupportIds())
        graphics.attachSubNode(makeInstanceOf(*this, support, placement, ++lastTag));
}

// -- Terminations

Err ContinuousRail::addTerminations(GGroup& group, int& counter) const {
  crs::Map<int, Trf> placements;
  const Err err = getRailPlacements(*this, placements);
  return err ? err : addTerminationsAt(placements, group, counter);
}

Err ContinuousRail::addTerminationsForSubelement(GGroup& group, int& counter, const Trf& placement) const {
  return addTerminationsAt({{1, placement}}, group, counter);
}

Err ContinuousRail::addTerminationsAt(const crs::Map<int, Trf>& placements, GGroup& group, int& counter) const {
  OwnerArr<CurveLoop> loops;
  if (const Err err = getLoopsToPlace(*this, loops); err || loops.empty()) return err;
  for (int end : {0, 1}) {
    const std::optional<Trf> trf = computeTerminationTrf(loops, end);
    if (!trf) return ErrCode::failed;
    const ElementId symbolId = end ? getType()->getEndTermination() : getType()->getBeginningTermination();
    for (const auto& [tag, placement] : placements) {
      ++counter;
      if (symbolId.isValid())
        group.attachSubNode(makeInstanceOf(*this, symbolId, Trf::concatTrf(placement, *trf), counter));
    }
  }
  return ErrCode::ok;
}

// At the middle of the profile's height; x points away from the rail.
std::optional<Trf> ContinuousRail::computeTerminationTrf(const OwnerArr<CurveLoop>& loops, int end) const {
  const SketchPlane* planes[] = {getOther<SketchPlane>(m_extensionSketchPlanes[0]),
                                 getOther<SketchPlane>(m_extensionSketchPlanes[1])};
  if (!planes[0] || !planes[1]) return warnAnd("no extension sketch plane", std::nullopt);
  const GCurve& curve = end ? *loops.back()->last() : *loops.front()->first();
  const XYZ tangent = curve.unitTangent(end, true);
  const bool isUpright = vecsAreParallel(tangent, zAxis);
  XYZ side = planes[end]->getZVector_();  // for a path that is upright all along
  StairsRailingGeometryUtils::getPathPlaneNormalAtCurve(loops, &curve, curve.getEndParam(end), side);
  const XYZ up = asUnitOrZero(vecCross(tangent, side));

  // An extension that has turned back carries its profile upside down.
  const double outwards = end ? 1 : -1;
  const XYZ awayFromPath = vecCross(zAxis, planes[end]->getZVector_());
  const bool isTurnedBack = !isUpright && vecDot(tangent * outwards, awayFromPath) < -almostZero;
  const double halfHeight = ProfileBounds::of(getType()->getProfileLoop().get()).height() / 2;
  return Trf{tangent * outwards, side * outwards, up,
             curve.getEnd(end) + up * (isTurnedBack ? halfHeight : -halfHeight)};
}
