// How the boundaries and risers of an older stairs or ramp follow their run line, and how they come loose from it.
#include "Tarvek/ADDTable.h"
#include "Tarvek/TrfInfo.h"
#include "TolvaneDB/RegenStep.h"
#include "Velkin/Controls.h"
#include "Velkin/DBView.h"
#include "Velkin/Sketch.h"
#include "curves/DrawnCurves.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/StairsGSteps.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/component/StairsRunAndLanding.h"

namespace {

Stairs_Legacy* findStairsOfLine(const Element* element) {
  const auto* line = as<CurveElem>(element);
  return line && line->getSketch() ? as<Stairs_Legacy>(line->getSketch()->getUser()) : nullptr;
}

// Takes the start of the one curve, with its direction, to that of the other.
Trf findMoveOfStart(const GCurve& before, const GCurve& after) {
  const XYZ from = before.unitTangent(0, true), to = after.unitTangent(0, true);
  Trf trf;
  trf.setToRotation(zAxis, std::atan2(vecCross2d(from, to), vecDot(from, to)));
  trf.origin = after.getEnd(0) - trf.transformVector(before.getEnd(0));
  return trf;
}

class ClearPrevRunCurveStep : public RegenStep {
  RUNTIME_CLASS(ClearPrevRunCurveStep, RegenStep)
 public:
  explicit ClearPrevRunCurveStep(ElementId runLine) : RegenStep({LegacyStairsAtom::preMoveCurve, runLine}) {}

  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    StairsCurveData* data = getStairsCurveDataForWrite(as<CurveElem>(access.getElement(getAtom().id)));
    if (data && !parents) data->setPreMoveCurve(nullptr);
    return ErrCode::ok;
  }
};

// What the steps of one run share.
struct RunMove {
  ElementId stairsId, runLine;
  RunBoundaryInfo runBefore;
  CopyingOwner<GCurve> curveBefore;
  std::optional<Trf> trf;  // the user moved the run line as a whole
};

// Gives one line of a run its curve. Later rounds may run it again, so it starts from the curves before the move.
class MoveStairsCurveStep : public RegenStep {
 public:
  MoveStairsCurveStep(const Stairs_Legacy& stairs, std::shared_ptr<const RunMove> move, ElementId line)
      : RegenStep({AtomKind::curve, line}),
        m_sharedMove(std::move(move)),
        m_before(CopyingOwner<GCurve>::copyOf(findSketchCurve(stairs, line))) {}

