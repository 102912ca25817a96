#include "railing/rail/symbol/ContinuousRailGSteps.h"

#include "Orbisk/SweptSolid.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/PatternHelper.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingErrorHandling.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathProvider.h"
#include "railing/rail/RailPathQueries.h"
#include "railing/rail/symbol/ContinuousRailSweepInfo.h"
#include "railing/rail/symbol/ContinuousRailSymbol.h"
#include "railing/railpath/RailJoint.h"
#include "railing/railpath/RailPathLoops.h"
#include "railing/type/ContinuousRailType.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "sweep/ProfileSweep.h"
#include "sweep/SweepCurves.h"

using namespace StairsRailingGeometryUtils;

RUNTIME_CLASS_IMPL(ContinuousRailGStep, 1)
RUNTIME_CLASS_IMPL(ContinuousRailRefsGStep, 1, makeADDEntry("m_refFaces", &Self::m_refFaces))

namespace {

const ContinuousRail* getRailOfSymbol(const Element* element) {
  const auto* symbol = as<ContinuousRailSymbol>(element);
  if (!symbol) return warnAnd("Bad arguments", nullptr);
  const ContinuousRail* rail = symbol->getHostElement();
  return rail ? rail : warnAnd("Cannot get continuous rail", nullptr);
}

// Other than a gap that the mitres close.
bool hasBreak(const ContinuousRail& rail, const OwnerArr<CurveLoop>& path) {
  const ProfileBounds profile = ProfileBounds::of(rail.getProfileLoop().get());
  for (int i = 1; i < path.count(); ++i)
    if (!RailJoint(*path[i - 1]->last(), *path[i]->first()).isClosedByMitres(profile)) return true;
  return false;
}

void postForRail(const ContinuousRail& rail, RailingFailureKind kind) {
  RailingErrorHandling::postFailureForElement(rail.getDocAccess(), rail.getId(), kind);
}

// Split where the bends change their plane, and rounded. A helix that a fillet brought stands alone too.
SweepLoops makeRailSweepLoops(const ContinuousRail& rail, const OwnerArr<CurveLoop>& path, GeomGenerator& generator) {
  OwnerArr<CurveLoop> pieces;
  Arr<bool> flags;
  splitPathLoopsAtDirectionChanges(path, pieces, flags);
  const RailFilletReport fillets = addFilletsOfRail(rail, *rail.getType(), pieces, &generator);
  if (fillets.hasBendTighterThanProfile ||
      !StairsRailingUtils::validateFilletAndProfile(rail, rail.getType()->getBendRadius()))
    postForRail(rail, RailingFailureKind::ProfileLowerThanFillet);
  if (!rail.getRailing()->is9XRailing())
    for (int i = 0; i < fillets.failures.count(); ++i) postForRail(rail, RailingFailureKind::FilletCreationWarning);

  SweepLoops loops;
  for (int i = 0; i < pieces.count(); ++i) {
    if (pieces[i]->isEmpty()) continue;
    OwnerArr<CurveLoop> parts;
    Arr<bool> partFlags{flags[i]};
    parts.append(std::move(pieces[i]));
    if (fillets.loopsWithHelix.contains(i))
      splitPathLoopsAtDirectionChanges(std::exchange(parts, {}), parts, partFlags);
    for (int k = 0; k < parts.count(); ++k) loops.push_back({std::move(*parts[k]), partFlags[k]});
  }
  return loops;
}

Err sweepRailLoops(const ContinuousRail& rail, SweepLoops loops, Geometry* target) {
  ContinuousRailSweepInfo info(rail.getDocAccess(), rail.getId(), false);
  if (!rail.getRailing()->is9XRailing())
    return sweepProfileAlongPathV8X({.info = info, .mayFallApart = true}, loops, target, true);
  OwnerArr<CurveLoop> curves;
  for (SweepLoop& loop : loops) curves.append(makeOwner<CurveLoop>(std::move(loop.curves)));
  return sweepProfileAlongPath({info}, curves, target);
}

// The box of a rail's profile, swept along its path without the fillets.
class ContinuousRailRefFaceData {
 public:
  explicit ContinuousRailRefFaceData(const ContinuousRail& rail) : m_rail(rail) {}

