// An automatic landing that loses one of the runs between which it lies becomes a sketched one of the same shape. Steps
// only change values, so that each leaves its part of the work to a callback: the first converts the landing, the
// second joins the curves of the new sketch.
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/FailureMessage.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Level.h"
#include "Velkin/PlaneRef.h"
#include "Velkin/Sketch.h"
#include "curves/CurveHistTypes.h"
#include "curves/CurveLoopUtils.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/component/ComponentStep.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/DrivingRuns.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingGeomSteps.h"
#include "stairs/landing/StairsLandingRegenSteps.h"
#include "stairs/landing/StairsSketchedLandingCell.h"
#include "stairs/run/StairsRun.h"

// The first numDrivingRuns entries of the join array are the driving runs. The landing converts
// when one of these leaves, or when too few runs remain in all. Were numDrivingRuns 2, joins A, B,
// C with C leaving would give numLeft = 2 and false, while B leaving returns true at once.
bool StairsLanding::shouldConvertAutoToSketch(const ElementIdPredicate& leaves) const {
  if (!getIsAutomatic()) return false;
  const StairsLogicJoinArray& joins = getLogicJoinInfo().getAllJoins();
  int numLeft = 0;
  for (int i = 0; i < joins.count(); ++i) {
    const ElementId peer = joins[static_cast<std::size_t>(i)].getPeerElementId();
    // A join without a valid peer is counted neither as left nor as leaving, so it can still bring
    // numLeft below the limit.
    if (!peer.isValid()) continue;
    if (!leaves(peer))
      ++numLeft;
    else if (i < numDrivingRuns)
      return true;
  }
  return numLeft < numDrivingRuns;
}

// -- The conversion

namespace {

// The edges keep their ids when the lines of the sketch take their places, and so does all that holds on to them: an
// edge from which the user took the support stays bare.
void nameEdgesByLines(StairsLanding& landing, const Arr<int>& lineTags) {
  const LandingEdges edges = landing.getEdges();
  auto& step = *landing.getGeomStepsForWrite().find<StairsLandingRiserRecognitionGStep>();
  // The changes are gathered first and applied after the loop, so that the table is not altered
  // while the iterator walks it.
  std::vector<std::pair<CurveHist, CurveHist>> changes;
  for (const auto& [id, hist] : MatchingCurveHistTableIter(step, {CurveHistType::splitLandingEdge})) {
    const int index = edges.findIndex(id);
    constexpr int wholeEdge = -1, firstPiece = 0;
    // An edge that is gone gets a negative number in place of its old one: 0 becomes -2 and 3
    // becomes -5. Nonnegative numbers thus stay distinct from each other and from -1. An edge that
    // still exists takes the tag at its own index, which requires lineTags to be in the order of
    // the edges.
    changes.push_back({hist, index < 0 ? CurveHist{hist.type, -2 - hist.first, hist.second}  // no longer there
                                       : CurveHist{hist.type, lineTags[static_cast<std::size_t>(index)],
                                                   edges.riserAt(index) ? firstPiece : wholeEdge}});
  }
  step.replaceCurveHists(changes);
}

}  // namespace