  void getOrderOnlyParents(const ControlledDocAccess&, Arr<Atom>& atoms) const override {
    atoms.append(Atom(LegacyStairsAtom::preMoveCurve, m_move.runLine));
  }

  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) final {
    auto* stairs = as<Stairs_Legacy>(access.getElement(m_move.stairsId));
    if (!stairs) return ErrCode::ok;
    if (parents) return addParents(*stairs, *parents), ErrCode::ok;
    auto* line = stairs->getOther<CurveElem>(getAtom().id);
    const RunBoundaryInfo* run = stairs->getRunInfo(stairs->findRunIdx(m_move.runLine));
    const GCurve* runCurve = findSketchCurve(*stairs, m_move.runLine);
    return line && run && runCurve ? move(*stairs, *run, *runCurve, *line) : ErrCode::ok;
  }

 protected:
  virtual void addParents(const Stairs_Legacy& stairs, Arr<Atom>& parents) const {
    parents.append(Atom(AtomKind::curve, m_move.runLine));
    parents.append(stairs.getRunGStepAtom(m_move.runLine));
  }
  virtual Err move(Stairs_Legacy& stairs, const RunBoundaryInfo& run, const GCurve& runCurve, CurveElem& line) = 0;

  bool isTied(const CurveElem& line) const {
    return getStairsCurveData(&line) && getStairsCurveData(&line)->belongsToRun(m_move.runLine);
  }

  static Owner<GCurve> computeSide(const Stairs_Legacy& stairs, const GCurve& runCurve, bool isLeft) {
    return runCurve.offset(stairs.getTreadWidth() / (isLeft ? -2 : 2));
  }

  static bool isJoined(const CurveElem& line, int end, ElementId other) {
    return std::ranges::count(line.getCurveDriver()->getElemsAtControlJoin(end), other, &EndInfo::id) > 0;
  }

  static void endOn(GCurve& curve, int end, const GCurve& carrier) {
    if (const auto corner = findDrawnCorner(curve, carrier, curve.getEnd(end))) curve.setEndParam(end, corner->paramA);
  }

  // What has a place of its own, which a joint must not drag: the lines of the runs, and landings that follow them.
  static MovePickPredicate linesInPlace(const Stairs_Legacy& stairs) {
    ElementIdSet ids;
    for (const RunBoundaryInfo& run : stairs.getRunArr()) {
      for (ElementId line : {run.m_runId, run.m_leftBdryId, run.m_rightBdryId}) ids.insert(line);
      for (ElementId riser : run.m_orderedRiserIds) ids.insert(riser);
    }
    for (const auto& [side, lines] : stairs.getFollowingLandings())
      for (ElementId line : lines) ids.insert(line);
    return MovePickPredicate(ids);
  }

  static Err setCurve(const Stairs_Legacy& stairs, CurveElem& line, Owner<GCurve> curve) {
    if (!curve) return warnAnd("A line cannot follow its run.");
    line.getCurveDriverForWrite()->setCurve(std::move(curve), linesInPlace(stairs));
    return ErrCode::ok;
  }

  Owner<GCurve> carryAlong(const Trf& trf) const {
    Owner<GCurve> curve = CopyingOwner<GCurve>::copyOf(m_before.get());
    return !curve || curve->transform(trf) ? nullptr : std::move(curve);
  }

  std::shared_ptr<const RunMove> m_sharedMove;
  const RunMove& m_move = *m_sharedMove;
  const CopyingOwner<GCurve> m_before;
};

// The run keeps its risers when the tread depth changes, and takes whole treads when its line becomes longer or
// shorter.
class MoveRunCurveStep : public MoveStairsCurveStep {
  RUNTIME_CLASS(MoveRunCurveStep, RegenStep)
 public:
  MoveRunCurveStep(const Stairs_Legacy& stairs, const std::shared_ptr<const RunMove>& move, bool hasNewTreadDepth)
      : MoveStairsCurveStep(stairs, move, move->runLine), m_hasNewTreadDepth(hasNewTreadDepth) {}
  bool absorb(const RegenStep& other) override {
    m_hasNewTreadDepth |= static_cast<const MoveRunCurveStep&>(other).m_hasNewTreadDepth;
    return true;
  }

 private:
  void addParents(const Stairs_Legacy& stairs, Arr<Atom>& parents) const override {
    if (!stairs.isARamp()) parents.append(stairs.getTreadDepthAtom());
  }

  Err move(Stairs_Legacy& stairs, const RunBoundaryInfo& run, const GCurve& runCurve, CurveElem& line) override {
    const double depth = stairs.getTreadDepth(), start = runCurve.getEndParam(0), length = runCurve.approxLength();
    const bool hasNewLength = !doublesAlmostEqual(length, run.m_runLength);
    if (stairs.isARamp() || depth <= almostZero || !(hasNewLength || m_hasNewTreadDepth)) return ErrCode::ok;
    const int treads = (hasNewLength ? stairs.getNumDesiredRisers(length) : run.m_orderedRiserIds.count()) - 1;
    if (treads < 1 || doublesAlmostEqual(length, treads * depth)) return ErrCode::ok;
    if (const auto* arc = as<GArc>(&runCurve)) {
      const double angle = treads * depth / arc->getRadius();
      if (limitArcRunAngle(stairs, *arc, angle) < angle - almostZero)
        return postFailure(line, AscendraFailures::InvalidParameters), ErrCode::failed;
    }
    stairs.getRunInfoForWrite(stairs.findRunIdx(run.m_runId)).m_actualTreadLength = depth;
    Owner<GCurve> resized = runCurve.copy();
    resized->setEndParam(1, start + treads * depth / vecLength(runCurve.firstDerivative(start)));
    return setCurve(stairs, line, std::move(resized));
  }

