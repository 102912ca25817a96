// What may be moved or turned of a run or landing, and how a transform reaches it or one of its handles.
#include "Orbisk/Face.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLandingMoveHelper.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/editing/Handles.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"

namespace {

const GCurve* findJoinedRiser(const StairsLanding& landing, const StairsLogicJoin& join) {
  const auto* run = landing.getOther<StairsRun>(join.getPeerElementId());
  if (!run) return nullptr;
  const bool isStart = join.getPeerJoinEndType() == StairsComponentLogicJoinEndType::ET_RunStart;
  return isStart ? run->getStartRiser2D() : run->getEndRiser2D();
}

bool endsOnMirrorLine(const GCurve* riser, const Trf& mirror) {
  if (!riser) return false;
  const XYZ middle = riser->evaluate(0.5, true);
  return vecLength2d(mirror.transformPoint(middle) - middle) < riser->approxLength();
}

// The mirror image of its run would lie in the same way.
bool liesAlongMirrorLine(const GCurve* riser, const Trf& mirror) {
  if (!endsOnMirrorLine(riser, mirror)) return false;
  const XYZ across = riser->getEnd(1) - riser->getEnd(0);
  return findDrawnSense(mirror.transformVector(across), across, riser->approxLength()) == -1;
}

class StairsRunMoveHelper : public StairsRunAndLandingMoveHelper {
 public:
  using StairsRunAndLandingMoveHelper::StairsRunAndLandingMoveHelper;

  Err getSpecialAllowedDir(const Pick* pick, XYZ& direction, bool* flag, const DBView* view) const override {
    if (!pick || !pick->isSubPick() || !run().getCommonRunCell()) return ErrCode::notApplicable;
    return run().getCommonRunCell()->getSpecialAllowedDir(pick, direction, flag, view);
  }

  bool getShapeHandleControlDataImpl(const ADocument* document, const DBView* view, const Pick& pick,
                                     ShapeHandleControlData& data) const override {
    return !run().isElemPick(pick) && !StairsRunAndLandingUtils::shouldSuppressShapehandle(view) &&
           run().getCommonRunCell() &&
           run().getCommonRunCell()->getShapeHandleControlDataImpl(document, view, pick, &data);
  }

  bool getRotationPlane(const Pick* pick, XYZ& normal, XYZ& point) const override {
    if (!run().isSpiralRun()) return MoveHelper::getRotationPlane(pick, normal, point);
    const GCylindricalHelix* helix = run().getSpiralRunCell()->getBaseHelix();
    XYZ x, y;
    if (helix) helix->getVecs(x, y, normal, point);
    return helix;
  }

  Err genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) override {
    if (const Err err = StairsRunAndLandingMoveHelper::genericTrfImpl(pick, moved, info, atoms)) return err;
    const bool movesByItself = !atoms && !(pick && pick->isSubPick()) && !run().suppressGenTrfCheck(moved);
    return movesByItself ? takeLandingsAlong(*info.getTrf(), moved) : ErrCode::ok;
  }

  void setRefRadius(const GeomRef& reference, double radius, Arr<Atom>* atoms) override {
    if (reference.getElementId() != run().getId()) return warn("Bad gref in StairsRunMoveHelper::setRefRadius");
    if (!run().isSpiralRun()) return;
    const Face* centre = run().getCenterRefFace();
    if (atoms)
      atoms->append(Atom(StairsComponentAtom::runPath, run().getId(), reference.getReferenceId()));
    else if (centre && centre->getTag() == reference.getReferenceId())
      run().getSpiralRunCellFW()->setRadius(radius);
  }

 private:
  StairsRun& run() const { return static_cast<StairsRun&>(component()); }