  OwnerArr<Face> createRefFaces(GeomGenerator& generator) {
    OwnerArr<Face> faces;
    if (!buildRefProfileLoop() || !collectRefPathLoops()) return faces;
    for (int i = 0; i < m_path.count(); ++i) {
      OwnerArr<CurveLoop> placed;
      placed.append(placeRefProfileLoop(i));
      LocalGeomGenerator local;
      Geometry box;
      box.setGeomGenerator(&local);
      if (!placed[0] || createSweptSolid(box, *m_path[i], placed, nullptr, nullptr, {}, {})) continue;
      for (const Face* face : box.getFaces())
        if (const std::optional<FaceHist> history = getRefFaceHist(local, face->getTag());
            history && face->isPlanar()) {
          constexpr std::uint32_t referenceFlags = 0x204;
          Face& copy = *faces.emplace_back(face->copy());
          copy.setTag(generator.updateForFace(&copy, *history));
          copy.setFlag(referenceFlags, true);
        }
    }
    return faces;
  }

 private:
  bool buildRefProfileLoop() {
    const Owner<CurveLoop> profile = m_rail.getProfileLoop();
    const std::optional<Outline> box = profile ? profile->computeBBox() : std::nullopt;
    if (!box) return false;
    m_isCircular = isCircularProfileLoop(profile.get());
    m_height = box->getMax().y - box->getMin().y;
    m_box = createClosedLoopFromOutlineCorners(*box);
    for (int side = 0; side < 4; ++side) {
      auto& line = *as<GLine>(m_box->getCurve(side));
      line.setId(static_cast<CurveId>(side));
      const auto liesOnSide = [&](const Owner<GCurve>& curve) {
        const auto* edge = as<GLine>(curve.get());
        return edge && vecsAreParallel(edge->getDirVec(), line.getDirVec()) &&
               pntLineDist(edge->getEnd(0), line) <= almostZero;
      };
      if (std::ranges::none_of(profile->getCurveArray(), liesOnSide)) m_sidesThatNeedOne.insert(side);
    }
    return !m_sidesThatNeedOne.empty();
  }

  bool collectRefPathLoops() {
    Arr<bool> flags;
    return !getRailPathPieces(m_rail, m_path, flags);
  }

  // None on a helix.
  Owner<CurveLoop> placeRefProfileLoop(int loopIndex) const {
    const CurveLoop& loop = *m_path[loopIndex];
    const GCurve* curve = loop.first();
    if (!curve || as<GCylindricalHelix>(curve)) return nullptr;
    XYZ origin = curve->getEnd(0), left;
    const XYZ tangent = curve->unitTangent(0, true);
    if (getPathPlaneNormalAtCurve(m_path, curve, curve->getEndParam(0), left)) return nullptr;
    if (m_isCircular && loopIndex > 0 && loop.numCurves() == 1 && isUprightLine(*curve))
      origin = origin - m_path[loopIndex - 1]->last()->unitTangent(1, true) * (m_height / 2);
    const Trf frame{left, asUnitOrZero(vecCross(tangent, left)), tangent, origin};
    Owner<CurveLoop> placed = m_box->copy();
    return placed->transformLoop(findTrf(computeContinuousRailSweepBasis(m_rail, loop), frame)) ? nullptr
                                                                                                : std::move(placed);
  }

  std::optional<FaceHist> getRefFaceHist(const GeomGenerator& local, int faceTag) const {
    constexpr int referenceFace = 6;  // side of the box, path curve
    FaceHist side;
    if (local.getFaceHistForIdAndType(faceTag, FaceHistType::side, side) || !m_sidesThatNeedOne.contains(side.first))
      return {};
    return FaceHist{referenceFace, side.first, side.second};
  }