  bool m_hasNewTreadDepth;
};

class MoveBoundaryCurveStep : public MoveStairsCurveStep {
  RUNTIME_CLASS(MoveBoundaryCurveStep, RegenStep)
 public:
  MoveBoundaryCurveStep(const Stairs_Legacy& stairs, const std::shared_ptr<const RunMove>& move, ElementId line,
                        bool isLeft)
      : MoveStairsCurveStep(stairs, move, line), m_isLeft(isLeft) {}

 private:
  void addParents(const Stairs_Legacy& stairs, Arr<Atom>& parents) const override {
    MoveStairsCurveStep::addParents(stairs, parents);
    parents.append(stairs.getTreadWidthAtom());
    for (ElementId riser : getOuterRisers(m_move.runBefore)) parents.append(Atom(AtomKind::curve, riser));
  }

  Err move(Stairs_Legacy& stairs, const RunBoundaryInfo& run, const GCurve& runCurve, CurveElem& line) override {
    if (!isTied(line)) return ErrCode::ok;
    if (m_move.trf) return setCurve(stairs, line, carryAlong(*m_move.trf));
    Owner<GCurve> curve = computeSide(stairs, runCurve, m_isLeft);
    for (const int end : {0, 1})  // a riser that the user moved took the end of the side with it
      if (const auto* riser = stairs.getOther<CurveElem>(getOuterRisers(run)[end]);
          curve && riser && !isTied(*riser) && isJoined(line, end, riser->getId()))
        endOn(*curve, end, *riser->getGeomCurve());
    if (!curve || curve->isTooShort())
      return postFailure(line, AscendraFailures::CannotOffsetBoundary), ErrCode::failed;
    return setCurve(stairs, line, std::move(curve));
  }

  static std::array<ElementId, 2> getOuterRisers(const RunBoundaryInfo& run) {
    const Arr<ElementId>& risers = run.m_orderedRiserIds;
    return risers.empty() ? std::array<ElementId, 2>() : std::array{risers.front(), risers.back()};
  }

  bool m_isLeft;
};

class MoveRiserCurveStep : public MoveStairsCurveStep {
  RUNTIME_CLASS(MoveRiserCurveStep, RegenStep)
 public:
  using MoveStairsCurveStep::MoveStairsCurveStep;

 private:
  Err move(Stairs_Legacy& stairs, const RunBoundaryInfo& run, const GCurve& runCurve, CurveElem& line) override {
    if (m_move.trf) {
      const StairsCurveData* data = getStairsCurveData(&line);
      const bool isThere = data && data->getPreMoveCurve();  // the user moved it with the run line
      return isThere ? ErrCode::ok : setCurve(stairs, line, carryAlong(*m_move.trf));
    }
    for (int position = 0; position < run.m_orderedRiserIds.count(); ++position)
      if (run.m_orderedRiserIds[position] == line.getId()) {
        const auto [left, right] = stairs.computeRiserEnds(position, run, runCurve);
        const GLine place(left, right);
        return setCurve(stairs, line, isTied(line) ? place.copy() : layBeside(stairs, position, place, runCurve, line));
      }
    return ErrCode::ok;
  }

  // One that has come loose lies beside its place as it did, between the sides on which it ends.
  Owner<GCurve> layBeside(const Stairs_Legacy& stairs, int position, const GLine& place, const GCurve& runCurve,
                          const CurveElem& line) const {
    const auto [left, right] = stairs.computeRiserEnds(position, m_move.runBefore, *m_move.curveBefore);
    Owner<GCurve> riser = carryAlong(
        findMoveOfStart(GLine((left + right) / 2, right), GLine(place.evaluate(0.5, true), place.getEnd(1))));
    for (const bool isLeft : {true, false})
      for (const int end : {0, 1})
        if (const Owner<GCurve> side = computeSide(stairs, runCurve, isLeft);
            riser && side &&
            isJoined(line, end, isLeft ? m_move.runBefore.m_leftBdryId : m_move.runBefore.m_rightBdryId))
          endOn(*riser, end, *side);
    return riser;
  }
};