  // An automatic landing of which all runs move goes along in plan, with the first of them: the edges that it was given
  // would stay behind. So does one that turns to the other side of a run that stays, when the next one is mirrored.
  Err takeLandingsAlong(Trf trf, const MovePickPredicate& moved) const {
    trf.origin.z = 0;
    bool mirrors = false;
    trf.isConformal(&mirrors);
    const auto isPicked = [&](const StairsLogicJoin& join) { return moved.isPicked(join.getPeerElementId()); };
    for (const StairsLogicJoin& join : run().getLogicJoinInfo().getAllJoins()) {
      auto* landing = run().getOther<StairsLanding>(join.getPeerElementId());
      if (!landing || !landing->getIsAutomatic() || isPicked(join)) continue;
      const StairsLogicJoinArray& joins = landing->getLogicJoinInfo().getAllJoins();
      const auto goesAlong = [&](const StairsLogicJoin& other) {
        return isPicked(other) || (mirrors && liesAlongMirrorLine(findJoinedRiser(*landing, other), trf));
      };
      const auto first = std::ranges::find_if(joins, isPicked);
      if (first == joins.end() || first->getPeerElementId() != run().getId() || !std::ranges::all_of(joins, goesAlong))
        continue;
      if (const Err err = landing->transform_(&trf, moved, nullptr)) return err;
    }
    return ErrCode::ok;
  }

  std::optional<Err> transformPart(const Pick& pick, const MovePickPredicate& moved, const TrfInfo& info,
                                   Arr<Atom>* atoms) override {
    if (pick.last()->getElementId() == run().getTriserSymId())
      if (const auto ofPattern = genericTrfPatternSubPick(run(), pick, info, atoms)) return ofPattern;
    if (!run().getCommonRunCell()) return ErrCode::ok;
    if (atoms) return appendWidthAtom(pick, *atoms);
    if (!info.getTrf()->isTranslation()) return ErrCode::ok;
    return run().getCommonRunCellFW()->genericTrfImpl(&pick, moved, info, nullptr);
  }

  // For an end of the line by which the width is measured.
  Err appendWidthAtom(const Pick& pick, Arr<Atom>& atoms) const {
    int curveId = -1, ends[2] = {-1, -1};
    if (const Err err = run().getCommonRunCell()->getDataForRunWidthDimCreation(&curveId, ends, nullptr)) return err;
    if (getPickedTag(&pick) == curveId && std::ranges::count(ends, pick.getSubelement()))
      atoms.append(Atom(AtomKind::parameter, run().getId(), RunParameter::actualRunWidth));
    return ErrCode::ok;
  }
};

class StairsLandingMoveHelper : public StairsRunAndLandingMoveHelper {
 public:
  using StairsRunAndLandingMoveHelper::StairsRunAndLandingMoveHelper;

  bool shouldSuppressGenTrfImpl(const Pick* pick, const MovePickPredicate& moved) const override {
    if (StairsRunAndLandingMoveHelper::shouldSuppressGenTrfImpl(pick, moved)) return true;
    const Element* run = findRunAtHandle(pick);
    if (!run || !(run->isLocked() || run->isLockedByElement())) return false;
    postFailure(*run, AscendraFailures::LandingShapeHandleOnPinnedRunFailure);
    return true;
  }

  Err getActualMoveDir(const Pick* pick, XYZ& direction) const override {
    const StairsLandingCellBase* cell = landing().getLandingCell();
    return cell && !cell->getActualMoveDir(pick, direction) ? ErrCode::ok
                                                            : MoveHelper::getActualMoveDir(pick, direction);
  }

  bool getConstrainingGeom(const Pick& pick, Owner<AObject>& geometry, XYZ* point) const override {
    if (!landing().getLandingCell()) return warnAnd("invalid automatic landing", false);
    return landing().getLandingCell()->getConstrainingGeom(pick, geometry, point);
  }

  bool getShapeHandleControlDataImpl(const ADocument* document, const DBView* view, const Pick& pick,
                                     ShapeHandleControlData& data) const override {
    return !landing().isElemPick(pick) && !StairsRunAndLandingUtils::shouldSuppressShapehandle(view) &&
           landing().getLandingCell() &&
           landing().getLandingCell()->getShapeHandleControlDataImpl(document, view, pick, &data);
  }