  const ContinuousRail& m_rail;
  Owner<CurveLoop> m_box;  // the id of a side is its number
  crs::Set<int> m_sidesThatNeedOne;
  OwnerArr<CurveLoop> m_path;
  bool m_isCircular = false;
  double m_height = 0;
};

}  // namespace

void ContinuousRailGStep::getParents(Arr<Atom>& parents) const {
  using namespace RailTypeParameter;
  const ContinuousRail* rail = getRailOfSymbol(getElement());
  if (!rail) return;
  if (!rail->getPathProvider()) return warn("Cannot get Path Provider");
  rail->getPathProvider()->getRailGeometryParentsForPath(parents);
  for (std::int64_t parameter : {defaultJoin, filletRadius, profile, material})
    parents.append(Atom(AtomKind::parameter, rail->getTypeId(), parameter));
  for (int kind : {AtomKind::type, RailAtom::sweepProfile, RailAtom::joinInfos})
    parents.append(Atom(kind, rail->getId()));
  if (const BaseRailing* railing = rail->getRailing())  // the kind of host says how high the outlines in plan lie
    parents.append(Atom(RailingAtom::host, railing->getId()));
  if (const PatternHelper* patterns = getElement()->getPatternHelper()) patterns->addGStyleParentAtoms(parents);
}

// What of the host shapes the rail reaches it through the path, so no other change of the host sweeps it again.
void ContinuousRailGStep::getOrderOnlyParents(Arr<Atom>& parents) const {
  const ContinuousRail* rail = getRailOfSymbol(getElement());
  const BaseRailing* railing = rail ? rail->getRailing() : nullptr;
  if (!railing) return;
  parents.append(Atom(AtomKind::type, railing->getId()));  // to be asked again when it gets another host
  if (!railing->railingHasHost()) return;
  const Owner<RailingHostHelper> host = RailingHostHelper::create(railing);
  if (isOldStairsOrRampHost(*host) || (isComponentStairsHost(*host) && host->isHostInEditMode()))
    host->addHostParents(parents, *railing);
  else
    parents.append(Atom(AtomKind::element, railing->getHostId()));
}

Err ContinuousRailGStep::regen(Element* element) {
  const ContinuousRail* rail = getRailOfSymbol(element);
  if (!rail) return ErrCode::failed;
  if (!rail->getPathProvider()) return warnAnd("Cannot get Path Provider");
  OwnerArr<CurveLoop> path;
  rail->getPathProvider()->getContinuousRailPathCurves(rail->getDocAccess(), path);
  if (path.empty()) return warnAnd("empty rail path", ErrCode::ok);
  AscendraBasicWarning(rail->getId(), AscendraBasicWarning::ContinuousRailNotContinuous)
      .updateWarning(rail->getDocAccess(), hasBreak(*rail, path));
  if (!rail->getRailing() || !rail->getRailing()->hasValidRailingSym())
    return warnAnd("Cannot get the valid parent railing system");
  if (!rail->getType()) return warnAnd("cannot get rail type for bend radius");

  if (sweepRailLoops(*rail, makeRailSweepLoops(*rail, path, *this), element->getGeometryForWrite()))
    postForRail(*rail, RailingFailureKind::GeometryCreation);
  else if (!rail->isBeingSketched())
    as<ContinuousRailSymbol>(element)->createGRepLoopsForPlanView();
  return ErrCode::ok;
}

void ContinuousRailRefsGStep::getParents(Arr<Atom>& parents) const {
  if (!as<ContinuousRailSymbol>(getElement())) return warn("Bad arguments");
  parents.append(Atom(AtomKind::solidsDone2, getElement()->getId()));
}

Err ContinuousRailRefsGStep::regen(Element* element) {
  const ContinuousRail* rail = getRailOfSymbol(element);
  if (!rail) return ErrCode::failed;
  m_refFaces = ContinuousRailRefFaceData(*rail).createRefFaces(*this);
  return ErrCode::ok;
}

void ContinuousRailRefsGStep::getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const {
  nodes.clear();
  for (const Owner<Face>& face : m_refFaces) nodes.append(face.get());
}