Err StairsLanding::convertToSketched_(ADocument* document) {
  const auto fail = [](const char* text) { return warnAnd(text); };
  // Everything up to the creation of the sketch only reads, so a return before that leaves the
  // document as it was.
  if (!getIsAutomatic()) return ErrCode::failed;
  const Owner<CurveLoop> boundary = getBoundaryCurves();
  if (!boundary) return fail("No boundaries for the landing?");
  const StairsElement* stairs = getStairs();
  const auto* level = stairs ? document->get<Level>(stairs->getBaseLevelId()) : nullptr;
  if (!level) return fail("Where is the base level for stairs?");
  Sketch* sketch = createSketch(document, newOnDatumPlaneRef(*level));
  if (!sketch) return fail("Fail to creating sketch for converting the landing.");
  sketch->setUserId(getId());

  // The curves are copied to the elevation of the base level because the sketch lies on that
  // level's plane. On an error the sketch is deleted with its children, so no half-drawn one stays
  // behind.
  const auto draw = [&](const CurveLoop& curves, int type) {
    const Err err = StairsRunAndLandingUtils::createCurveElemsFromGCurves(
        *StairsGRepUtils::copyCurveLoopAtElevation(curves, level->getElevation()), document, sketch, type);
    if (err) document->deleteElementAndChildren(sketch->getId());
    return err;
  };
  if (const Err err = draw(*boundary, StairsCurveData::Boundary)) return err;
  Arr<ElementId> lines;
  Arr<int> lineTags;
  // The tags have to be fetched before the path is drawn: at this point the sketch holds the
  // boundary lines alone, and nameEdgesByLines looks them up by edge index.
  sketch->appendCurveElemIds(lines, &lineTags);
  nameEdgesByLines(*this, lineTags);
  auto cell = makeOwner<StairsSketchedLandingCell>();
  if (const CurveLoop* path = getLandingPath()) {
    if (const Err err = draw(*path, StairsCurveData::StairsPath)) return err;
    // The cell keeps the path at its own elevation; only the drawn copy was moved to the level.
    cell->getLandingPathFW() = path->copy();
  }
  // The cell is moved into the landing below, so its path and sketch id must be set before that.
  cell->setSketchId(sketch->getId());
  removeCell(StairsLandingCellBase::s_GetARunTimeClass());
  addCell(std::move(cell));
  // The landing keeps its outline until the curves are joined.
  sketch->setEdited(true);
  markAtomTouched(LandingAtom::converted);
  // A drawn one needs not fit between its runs.
  withdrawFailure(*document, FailureMessage(AscendraFailures::StairsAutomaticLandingLayoutFailure, getId()));
  return ErrCode::ok;
}

namespace {

// Holds the id and not a pointer, since it runs later and has to look the landing up again.
class ConvertAutomaticLandingToSketchedLandingCB : public AfterExecutionCallback {
 public:
  explicit ConvertAutomaticLandingToSketchedLandingCB(ElementId landing) : m_landing(landing) {}
  Err run(ADocument* document) override {
    auto* landing = document->get<StairsLanding>(m_landing);
    if (!landing) return warnAnd("Where is the landing?");
    if (!landing->getStairs()) return warnAnd("Where is the stairs?");
    // Read before the conversion, as the failure branch deletes the landing and still needs the
    // stairs to report on.
    const ElementId stairs = landing->getStairsId();
    if (landing->convertToSketched_(document) == ErrCode::ok) {
      document->postFailure(makeOwner<FailureMessage>(
          AscendraFailures::AutomaticLandingConvertedToSketchedLandingWarning, ElementIdSet{m_landing, stairs}));
    } else {
      // A landing that cannot be converted is removed, and the message then names only the stairs.
      // The callback still returns ok, because the posted failure already tells the outcome.
      document->deleteElementAndChildren(m_landing);
      document->postFailure(makeOwner<FailureMessage>(AscendraFailures::StairsAutomaticLandingLayoutWarn, stairs));
    }
    return ErrCode::ok;
  }

 private:
  ElementId m_landing;
};

class ConvertAutomaticLandingToSketchedLandingRegenStep : public ComponentStepOf<StairsLanding> {
  RUNTIME_CLASS(ConvertAutomaticLandingToSketchedLandingRegenStep, RegenStep)
 public:
  explicit ConvertAutomaticLandingToSketchedLandingRegenStep(ElementId landing)
      : ComponentStepOf(Atom(LandingAtom::conversion, landing)) {}

