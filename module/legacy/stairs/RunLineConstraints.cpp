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

// The list of risers does not tell: the user may have deleted some. A ramp is one long tread.
int countTreads(const Stairs_Legacy& stairs, const RunBoundaryInfo& run, const GCurve& line) {
  return stairs.isARamp() ? 1 : std::max(truncQuotient(line.approxLength(), run.m_actualTreadLength, 0.5), 1);
}

// Places beside a run line: so many treads from its start, and so far to its left.
struct RunPlan {
  struct Place {
    double treads, aside;
  };
  Place locate(const XYZ& point) const {
    const double share = line->invertPoint(point);
    return {share * treads, vecDot(point - line->evaluate(share, true), toLeft(share))};
  }
  XYZ evaluate(const Place& place) const {
    const double share = place.treads / treads;
    return line->evaluate(share, true) + toLeft(share) * place.aside;
  }
  XYZ toLeft(double share) const { return vecCross(zAxis, line->unitTangent(share, true)); }

  CopyingOwner<GCurve> line;
  int treads;
};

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
  RunPlan before;
  double widthBefore;
  std::array<CopyingOwner<GCurve>, 2> sides;  // left and right, before; none for one that the user moved by itself

  // Everything keeps its place beside the run line, but what is on a side goes with the width.
  XYZ follow(const XYZ& point, const RunPlan& after, double width) const {
    RunPlan::Place place = before.locate(point);
    if (place.treads > 0.5) place.treads += after.treads - before.treads;  // they come and go behind the first riser
    for (const bool isLeft : {true, false})
      if (const auto& side = sides[!isLeft]; side && side->closestPoint(point, true).distance <= drawingTolerance)
        place.aside += (width - widthBefore) / (isLeft ? 2 : -2);
    return after.evaluate(place);
  }
};

// Gives one line of a run its curve. Later rounds may run it again, so it starts from the curve before the move.
class MoveStairsCurveStep : public RegenStep {
 public:
  MoveStairsCurveStep(std::shared_ptr<const RunMove> move, const CurveElem& line)
      : RegenStep({AtomKind::curve, line.getId()}),
        m_sharedMove(std::move(move)),
        m_before(line.getGeomCurve()->copy()) {}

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

  virtual Err move(Stairs_Legacy& stairs, const RunBoundaryInfo& run, const GCurve& runCurve, CurveElem& line) {
    if (StairsCurveData::getStairsCurveType(line) == StairsCurveData::None) return ErrCode::ok;  // the run gave it up
    const RunPlan after{runCurve.copy(), countTreads(stairs, run, runCurve)};
    const auto follow = [&](double at) {
      return m_move.follow(m_before->evaluate(at, true), after, stairs.getTreadWidth());
    };
    const XYZ start = follow(0), middle = follow(0.5), end = follow(1);
    Owner<GCurve> curve =
        as<GArc>(m_before.get()) ? Owner<GCurve>(GArc::create3PntArc(start, middle, end)) : GLine(start, end).copy();
    if (!curve || curve->isTooShort())
      return postFailure(line, AscendraFailures::CannotOffsetBoundary), ErrCode::failed;
    return setCurve(stairs, line, std::move(curve));
  }

  static Err setCurve(const Stairs_Legacy& stairs, CurveElem& line, Owner<GCurve> curve) {
    ElementIdSet inPlace = findLinesInPlace(stairs);
    // The corner in which a riser ends, but for a hair, is that of the side.
    if (StairsCurveData::getStairsCurveType(line) == StairsCurveData::Riser)
      for (const int end : {0, 1}) {
        const Arr<EndInfo>& joint = line.getCurveDriver()->getElemsAtControlJoin(end);
        const auto isOfSide = [&](const EndInfo& at) {
          return at.end != EndInfo::inside && inPlace.contains(at.id) &&
                 StairsCurveData::getStairsCurveType(*line.getOtherElement(at.id)) == StairsCurveData::Boundary;
        };
        if (std::ranges::any_of(joint, isOfSide))
          for (const EndInfo& at : joint) inPlace.insert(at.id);
      }
    line.getCurveDriverForWrite()->setCurve(std::move(curve), MovePickPredicate(inPlace));
    return ErrCode::ok;
  }