// A riser that does not lie where its run puts it belongs to the run no more.
class CheckRiserConstrainedStep : public RegenStep {
  RUNTIME_CLASS(CheckRiserConstrainedStep, RegenStep)
 public:
  CheckRiserConstrainedStep(ElementId riser, ElementId runLine)
      : RegenStep({LegacyStairsAtom::riserConstrained, riser}), m_runLine(runLine) {}

  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    auto* line = as<CurveElem>(access.getElement(getAtom().id));
    if (parents) {
      for (ElementId id : {getAtom().id, m_runLine})
        if (as<CurveElem>(access.getElement(id))) parents->append(Atom(AtomKind::curveDriven, id));
    } else if (const Stairs_Legacy* stairs = findStairsOfLine(line); stairs && isOffItsPlace(*stairs, *line)) {
      getStairsCurveDataForWrite(line)->releaseFromRuns();
    }
    return ErrCode::ok;
  }

 private:
  bool isOffItsPlace(const Stairs_Legacy& stairs, const CurveElem& line) const {
    const RunBoundaryInfo* run = stairs.getRunInfo(stairs.findRunIdx(m_runLine));
    const GCurve* runCurve = findSketchCurve(stairs, m_runLine);
    if (!run || !runCurve) return false;
    const auto* riser = as<GLine>(line.getGeomCurve());
    for (int position = 0; riser && position < run->m_orderedRiserIds.count(); ++position) {
      if (run->m_orderedRiserIds[position] != line.getId()) continue;
      const auto [left, right] = stairs.computeRiserEnds(position, *run, *runCurve);
      // Its boundaries may cut it a hair shorter or longer.
      const auto isAt = [&](int end, const XYZ& place) {
        return vecDist(riser->getEnd(end), place) <= drawingTolerance &&
               riser->closestPoint(place, true).distance <= vertexTolerance;
      };
      if (isAt(0, left) && isAt(1, right)) return false;
    }
    return true;
  }

  ElementId m_runLine;
};

// Drags an end of a run line.
class RunEndControl : public CurveElemEndControl {
  RUNTIME_CLASS(RunEndControl, CurveElemEndControl)
 public:
  using CurveElemEndControl::CurveElemEndControl;

  bool isVisible(const DBView& view) const override {
    const auto* line = as<CurveElem>(getElement());
    XYZ normal;
    return line && line->getPlaneNorm(normal) == ErrCode::ok &&
           std::abs(vecDot(view.getLookingDirection(), normal)) > almostZero && getOwnerDBViewId() == view.getId();
  }
};

bool offerStepsOfRun(const Stairs_Legacy& stairs, const RunBoundaryInfo& run, bool hasNewTreadDepth,
                     RegenStepRepository& repository) {
  const auto* runLine = stairs.getOther<CurveElem>(run.m_runId);
  if (!runLine || !runLine->getGeomCurve()) return false;
  bool taken = false;
  const auto offer = [&](Owner<RegenStep> step) {
    if (step->getAtom().id.isValid())
      taken |= repository.addStep(std::move(step), stairs.getDocAccess()) == ErrCode::ok;
  };
  const auto move = std::make_shared<RunMove>(stairs.getId(), run.m_runId, run, runLine->getGeomCurve()->copy());
  if (const StairsCurveData* data = getStairsCurveData(runLine); data && data->getPreMoveCurve()) {
    move->trf = findMoveOfStart(*data->getPreMoveCurve(), *runLine->getGeomCurve());
    offer(makeOwner<ClearPrevRunCurveStep>(run.m_runId));
  }
  offer(makeOwner<MoveRunCurveStep>(stairs, move, hasNewTreadDepth));
  offer(makeOwner<MoveBoundaryCurveStep>(stairs, move, run.m_leftBdryId, true));
  offer(makeOwner<MoveBoundaryCurveStep>(stairs, move, run.m_rightBdryId, false));
  for (ElementId riser : run.m_orderedRiserIds) offer(makeOwner<MoveRiserCurveStep>(stairs, move, riser));
  return taken;
}

}  // namespace