 protected:
  void work(StairsLanding& landing) override {
    if (!landing.getIsAutomatic()) return warn("Invalid automatic landing?");
    landing.getDocument()->postAfterExecutionCallback(
        makeOwner<ConvertAutomaticLandingToSketchedLandingCB>(landing.getId()));
  }
};
RUNTIME_CLASS_TEST_ONLY(ConvertAutomaticLandingToSketchedLandingRegenStep)

// -- The new sketch

class AutojoinLandingSketchAfterConvertCallback : public AfterExecutionCallback {
 public:
  // Boundary and path come as separate lists so that each is joined by itself and no path line is
  // joined to the outline.
  AutojoinLandingSketchAfterConvertCallback(ElementId landing, ElementId sketch, Arr<ElementId> boundary,
                                            Arr<ElementId> path)
      : m_landing(landing), m_sketch(sketch), m_boundary(std::move(boundary)), m_path(std::move(path)) {}
  Err run(ADocument* document) override {
    // If either call returns a true value the callback ends here: the sketch stays marked as
    // edited and the supports are not touched. The path is not tried when the boundary already
    // stopped it.
    if (autoJoin(document, false, m_boundary, true) || autoJoin(document, false, m_path, true)) return ErrCode::ok;
    if (auto* sketch = document->get<Sketch>(m_sketch)) {
      sketch->setEdited(false);
      sketch->markAtomTouched(sketch->getAtom().kind);  // who reads it has slept
    }
    if (auto* landing = document->get<StairsLanding>(m_landing))
      landing->markAtomTouched(StairsComponentAtom::automaticSupports);
    return ErrCode::ok;
  }

 private:
  ElementId m_landing, m_sketch;
  Arr<ElementId> m_boundary, m_path;
};

class AutojoinLandingSketchAfterConvertRegenStep : public ComponentStepOf<StairsLanding> {
  RUNTIME_CLASS(AutojoinLandingSketchAfterConvertRegenStep, RegenStep)
 public:
  explicit AutojoinLandingSketchAfterConvertRegenStep(ElementId landing)
      : ComponentStepOf(Atom(LandingAtom::sketchJoining, landing)) {}

 protected:
  // The step reads the user data of every curve in the sketch, so it names each of them as a
  // parent. An automatic landing has no sketch and adds none.
  void addParents(const StairsLanding& landing, Arr<Atom>& parents) const override {
    if (const Sketch* sketch = findSketch(landing))
      for (ElementId id : sketch->getAllElements()) parents.append(Atom(AtomKind::element, id));
  }
  void work(StairsLanding& landing) override {
    const Sketch* sketch = findSketch(landing);
    if (!sketch) return;
    Arr<ElementId> boundary, path;
    for (ElementId id : sketch->getAllElements()) {
      const auto* data = as<StairsCurveData>(sketch->getCurveElem(id)->getUserData());
      // Curves without stairs data, or of a type other than these two, go into neither list and
      // are left unjoined.
      if (!data) continue;
      if (data->getCurveType() == StairsCurveData::Boundary) boundary.append(id);
      if (data->getCurveType() == StairsCurveData::StairsPath) path.append(id);
    }
    landing.getDocument()->postAfterExecutionCallback(makeOwner<AutojoinLandingSketchAfterConvertCallback>(
        landing.getId(), sketch->getId(), std::move(boundary), std::move(path)));
  }

 private:
  // Gives null silently for an automatic landing, where a sketch is not expected, and with a
  // warning for a sketched one whose sketch cannot be found. Both callers accept null and then do
  // nothing.
  static const Sketch* findSketch(const StairsLanding& landing) {
    if (landing.getIsAutomatic()) return nullptr;
    const auto* sketch = landing.getOther<Sketch>(landing.getSketchId());
    return sketch ? sketch : warnAnd("sketch of the landing is gone.", nullptr);
  }
};
RUNTIME_CLASS_TEST_ONLY(AutojoinLandingSketchAfterConvertRegenStep)

}  // namespace

// The step classes are local to this file; callers get them through these two functions and see a
// plain RegenStep.
Owner<RegenStep> createConvertAutomaticLandingToSketchedLandingRegenStep(ElementId landing) {
  return makeOwner<ConvertAutomaticLandingToSketchedLandingRegenStep>(landing);
}
Owner<RegenStep> createAutojoinLandingSketchAfterConvertRegenStep(ElementId landing) {
  return makeOwner<AutojoinLandingSketchAfterConvertRegenStep>(landing);
}
