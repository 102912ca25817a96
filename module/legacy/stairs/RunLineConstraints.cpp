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
#include "legacy/stairs/RunPlan.h"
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

// Gives one line of a run its curve, in its place beside the run line.
class MoveStairsCurveStep : public RegenStep {
 public:
  MoveStairsCurveStep(ElementId stairsId, ElementId runLine, ElementId line)
      : RegenStep({AtomKind::curve, line}), m_stairsId(stairsId), m_runLine(runLine) {}

  void getOrderOnlyParents(const ControlledDocAccess&, Arr<Atom>& atoms) const override {
    atoms.append(Atom(LegacyStairsAtom::preMoveCurve, m_runLine));
  }

  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) final {
    auto* stairs = as<Stairs_Legacy>(access.getElement(m_stairsId));
    if (!stairs) return ErrCode::ok;
    if (parents) return addParents(*stairs, *parents), ErrCode::ok;
    auto* line = stairs->getOther<CurveElem>(getAtom().id);
    const RunBoundaryInfo* run = stairs->getRunInfo(stairs->findRunIdx(m_runLine));
    const GCurve* runCurve = findSketchCurve(*stairs, m_runLine);
    return line && run && runCurve ? move(*stairs, *run, *runCurve, *line) : ErrCode::ok;
  }

 protected:
  virtual void addParents(const Stairs_Legacy& stairs, Arr<Atom>& parents) const {
    parents.append(Atom(AtomKind::curve, m_runLine));
    parents.append(stairs.getRunGStepAtom(m_runLine));
  }

  virtual Err move(Stairs_Legacy& stairs, const RunBoundaryInfo& run, const GCurve& runCurve, CurveElem& line) {
    const auto& besideRuns = stairs.getLinesAtRest().besideRuns;
    const auto places = besideRuns.find({run.m_runId, line.getId()});
    if (places == besideRuns.end() || StairsCurveData::getStairsCurveType(line) == StairsCurveData::None)
      return ErrCode::ok;
    const RunPlan plan = planRun(stairs, run, runCurve);
    // Beside a run that has not changed, a line stays as it was drawn, and in the corner in which it was joined since.
    const auto stays = [&](const PlaceBesideRun& place) { return vecAlmostEqual(plan.evaluate(place), place.atRest); };
    if (std::ranges::all_of(places->second, stays)) return ErrCode::ok;
    const auto& [atStart, atMiddle, atEnd] = places->second;
    const XYZ start = plan.evaluate(atStart), middle = plan.evaluate(atMiddle), end = plan.evaluate(atEnd);
    Owner<GCurve> curve = as<GArc>(line.getGeomCurve()) ? Owner<GCurve>(GArc::create3PntArc(start, middle, end))
                                                        : GLine(start, end).copy();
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
    for (const RunBoundaryInfo& run : stairs.getRunArr()) ids.insert(run.m_runId);
    for (const auto& [runAndLine, places] : stairs.getLinesAtRest().besideRuns) ids.insert(runAndLine.second);
    for (const auto& [side, lines] : stairs.getLinesAtRest().landings)
      if (lines.isDriven)
        for (ElementId line : lines.ids) ids.insert(line);
    return ids;
  }

  const ElementId m_stairsId, m_runLine;
};

// How deep the treads of a run become, by the tread depth of the stairs before and now. Between rounded points a run is
// drawn a hair longer or shorter than whole treads. It keeps that in proportion, and so comes back to its points with
// the old depth. Treads that are stretched by more become those of the stairs.
double findTreadDepthOfRun(const RunBoundaryInfo& run, double before, double now) {
  const double stretch = run.m_actualTreadLength / before;
  return std::abs(run.m_runLength - run.m_runLength / stretch) <= drawingTolerance ? now * stretch : now;
}

// The run keeps its risers when the tread depth changes, and takes whole treads when its line becomes longer or
// shorter, as exactly as it was drawn: so it comes back.
class MoveRunCurveStep : public MoveStairsCurveStep {
  RUNTIME_CLASS(MoveRunCurveStep, RegenStep)
 public:
  using MoveStairsCurveStep::MoveStairsCurveStep;

 private:
  void addParents(const Stairs_Legacy& stairs, Arr<Atom>& parents) const override {
    if (!stairs.isARamp()) parents.append(stairs.getTreadDepthAtom());
  }