RUNTIME_CLASS_TEST_ONLY(ClearPrevRunCurveStep)
RUNTIME_CLASS_TEST_ONLY(MoveRunCurveStep)
RUNTIME_CLASS_TEST_ONLY(MoveBoundaryCurveStep)
RUNTIME_CLASS_TEST_ONLY(MoveRiserCurveStep)
RUNTIME_CLASS_TEST_ONLY(CheckRiserConstrainedStep)
RUNTIME_CLASS_IMPL(RunEndControl, 1)

bool Stairs_Legacy::getConstraintStepsForced(const Atom& fired, RegenStepRepository& repository) {
  const bool hasNewTreadDepth = fired == getTreadDepthAtom(),
             reachesAll = hasNewTreadDepth || fired == getTreadWidthAtom();
  bool taken = false;
  for (int i = 0; i < getNumRuns(); ++i)
    if (reachesAll || fired == Atom(AtomKind::curveDriven, m_runBdryMap[i].m_runId)) {
      noteLandingsBeside(i);
      taken |= offerStepsOfRun(*this, m_runBdryMap[i], hasNewTreadDepth, repository);
    }
  return taken;
}

// -- The data of a sketch line

bool StairsCurveData::isAuxDataValidForUser(const Element* user, const Sketch*) const {
  return as<StairsRunAndLanding>(user) || as<Stairs_Legacy>(user);
}

void StairsCurveData::preMoveNotify(CurveElem&, const GCurve& oldCurve, Element* user) {
  // Of several moves before a regeneration the first one tells where the other lines of a run still lie.
  if (!m_preMoveCurve || m_curveType != Run) setPreMoveCurve(&oldCurve);
  if (const auto* stairs = as<Stairs_Legacy>(user); stairs && stairs->isSketchBeingEdited()) releaseFromRuns();
}

Err StairsCurveData::genericTrfUserDataImpl(CurveElem& element, const TrfInfo& info) {
  const Stairs_Legacy* stairs = findStairsOfLine(&element);
  bool mirrors = false;
  if (stairs && stairs->isSketchBeingEdited() && info.getTrf() && info.getTrf()->isConformal(&mirrors) && mirrors)
    releaseFromRuns();
  return UserElemCurveData::genericTrfUserDataImpl(element, info);
}

bool StairsCurveData::allowRotate() const {
  const Stairs_Legacy* stairs = findStairsOfLine(getElement());
  return m_curveType != Run || (stairs && (!stairs->isSketchBeingEdited() || stairs->getNumRuns() == 1));
}

// The risers of older stairs hold on to the boundaries on which they end.
UserElemCurveData::AutojoinType StairsCurveData::autojoinType() const {
  return m_curveType == Riser && findStairsOfLine(getElement()) ? AutojoinType::AlsoInside : AutojoinType::AtEnds;
}

void StairsCurveData::createUserDataControls(const CurveElem& element, OwnerArr<Element>& controls) const {
  const Stairs_Legacy* stairs = findStairsOfLine(&element);
  if (m_curveType != Run || !stairs || !element.getGeomCurve() || (stairs->getNumRuns() < 2 && !stairs->isARamp()))
    return;
  for (int end : {0, 1}) controls.append(makeOwner<RunEndControl>(element.getDocAccess(), element.getId(), end));
}

void StairsCurveData::getDetermRegenSteps(const Element& element, OwnerArr<RegenStep>& steps) const {
  if (m_curveType == Riser && m_runId[0].isValid() && findStairsOfLine(&element))
    steps.append(makeOwner<CheckRiserConstrainedStep>(element.getId(), m_runId[0]));
}

void StairsCurveData::getAllAtoms(Arr<Atom>& atoms) const {
  constexpr std::int64_t curveType = SketchLineParameter::curveType;
  const ElementId id = getElement()->getId();
  atoms.insert(atoms.end(), {{LegacyStairsAtom::preMoveCurve, id}, {AtomKind::parameter, id, curveType}});
}