  // What has a place of its own, which a joint must not drag: the lines of the runs, and landings that follow them.
  static ElementIdSet findLinesInPlace(const Stairs_Legacy& stairs) {
    ElementIdSet ids;
    for (const RunBoundaryInfo& run : stairs.getRunArr()) {
      ids.insert(run.m_runId);
      for (ElementId riser : run.m_orderedRiserIds) ids.insert(riser);
      for (const CurveElem* line : stairs.getSketchLines(StairsCurveData::Boundary))
        if (stairs.isSideOfRun(run, line->getId())) ids.insert(line->getId());
    }
    for (const auto& [side, lines] : stairs.getFollowingLandings())
      for (ElementId line : lines.ids) ids.insert(line);
    return ids;
  }

  std::shared_ptr<const RunMove> m_sharedMove;
  const RunMove& m_move = *m_sharedMove;

 private:
  const CopyingOwner<GCurve> m_before;
};

// By how much its treads are deeper than those of the stairs; 1 where more than a hair is meant to go.
double findStretch(const Stairs_Legacy& stairs, const RunBoundaryInfo& run) {
  const double depth = stairs.getTreadDepthOfLines(), treads = run.m_runLength / run.m_actualTreadLength;
  return std::abs(run.m_actualTreadLength - depth) * treads <= drawingTolerance ? run.m_actualTreadLength / depth : 1;
}

// The run keeps its risers when the tread depth changes, and takes whole treads when its line becomes longer or
// shorter, as exactly as it was drawn: so it comes back.
class MoveRunCurveStep : public MoveStairsCurveStep {
  RUNTIME_CLASS(MoveRunCurveStep, RegenStep)
 public:
  MoveRunCurveStep(const std::shared_ptr<const RunMove>& move, const CurveElem& line, double stretch,
                   bool hasNewTreadDepth)
      : MoveStairsCurveStep(move, line), m_stretch(stretch), m_hasNewTreadDepth(hasNewTreadDepth) {}
  bool absorb(const RegenStep& other) override {
    m_hasNewTreadDepth |= static_cast<const MoveRunCurveStep&>(other).m_hasNewTreadDepth;
    return true;
  }

 private:
  void addParents(const Stairs_Legacy& stairs, Arr<Atom>& parents) const override {
    if (!stairs.isARamp()) parents.append(stairs.getTreadDepthAtom());
  }

  Err move(Stairs_Legacy& stairs, const RunBoundaryInfo& run, const GCurve& runCurve, CurveElem& line) override {
    const double depth = stairs.getTreadDepth() * m_stretch, start = runCurve.getEndParam(0),
                 length = runCurve.approxLength();
    const bool hasNewLength = !doublesAlmostEqual(length, run.m_runLength);
    if (stairs.isARamp() || depth <= almostZero || !(hasNewLength || m_hasNewTreadDepth)) return ErrCode::ok;
    const int treads = hasNewLength ? stairs.getNumDesiredRisers(length) - 1 : countTreads(stairs, run, runCurve);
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

  const double m_stretch;
  bool m_hasNewTreadDepth;
};

class MoveBoundaryCurveStep : public MoveStairsCurveStep {
  RUNTIME_CLASS(MoveBoundaryCurveStep, RegenStep)
 public:
  using MoveStairsCurveStep::MoveStairsCurveStep;

 private:
  void addParents(const Stairs_Legacy& stairs, Arr<Atom>& parents) const override {
    MoveStairsCurveStep::addParents(stairs, parents);
    parents.append(stairs.getTreadWidthAtom());
  }