  // A landing on a circle turns about its centre.
  bool getRotationPlane(const Pick* pick, XYZ& normal, XYZ& point) const override {
    if (!landing().getIsAutomatic()) return MoveHelper::getRotationPlane(pick, normal, point);
    const CurveLoop* path = landing().getLandingPath();
    if (!path) return warnAnd("Invalid landing path!", false);
    const auto* first = as<GArc>(path->first());
    const auto isConcentric = [&](const Owner<GCurve>& curve) {
      const auto* arc = as<GArc>(curve.get());
      return arc && vecAlmostEqual(arc->getCenter(), first->getCenter());
    };
    if (!first || !std::ranges::all_of(path->getCurveArray(), isConcentric))
      return MoveHelper::getRotationPlane(pick, normal, point);
    XYZ x, y;
    first->getVecs(x, y, normal, point);
    return true;
  }

 private:
  StairsLanding& landing() const { return static_cast<StairsLanding&>(component()); }

  Element* findRunAtHandle(const Pick* pick) const {
    const StairsAutomaticLandingCell* cell = landing().getAutomaticLandingCell();
    bool isPrevious = false;
    if (!cell || !cell->isPrevOrNextDragHandleLine(getPickedTag(pick), &isPrevious)) return nullptr;
    const StairsRun* run = StairsRunAndLandingUtils::getPrevOrNextRunFromAutomaticLanding(&landing(), isPrevious);
    return run ? landing().getOtherElement(run->getId()) : nullptr;
  }

  std::optional<Err> transformPart(const Pick& pick, const MovePickPredicate& moved, const TrfInfo& info,
                                   Arr<Atom>* atoms) override {
    if (!atoms && shouldSuppressGenTrfImpl(&pick, moved)) return ErrCode::ok;
    if (const auto ofPattern = genericTrfPatternSubPick(landing(), pick, info, atoms)) return ofPattern;
    if (Element* run = findRunAtHandle(&pick)) return genericTrf(*run, nullptr, moved, info, atoms);
    StairsAutomaticLandingCell* cell = landing().getAutomaticLandingCellForWrite();
    if (!cell) return {};
    const int tag = getPickedTag(&pick);
    const Trf trf = info.getTrf() ? *info.getTrf() : Trf();
    if (cell->isUShape() && (cell->isInnerMiddleDragLine(tag) || cell->isOuterMiddleDragLine(tag)))
      return cell->transformMiddleLine(cell->isOuterMiddleDragLine(tag), trf, atoms);
    if (StairsRunAndLandingUtils::findCurveIndexInCurveLoopFromFaceTag(&landing(), tag) == -1) return {};
    const auto* side = as<Face>(landing().getGeometryFromId(tag));
    return side ? cell->moveAutomaticLandingEdge(*side, trf, atoms) : ErrCode::ok;
  }

  // In plan an automatic landing lies where its runs are. Those that hang on it alone follow, but not when it is
  // mirrored: a run that stays then must end on the mirror line, and the landing turns to its other side.
  bool mayMove(const Trf& trf, const MovePickPredicate& moved) const override {
    if (!landing().getIsAutomatic() || trf.isIdentity()) return true;
    bool mirrors = false;
    trf.isConformal(&mirrors);
    const auto goesWith = [&](const StairsLogicJoin& join) {
      if (moved.isPicked(join.getPeerElementId())) return true;
      const auto* peer = landing().getOther<StairsRunAndLanding>(join.getPeerElementId());
      return peer && (mirrors ? endsOnMirrorLine(findJoinedRiser(landing(), join), trf)
                              : peer->getLogicJoinInfo().getNumOfJoins() == 1);
    };
    const StairsLogicJoinArray& joins = landing().getLogicJoinInfo().getAllJoins();
    if (mirrors) return std::ranges::all_of(joins, goesWith);
    const bool rises = std::abs(trf.origin.z) > almostZero;
    return rises || landing().isUShape() || std::ranges::any_of(joins, goesWith);
  }
};

}  // namespace

MoveHelper* StairsRun::getMoveHelper() { return keepHelper<StairsRunMoveHelper>(); }
MoveHelper* StairsLanding::getMoveHelper() { return keepHelper<StairsLandingMoveHelper>(); }