  Err move(Stairs_Legacy& stairs, const RunBoundaryInfo& run, const GCurve& runCurve, CurveElem& line) override {
    const double start = runCurve.getEndParam(0), length = runCurve.approxLength();
    const double depthAtRest = stairs.getLinesAtRest().treadDepth.value_or(stairs.getTreadDepth());
    const bool hasNewLength = !doublesAlmostEqual(length, run.m_runLength),
               hasNewDepth = !doublesAlmostEqual(stairs.getTreadDepth(), depthAtRest);
    const double depth = findTreadDepthOfRun(run, depthAtRest, stairs.getTreadDepth());
    if (stairs.isARamp() || depth <= almostZero || !(hasNewLength || hasNewDepth)) return ErrCode::ok;
    const int treads = hasNewLength ? stairs.getNumDesiredRisers(length) - 1 : planRun(stairs, run, runCurve).treads;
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

bool wasMoved(const CurveElem* line) { return getStairsCurveData(line) && getStairsCurveData(line)->getPreMoveCurve(); }

// A riser that the user drew belongs to the run between whose sides it lies.
bool isRiserOfRun(const Stairs_Legacy& stairs, const RunBoundaryInfo& run, const RunPlan& plan,
                  const CurveElem& riser) {
  if (StairsCurveData::getStairsCurveType(riser) != StairsCurveData::Riser) return false;
  if (const RunBoundaryInfo* own = stairs.findRunOfRiser(riser.getId())) return own == &run;
  const XYZ middle = riser.getGeomCurve()->evaluate(0.5, true);
  const double tread = plan.findTread(middle);
  return tread > -0.5 && tread < plan.treads + 0.5 && std::abs(plan.findAside(middle)) < plan.width / 2;
}

}  // namespace

RUNTIME_CLASS_TEST_ONLY(ClearPrevRunCurveStep)
RUNTIME_CLASS_TEST_ONLY(MoveRunCurveStep)
RUNTIME_CLASS_TEST_ONLY(MoveBoundaryCurveStep)
RUNTIME_CLASS_TEST_ONLY(MoveRiserCurveStep)
RUNTIME_CLASS_TEST_ONLY(CheckRiserConstrainedStep)
RUNTIME_CLASS_IMPL(RunEndControl, 1)

bool Stairs_Legacy::getConstraintStepsForced(const Atom& fired, RegenStepRepository& repository) {
  const bool reachesAll = fired == getTreadDepthAtom() || fired == getTreadWidthAtom();
  bool taken = false;
  const auto offer = [&](Owner<RegenStep> step) {
    taken |= repository.addStep(std::move(step), getDocAccess()) == ErrCode::ok;
  };
  for (int i = 0; i < getNumRuns(); ++i) {
    const RunBoundaryInfo& run = m_runBdryMap[i];
    if (!reachesAll && fired != Atom(AtomKind::curveDriven, run.m_runId)) continue;
    recordForUndo();  // before any landing is driven
    for (auto& [side, lines] : m_atRest.landings)
      lines.isDriven |= side.runLine == run.m_runId || side.runLine == getOneRunId(i - 1);
    offer(makeOwner<ClearPrevRunCurveStep>(run.m_runId));
    offer(makeOwner<MoveRunCurveStep>(getId(), run.m_runId, run.m_runId));
    const bool isMoved = wasMoved(getOther<CurveElem>(run.m_runId));
    const auto follows = [&](const CurveElem* line) {  // one that the user moved with the run line has its place
      return m_atRest.besideRuns.contains({run.m_runId, line->getId()}) && !(isMoved && wasMoved(line));
    };
    for (const CurveElem* side : getSketchLines(StairsCurveData::Boundary))
      if (follows(side)) offer(makeOwner<MoveBoundaryCurveStep>(getId(), run.m_runId, side->getId()));
    for (const CurveElem* riser : getSketchLines(StairsCurveData::Riser))
      if (follows(riser)) offer(makeOwner<MoveRiserCurveStep>(getId(), run.m_runId, riser->getId()));
  }
  return taken;
}

void Stairs_Legacy::noteLinesAtRest() {
  recordForUndo();
  m_atRest.treadDepth = getTreadDepth();
  m_atRest.besideRuns.clear();
  for (const RunBoundaryInfo& run : m_runBdryMap) noteLinesBeside(run);
  LandingLines& landings = m_atRest.landings;
  if (std::ranges::any_of(landings, [](const auto& landing) { return landing.second.isDriven; })) return;
  landings.clear();
  for (const RunBoundaryInfo& run : m_runBdryMap)
    for (const bool isLeft : {true, false})
      if (const LandingSide side{run.m_runId, isLeft}; auto lines = findLaidOutLines(*this, side, landings))
        landings.emplace(side, std::move(*lines));
}

void Stairs_Legacy::noteLinesBeside(const RunBoundaryInfo& run) {
  const GCurve* runCurve = findSketchCurve(*this, run.m_runId);
  if (!runCurve || runCurve->isTooShort()) return;
  const RunPlan plan = planRun(*this, run, *runCurve);
  const auto isOn = [&](ElementId side, const XYZ& point) {
    const CurveElem* line = findLineOfRun(*this, side, run.m_runId);
    return line && line->getGeomCurve()->closestPoint(point, true).distance <= drawingTolerance;
  };
  for (const CurveElem* line : getSketchLines()) {
    if (!isSideOfRun(run, line->getId()) && !isRiserOfRun(*this, run, plan, *line)) continue;
    const auto locate = [&](double at, double share) {
      const XYZ point = line->getGeomCurve()->evaluate(at, true);
      return plan.locate(point, share, isOn(run.m_leftBdryId, point) ? 1 : isOn(run.m_rightBdryId, point) ? -1 : 0);
    };
    // Risers come and go behind the first one, so what lies there counts from the end.
    const auto [start, end] = line->getGeomCurve()->getEnds();
    const double from = plan.findTread(start) > 0.5, to = plan.findTread(end) > 0.5;
    m_atRest.besideRuns[{run.m_runId, line->getId()}] = {locate(0, from), locate(0.5, (from + to) / 2), locate(1, to)};
  }
}

// -- The data of a sketch line

bool StairsCurveData::isAuxDataValidForUser(const Element* user, const Sketch*) const {
  return as<StairsRunAndLanding>(user) || as<Stairs_Legacy>(user);
}

void StairsCurveData::preMoveNotify(CurveElem&, const GCurve& oldCurve, Element* user) {
  setPreMoveCurve(&oldCurve);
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
  const ElementId id = getElement()->getId();
  atoms.append(Atom(LegacyStairsAtom::preMoveCurve, id));
  atoms.append(Atom(AtomKind::parameter, id, SketchLineParameter::curveType));
}