  Err move(Stairs_Legacy& stairs, const RunBoundaryInfo& run, const GCurve& runCurve, CurveElem& line) override {
    for (const int ofWidth : {-2, 2})  // no side lies beyond the centre of an arc
      if (!runCurve.offset(stairs.getTreadWidth() / ofWidth))
        return postFailure(line, AscendraFailures::CannotOffsetBoundary), ErrCode::failed;
    return MoveStairsCurveStep::move(stairs, run, runCurve, line);
  }
};

class MoveRiserCurveStep : public MoveStairsCurveStep {
  RUNTIME_CLASS(MoveRiserCurveStep, RegenStep)
 public:
  using MoveStairsCurveStep::MoveStairsCurveStep;
};

// Its boundaries may cut it a hair shorter or longer.
bool isRiserAt(const GCurve& riser, const GLine& place) {
  return as<GLine>(&riser) && std::ranges::all_of(std::array{0, 1}, [&](int end) {
           return vecDist(riser.getEnd(end), place.getEnd(end)) <= drawingTolerance &&
                  riser.closestPoint(place.getEnd(end), true).distance <= vertexTolerance;
         });
}

// The whole side, or a piece of it.
bool liesOnSide(const GCurve& curve, const GCurve& side) {
  const CurveNearest foot = side.closestPoint(curve.evaluate(0.5, true), true);
  return !foot.outside && foot.distance <= drawingTolerance &&
         vecDot(curve.unitTangent(0.5, true), side.unitTangent(foot.param)) > 0 &&
         std::ranges::all_of(curve.getEnds(),
                             [&](const XYZ& end) { return side.closestPoint(end, true).distance <= drawingTolerance; });
}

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
    for (int position = 0; position < run->m_orderedRiserIds.count(); ++position) {
      if (run->m_orderedRiserIds[position] != line.getId()) continue;
      const auto [left, right] = stairs.computeRiserEnds(position, *run, *runCurve);
      if (isRiserAt(*line.getGeomCurve(), GLine(left, right))) return false;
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

bool wasMoved(const CurveElem& line) {
  return getStairsCurveData(&line) && getStairsCurveData(&line)->getPreMoveCurve();
}

const CurveElem* findTiedLine(const Stairs_Legacy& stairs, const RunBoundaryInfo& run, ElementId id) {
  const auto* line = stairs.getOther<CurveElem>(id);
  const StairsCurveData* data = getStairsCurveData(line);
  return data && data->belongsToRun(run.m_runId) ? line : nullptr;
}

const GCurve& getCurveBefore(const CurveElem& line) {
  return wasMoved(line) ? *getStairsCurveData(&line)->getPreMoveCurve() : *line.getGeomCurve();
}

// As the lines beside it still know it, also where the user has dragged an end.
Owner<GCurve> findRunCurveBefore(const Stairs_Legacy& stairs, const RunBoundaryInfo& run, const CurveElem& runLine) {
  Owner<GCurve> curve = getCurveBefore(runLine).copy();
  const double share = run.m_runLength / curve->approxLength();
  for (const bool isLeft : {true, false}) {
    const CurveElem* side = findTiedLine(stairs, run, isLeft ? run.m_leftBdryId : run.m_rightBdryId);
    if (!side || wasMoved(runLine)) continue;
    const auto isSame = [&](int end, const GCurve& other) {
      return vecDist(other.getEnd(end), curve->getEnd(end)) <= drawingTolerance;
    };
    if (Owner<GCurve> known = side->getGeomCurve()->offset(stairs.getWidthOfLines() / (isLeft ? 2 : -2));
        known && std::abs(known->approxLength() - run.m_runLength) <= drawingTolerance &&
        (isSame(0, *known) || isSame(1, *known))) {
      if (isSame(0, *known) && isSame(1, *known)) return curve;
      // The hair of a side is its own: a line that was dragged along its way is measured along itself.
      if (!lieOnOneDrawnCarrier(*known, *curve)) return known;
    }
    // Moved risers have taken the ends of the side with them, but its middle tells which end it was.
    if (doublesAlmostEqual(share, 1)) continue;
    const double middle = curve->invertPoint(side->getGeomCurve()->evaluate(0.5, true));
    const int dragged = std::abs(middle - share / 2) < std::abs(middle - 1 + share / 2);
    curve->setEndParam(dragged, curve->rawParam(dragged ? share : 1 - share));
    break;
  }
  return curve;
}

bool offerStepsOfRun(const Stairs_Legacy& stairs, const RunBoundaryInfo& run, bool hasNewTreadDepth,
                     RegenStepRepository& repository) {
  const auto* runLine = stairs.getOther<CurveElem>(run.m_runId);
  if (!runLine || !runLine->getGeomCurve() || getCurveBefore(*runLine).isTooShort()) return false;
  const Owner<GCurve> before = findRunCurveBefore(stairs, run, *runLine);
  const auto findSide = [&](ElementId id) -> CopyingOwner<GCurve> {
    const CurveElem* side = findTiedLine(stairs, run, id);
    return side ? getCurveBefore(*side).copy() : nullptr;
  };
  const auto move = std::make_shared<RunMove>(
      stairs.getId(), run.m_runId, RunPlan{before->copy(), countTreads(stairs, run, *before)}, stairs.getWidthOfLines(),
      std::array{findSide(run.m_leftBdryId), findSide(run.m_rightBdryId)});
  const auto isOnRun = [&](const CurveElem& riser) {
    if (const RunBoundaryInfo* own = stairs.findRunOfRiser(riser.getId())) return own == &run;
    const auto [treads, aside] = move->before.locate(riser.getGeomCurve()->evaluate(0.5, true));
    return treads > -0.5 && treads < move->before.treads + 0.5 && std::abs(aside) < move->widthBefore / 2;
  };

  bool taken = false;
  const auto offer = [&](Owner<RegenStep> step) {
    taken |= repository.addStep(std::move(step), stairs.getDocAccess()) == ErrCode::ok;
  };
  const auto isThere = [&](const CurveElem& line) { return wasMoved(*runLine) && wasMoved(line); };
  if (wasMoved(*runLine)) offer(makeOwner<ClearPrevRunCurveStep>(run.m_runId));
  offer(makeOwner<MoveRunCurveStep>(move, *runLine, findStretch(stairs, run), hasNewTreadDepth));
  for (const CurveElem* side : stairs.getSketchLines(StairsCurveData::Boundary))
    if (stairs.isSideOfRun(run, side->getId()) && !isThere(*side)) offer(makeOwner<MoveBoundaryCurveStep>(move, *side));
  for (const CurveElem* riser : stairs.getSketchLines(StairsCurveData::Riser))
    if (isOnRun(*riser) && !isThere(*riser)) offer(makeOwner<MoveRiserCurveStep>(move, *riser));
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
  if (fired == getTreadWidthAtom()) useUp(m_widthOfLines);
  if (hasNewTreadDepth) useUp(m_treadDepthOfLines);
  return taken;
}

void Stairs_Legacy::bringBackRuns() {
  for (const CurveElem* runLine : getSketchLines(StairsCurveData::Run)) {
    const GCurve* curve = runLine->getGeomCurve();
    if (findRunIdx(runLine->getId()) >= 0 || !curve || curve->isTooShort()) continue;
    const auto locate = [plan = RunPlan{curve->copy(), 1}](const CurveElem* line) {
      return plan.locate(line->getGeomCurve()->evaluate(0.5, true));
    };
    const std::array places{curve->offset(-getTreadWidth() / 2), curve->offset(getTreadWidth() / 2)};
    const auto isSide = [&](const CurveElem* line) {  // one that was drawn anew is still loose
      const StairsCurveData& data = *getStairsCurveData(line);
      return data.belongsToRun(runLine->getId()) ||
             (!data.getRunId(0).isValid() && std::ranges::any_of(places, [&](const Owner<GCurve>& place) {
               return place && liesOnSide(*line->getGeomCurve(), *place);
             }));
    };
    Arr<CurveElem*> sides = getSketchLines(StairsCurveData::Boundary);
    std::erase_if(sides, std::not_fn(isSide));
    const auto findOn = [&](int side) {  // 1 for the left, -1 for the right
      return std::ranges::find_if(sides, [&](const CurveElem* line) { return locate(line).aside * side > 0; });
    };
    const auto left = findOn(1), right = findOn(-1);
    if (left == sides.end() || right == sides.end()) continue;

    std::map<double, ElementId> risers;  // by their places
    for (const CurveElem* riser : getSketchLines(StairsCurveData::Riser))
      if (!findRunOfRiser(riser->getId()) && std::ranges::all_of(riser->getGeomCurve()->getEnds(), [&](const XYZ& end) {
            return std::ranges::any_of(sides, [&](const CurveElem* side) {
              return side->getGeomCurve()->closestPoint(end, false).distance <= drawingTolerance;
            });
          }))
        risers.emplace(locate(riser).treads, riser->getId());
    if (risers.size() < 2) continue;
    Arr<ElementId> ids;
    for (const auto& [place, riser] : risers) ids.append(riser);
    addRun(runLine->getId(), (*left)->getId(), (*right)->getId(), ids, false);

    // The boundaries of a finished sketch are numbered from the top. Those that were drawn anew have no number.
    const auto added = m_runBdryMap.end() - 1;
    const auto isAbove = [&](const RunBoundaryInfo& run) {
      for (const auto side : {&RunBoundaryInfo::m_leftBdryId, &RunBoundaryInfo::m_rightBdryId})
        if (const Arr<CurveElem*> both = findSketchLines(*this, {run.*side, (*added).*side}); both.count() == 2)
          if (const int number = getCurveElemRunIndex(*both[0]), own = getCurveElemRunIndex(*both[1]);
              std::min(number, own) >= 0)
            return number < own;
      return run.m_runId > added->m_runId;
    };
    const auto next = std::ranges::find_if(m_runBdryMap.begin(), added, isAbove);
    std::rotate(next, added, m_runBdryMap.end());
  }
}

void Stairs_Legacy::tieLinesInPlace() {
  for (RunBoundaryInfo& run : m_runBdryMap) {
    const GCurve* runCurve = findSketchCurve(*this, run.m_runId);
    if (!runCurve || runCurve->isTooShort()) continue;
    const auto tie = [&](int type, const auto& isInPlace) {
      Arr<ElementId> tied;
      for (CurveElem* line : getSketchLines(type)) {
        if (getStairsCurveData(line)->getRunId(0).isValid() || !isInPlace(*line->getGeomCurve())) continue;
        preTouchElement();
        setCurveRunIds(*line, run.m_runId, invalidElementId);
        tied.append(line->getId());
      }
      return tied;
    };
    const double half = getTreadWidth() / 2;
    for (const bool isLeft : {true, false}) {
      ElementId &own = isLeft ? run.m_leftBdryId : run.m_rightBdryId,
                &other = isLeft ? run.m_rightBdryId : run.m_leftBdryId;
      const Owner<GCurve> place = runCurve->offset(isLeft ? -half : half);
      if (!place || findTiedLine(*this, run, own)) continue;
      const Arr<ElementId> sides =
          tie(StairsCurveData::Boundary, [&](const GCurve& curve) { return liesOnSide(curve, *place); });
      if (sides.empty() || std::ranges::count(sides, own)) continue;
      if (other == sides.front()) other = own;  // the sketch was mirrored
      own = sides.front();
    }
    const RunPlan plan{runCurve->copy(), countTreads(*this, run, *runCurve)};
    for (int tread = 0; tread <= plan.treads; ++tread) {
      const GLine place(plan.evaluate({double(tread), half}), plan.evaluate({double(tread), -half}));
      for (ElementId riser :
           tie(StairsCurveData::Riser, [&](const GCurve& curve) { return isRiserAt(curve, place); })) {
        if (findRunOfRiser(riser)) continue;
        const auto next = std::ranges::find_if(run.m_orderedRiserIds, [&](ElementId id) {
          const GCurve* other = findSketchCurve(*this, id);
          return other && plan.locate(other->evaluate(0.5, true)).treads > tread;
        });
        run.m_orderedRiserIds.insert(next, riser);
      }
    }
  }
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
  return m_curveType != Run || (stairs && (!stairs->isSketchBeingEdited() || stairs->getNumRuns() < 2));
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
