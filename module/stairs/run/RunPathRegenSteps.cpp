// Steps that keep the base paths and layouts of runs, and sketched components, where they belong.
#include "Tarvek/Trf.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "stairs/component/ComponentStep.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/RunPath.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunRegenSteps.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/run/winder/WinderLegs.h"

using EndTypes = StairsComponentLogicJoinEndType;

namespace {

// Where a component that was fitted or moved says so.
Atom placementOf(const StairsRunAndLanding& component) {
  const auto* run = as<StairsRun>(&component);
  const auto* landing = as<StairsLanding>(&component);
  const int kind = run && !run->isSketchedRun()           ? StairsComponentAtom::runCell
                   : landing && landing->getIsAutomatic() ? StairsComponentAtom::landingShape
                                                          : StairsComponentAtom::sketch;
  return Atom(kind, component.getId());
}

// How the component must move to lie at its neighbour as it did before.
std::optional<Trf> findWayToNeighbour(const StairsRunAndLanding& component, ElementId neighbourId) {
  const auto* neighbour = component.getOther<StairsRunAndLanding>(neighbourId);
  if (!neighbour) return warnAnd("cannot get the driving component", std::nullopt);
  Trf trf;
  if (StairJoinUtils::computerLoigcalJoinLineRefTrf(&component, neighbour, &trf) != ErrCode::ok)
    return warnAnd("failed to get the transform between joining component", std::nullopt);
  return trf;
}

void moveSketchedComponent(StairsRunAndLanding& component, const Trf& trf) {
  if (trf.isIdentity()) return;
  component.transformLogicalJoinLineRef(trf);
  component.transformSketchData(&trf, {}, nullptr);
}

// What hangs on the run at that end alone follows its join.
void moveJoinsAtEnd(StairsRun& run, int end, const Trf& way) {
  const StairsRun::EndType type = end == 0 ? EndTypes::ET_RunStart : EndTypes::ET_RunEnd;
  for (StairsLogicJoin& join : run.getLogicJoinInfoFW().getAllJoinsFW())
    if (join.getThisJoinEndType() == type) join.getJoinLineRefFW().transform(way);
}

// -- The elevations of the run changed

class AdjustEndOfRunLocationPathStep : public RunStep {
 public:
  AdjustEndOfRunLocationPathStep(ElementId run, int end, int kind = StairsComponentAtom::locationPathEnd)
      : RunStep(Atom(kind, run, end)) {}

  // The first step that fits the length takes all that there is to take. So the tread depth, which moves the neighbours
  // too, comes first, then the end that has other risers.
  void getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& parents) const override {
    const ElementId id = getAtom().id;
    if (const auto* run = as<StairsRun>(access.getElement(id)))
      parents.append(Atom(StairsAtom::riserElevations, run->getStairsId()));
    parents.append(Atom(StairsComponentAtom::runPath, id));
    if (getAtom().kind == StairsComponentAtom::runLength) return;
    for (int end : {0, 1}) parents.append(Atom(StairsComponentAtom::runLength, id, end));
  }

 protected:
  bool movesStart() const { return getAtom().third == 0; }
  void addParents(const StairsRun& run, Arr<Atom>& parents) const override {
    for (std::int64_t parameter : {RunParameter::bottomElevation, RunParameter::topElevation,
                                   RunParameter::actualTreadDepth, RunParameter::actualNumberOfTreads})
      parents.append(Atom(AtomKind::parameter, run.getId(), parameter));
    // A run that leads to a landing shared with another stairs first gets its end there.
    const auto* above = movesStart() && MultistoryStairsMembership::isAMember(&run)
                            ? as<StairsLanding>(run.getJoinedStairsComponent(1))
                            : nullptr;
    if (above && above->isLevelLanding()) parents.append(Atom(getAtom().kind, run.getId(), 1));
  }
  void work(StairsRun& run) override {
    StairsCommonRunCell* cell = run.getCommonRunCellFW();
    if (!cell) return warn("expect a run cell");
    const OwnerArr<GCurve>& path = cell->getBasePath();
    if (path.empty()) return warn("expect a location path");
    const int end = movesStart() ? 0 : 1;
    const auto findEnd = [&] {
      const GCurve& curve = end == 0 ? *path.front() : *path.back();
      return std::pair(atHeight(curve.getEnd(end), 0), asUnitOrZero(atHeight(curve.unitTangent(end, true), 0)));
    };
    traced(run, [&] {
      const auto [oldPlace, oldWay] = findEnd();
      cell->adjustBasePathForElevationChanged(movesStart());
      const auto [place, way] = findEnd();
      Trf shift;
      if (!vecAlmostEqual(place, oldPlace) && findRigidBodyTrf(oldPlace, oldWay, zAxis, place, way, zAxis, shift))
        moveJoinsAtEnd(run, end, shift);
    });
  }
};

class AdjustBaseEndOfRunLocationPathStep : public AdjustEndOfRunLocationPathStep {
  RUNTIME_CLASS(AdjustBaseEndOfRunLocationPathStep, RegenStep)
 public:
  explicit AdjustBaseEndOfRunLocationPathStep(ElementId run) : AdjustEndOfRunLocationPathStep(run, 0) {}
};
RUNTIME_CLASS_TEST_ONLY(AdjustBaseEndOfRunLocationPathStep)

class AdjustTopEndOfRunLocationPathStep : public AdjustEndOfRunLocationPathStep {
  RUNTIME_CLASS(AdjustTopEndOfRunLocationPathStep, RegenStep)
 public:
  explicit AdjustTopEndOfRunLocationPathStep(ElementId run) : AdjustEndOfRunLocationPathStep(run, 1) {}
};
RUNTIME_CLASS_TEST_ONLY(AdjustTopEndOfRunLocationPathStep)

class AdjustRunLengthStep : public AdjustEndOfRunLocationPathStep {
  RUNTIME_CLASS(AdjustRunLengthStep, RegenStep)
 public:
  AdjustRunLengthStep(ElementId run, int end)
      : AdjustEndOfRunLocationPathStep(run, end, StairsComponentAtom::runLength) {}
};
RUNTIME_CLASS_TEST_ONLY(AdjustRunLengthStep)

// -- The tread depth of the stairs changed

// The first flight stays at the riser line with which it begins on storeys of a tower that took no risers at its foot:
// so their landings stay above each other, and a storey that gets its old height back begins where it did. This many
// risers lie before that line, or are missing after it.
int countRisersBeforeSharedOne(const StairsRun& run) {
  const StairsElement* stairs = run.getStairs();  // none in a damaged document
  const auto* cell = stairs ? stairs->getCell<MultistoryStairsDataCell>() : nullptr;
  if (!cell || !MultistoryStairsMembership::isAMember(&run)) return 0;
  // A flight alone took them at its foot only when it is a winder.
  return run.isWinderRun() || run.getLogicJoinInfo().findAtEnd(EndTypes::ET_RunEnd) ? cell->getRisersGainedAtFoot() : 0;
}

class AdjustRunLocationPathByStairsTreadDepthStep : public RunStep {
  RUNTIME_CLASS(AdjustRunLocationPathByStairsTreadDepthStep, RegenStep)
 public:
  AdjustRunLocationPathByStairsTreadDepthStep(ElementId run, ElementId neighbour)
      : RunStep(Atom(StairsComponentAtom::runPath, run), {ErrCode::failed, "need a common run?"}),
        m_neighbour(neighbour) {}

 protected:
  bool serves(const StairsRun& run) const override { return !run.isSketchedRun(); }
  void addParents(const StairsRun& run, Arr<Atom>& parents) const override {
    const auto* neighbour = run.getOther<StairsRunAndLanding>(m_neighbour);
    if (neighbour && neighbour->isLanding()) parents.append(placementOf(*neighbour));
    parents.append(Atom(AtomKind::parameter, run.getStairsId(), StairsParameter::actualTreadDepth));
  }

  void work(StairsRun& run) override {
    StairsCommonRunCell* cell = run.getCommonRunCellFW();
    if (!cell) return warn("it should be a common run");
    if (cell->getBasePath().empty()) return warn("error in the location path");
    const std::optional<Trf> trf = m_neighbour.isValid() ? findWayToNeighbour(run, m_neighbour) : Trf();
    if (!trf) return;
    traced(run, [&] {
      if (!trf->isIdentity()) run.transformLogicalJoinLineRef(*trf);
      OwnerArr<GCurve> path;
      for (const auto& curve : cell->getBasePath()) {
        path.append(curve->copy());
        path.back()->transform(*trf);
      }
      // The end at the neighbour stays.
      const bool movesStart = isJoinedAtEnd(run);
      const int numBefore = m_neighbour.isValid() ? 0 : countRisersBeforeSharedOne(run),
                numTreads = run.getActualNumberOfTreads();
      const double depth = run.getActualTreadDepth();
      // The corner of a winder stays too, so the treads before the line take their room at the start of the first leg.
      if (auto* leg = numBefore && run.isWinderRun() ? as<GLine>(path.front().get()) : nullptr)
        leg->extendEnd(0, numBefore * (depth - getWinderTreadDepth(&run, numTreads)));
      const Owner<GCurve> before = path.front()->copy();
      const auto shift = cell->fitBasePathToTreads(std::move(path), movesStart ? 0 : 1, numTreads, depth);
      if (!shift) return false;
      moveJoinsAtEnd(run, movesStart ? 0 : 1, *shift);
      if (numBefore == 0 || run.isWinderRun()) return true;
      if (const auto way = findWayOnRunPath(*cell->getBasePath().front(), *before, double(numBefore) / numTreads))
        run.transform_(&*way, {}, nullptr);
      return true;
    });
  }

 private:
  bool isJoinedAtEnd(const StairsRun& run) const {
    return std::ranges::any_of(run.getLogicJoinInfo().getAllJoins(), [&](const StairsLogicJoin& join) {
      return join.getPeerElementId() == m_neighbour && join.getThisJoinEndType() == EndTypes::ET_RunEnd;
    });
  }

  ElementId m_neighbour;
};
RUNTIME_CLASS_TEST_ONLY(AdjustRunLocationPathByStairsTreadDepthStep)

// -- A neighbour moved

class MoveCommonRunByJoinComponentStep : public RunStep {
  RUNTIME_CLASS(MoveCommonRunByJoinComponentStep, RegenStep)
 public:
  MoveCommonRunByJoinComponentStep(ElementId run, ElementId neighbour)
      : RunStep(Atom(StairsComponentAtom::runPath, run)), m_neighbour(neighbour) {}

 protected:
  void work(StairsRun& run) override {
    if (run.isSketchedRun()) return warn("it should be a common run");
    if (const auto trf = findWayToNeighbour(run, m_neighbour)) traced(run, [&] { run.transform_(&*trf, {}, nullptr); });
  }

 private:
  ElementId m_neighbour;
};
RUNTIME_CLASS_TEST_ONLY(MoveCommonRunByJoinComponentStep)

class MoveSketchedComponentByJoinComponentStep : public ComponentStep {
  RUNTIME_CLASS(MoveSketchedComponentByJoinComponentStep, RegenStep)
 public:
  MoveSketchedComponentByJoinComponentStep(ElementId component, ElementId neighbour)
      : ComponentStepOf(Atom(StairsComponentAtom::sketch, component)), m_neighbour(neighbour) {}

 protected:
  void work(StairsRunAndLanding& component) override {
    if (!component.getSketchId().isValid()) return warn("it should be a sketched component");
    if (const auto trf = findWayToNeighbour(component, m_neighbour))
      traced(component, [&] { moveSketchedComponent(component, *trf); });
  }

  ElementId m_neighbour;
};
RUNTIME_CLASS_TEST_ONLY(MoveSketchedComponentByJoinComponentStep)

// The same when the tread depth of the stairs moved the neighbour; a first component has none.
class AdjustSketchComponentByStairsTreadDepthStep : public MoveSketchedComponentByJoinComponentStep {
  RUNTIME_CLASS(AdjustSketchComponentByStairsTreadDepthStep, RegenStep)
 public:
  using MoveSketchedComponentByJoinComponentStep::MoveSketchedComponentByJoinComponentStep;

 protected:
  void addParents(const StairsRunAndLanding& component, Arr<Atom>& parents) const override {
    if (const auto* neighbour = component.getOther<StairsRunAndLanding>(m_neighbour))
      parents.append(placementOf(*neighbour));
  }
  void work(StairsRunAndLanding& component) override {
    if (m_neighbour.isValid()) MoveSketchedComponentByJoinComponentStep::work(component);
  }
};
RUNTIME_CLASS_TEST_ONLY(AdjustSketchComponentByStairsTreadDepthStep)

// -- The widths of the stringers changed, or what the legs of a winder hold beside its treads

class UpdateBaseLineWithLocationLineRegenStep : public RunStep {
  RUNTIME_CLASS(UpdateBaseLineWithLocationLineRegenStep, RegenStep)
 public:
  explicit UpdateBaseLineWithLocationLineRegenStep(ElementId run)
      : RunStep(Atom(StairsComponentAtom::baseLine, run), {ErrCode::ok, "fail to get run"}) {}

 protected:
  void addParents(const StairsRun& run, Arr<Atom>& parents) const override {
    using namespace StairsTypeParameter;
    const StairsType* type = run.isCommonRun() ? run.getStairsType() : nullptr;
    if (!type) return;
    const auto add = [&](ElementId id, std::int64_t first, std::int64_t second) {
      if (!id.isValid()) return;
      parents.append(Atom(AtomKind::parameter, id, first));
      parents.append(Atom(AtomKind::parameter, id, second));
    };
    parents.append(Atom(AtomKind::type, run.getStairsId()));
    add(type->getId(), leftSupportType, leftSupportStyle);
    add(type->getLeftSideSupportTypeId(), SupportTypeParameter::width, SupportTypeParameter::sectionProfile);
    add(type->getId(), rightSupportType, rightSupportStyle);
    add(type->getRightSideSupportTypeId(), SupportTypeParameter::width, SupportTypeParameter::sectionProfile);
    if (!run.isWinderRun()) return;
    parents.append(Atom(AtomKind::parameter, type->getId(), winderStepFrontMeasurement));
    parents.append(Atom(AtomKind::parameter, run.getTypeId(), TreadParameter::nosingLength));
  }

  // A run that hangs on the outer edge of a stringer moves by as much as that got wider.
  void work(StairsRun& run) override {
    using Justifications = StairsRunLocationPathJustification;
    if (!run.isCommonRun()) return;
    const double left = run.getLeftStringerWidthFromStairsType() - run.getLeftStringerWidth();
    const double right = run.getRightStringerWidthFromStairsType() - run.getRightStringerWidth();
    const auto justification = run.getLocationLineJustification_();
    const double offset = justification == Justifications::LeftExterior    ? left
                          : justification == Justifications::RightExterior ? -right
                                                                           : 0;
    if (std::abs(offset) > almostZero) {
      StairsCommonRunCell* cell = run.getCommonRunCellFW();
      if (offsetRunPath(cell->getBasePathFW(), offset) != ErrCode::ok) return warn("Base path calculation failed.");
      // The path has moved, so the widths are taken over in any case.
      if (cell->adjustFreeEnd(true) != ErrCode::ok) warn("Adjust the base path to the suitable length failed.");
    }
    if (std::abs(left) > almostZero || std::abs(right) > almostZero) run.syncStringerWidth();
    if (run.isWinderRun()) run.getWinderRunCellFW()->fitLegsToTreads();
  }
};
RUNTIME_CLASS_TEST_ONLY(UpdateBaseLineWithLocationLineRegenStep)

// -- Layout

class StairsRunUpdateLayoutRegenStep : public RunStep {
  RUNTIME_CLASS(StairsRunUpdateLayoutRegenStep, RegenStep)
 public:
  explicit StairsRunUpdateLayoutRegenStep(ElementId run)
      : RunStep(Atom(StairsComponentAtom::runLayout, run), {ErrCode::failed, "Where is my run?"}) {}

  void getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& parents) const override {
    const auto* run = as<StairsRun>(access.getElement(getAtom().id));
    if (!run) return warn("invalid run");
    if (run->getStairs()) parents.append(Atom(StairsAtom::fittedToTreadDepth, run->getStairsId()));
  }

 protected:
  void addParents(const StairsRun& run, Arr<Atom>& parents) const override {
    const StairsRunCellBase* cell = run.getStairsRunCell();
    if (!cell) return;
    parents.append(Atom(AtomKind::type, run.getId()));
    if (const StairsType* type = run.getStairsType())
      parents.append(Atom(AtomKind::parameter, type->getId(), StairsTypeParameter::runType));
    parents.append(Atom(StairsComponentAtom::baseLine, run.getId()));
    const_cast<StairsRunCellBase*>(cell)->generateLayoutOrGetParents(&parents);  // changes nothing
    parents.append(Atom(run.isSketchedRun() ? StairsComponentAtom::sketch : StairsComponentAtom::runPath, run.getId()));
  }
  void work(StairsRun& run) override {
    // Lines that the user moves one after another need not meet in between.
    if (!run.getStairsRunCell() || run.isSketchBeingEdited()) return;
    traced(run, [&] {
      if (run.generateRunLayout() != ErrCode::ok) {
        // A preview may be unfinished.
        if (!run.isDummy() && !run.isTransient() && !run.isUnderCreation() && !run.isSketchedRun())
          postFailure(run, AscendraFailures::StairsCommonRunGenerateLayoutFailure);
        return false;
      }
      for (StairsLogicJoin& join : run.getLogicJoinInfoFW().getAllJoinsFW()) join.resetJoinLineRef();
      return true;
    });
  }
};
RUNTIME_CLASS_TEST_ONLY(StairsRunUpdateLayoutRegenStep)

class MinWidhtAtWalkLineRegenStep : public RunStep {
  RUNTIME_CLASS(MinWidhtAtWalkLineRegenStep, RegenStep)
 public:
  explicit MinWidhtAtWalkLineRegenStep(ElementId run)
      : RunStep(Atom(StairsComponentAtom::minWidthOnWalkLine, run), {ErrCode::ok, nullptr}) {}

 protected:
  void addParents(const StairsRun& run, Arr<Atom>& parents) const override {
    if (!run.getStairsRunCell()) return;
    parents.append(Atom(StairsComponentAtom::runLayout, run.getId()));
    parents.append(Atom(AtomKind::parameter, run.getId(), WinderParameter::stairsPathOffset));
  }
  void work(StairsRun& run) override {
    if (run.isWinderRun()) run.getStairsRunCellFW()->updateMinWidthOnWalkLine();
  }
};
RUNTIME_CLASS_TEST_ONLY(MinWidhtAtWalkLineRegenStep)

}  // namespace

Owner<RegenStep> createAdjustBaseEndOfRunLocationPathStep(ElementId run) {
  return makeOwner<AdjustBaseEndOfRunLocationPathStep>(run);
}
Owner<RegenStep> createAdjustTopEndOfRunLocationPathStep(ElementId run) {
  return makeOwner<AdjustTopEndOfRunLocationPathStep>(run);
}
Owner<RegenStep> createAdjustRunLengthStep(ElementId run, int movingEnd) {
  return makeOwner<AdjustRunLengthStep>(run, movingEnd);
}
Owner<RegenStep> createAdjustRunLocationPathByStairsTreadDepthStep(ElementId run, ElementId neighbour) {
  return makeOwner<AdjustRunLocationPathByStairsTreadDepthStep>(run, neighbour);
}
Owner<RegenStep> createAdjustSketchComponentByStairsTreadDepthStep(ElementId component, ElementId neighbour) {
  return makeOwner<AdjustSketchComponentByStairsTreadDepthStep>(component, neighbour);
}
Owner<RegenStep> createMoveByJoinComponentStep(const StairsRunAndLanding& component, ElementId neighbour) {
  if (const auto* landing = as<StairsLanding>(&component); landing && landing->getIsAutomatic()) return nullptr;
  // A step that has nothing to move now would undo what later steps of the round do to the join.
  if (const auto way = findWayToNeighbour(component, neighbour); way && way->isIdentity()) return nullptr;
  if (const auto* run = as<StairsRun>(&component); run && !run->isSketchedRun())
    return makeOwner<MoveCommonRunByJoinComponentStep>(component.getId(), neighbour);
  return makeOwner<MoveSketchedComponentByJoinComponentStep>(component.getId(), neighbour);
}
Owner<RegenStep> createUpdateBaseLineWithLocationLineRegenStep(ElementId run) {
  return makeOwner<UpdateBaseLineWithLocationLineRegenStep>(run);
}
Owner<RegenStep> createStairsRunUpdateLayoutRegenStep(ElementId run) {
  return makeOwner<StairsRunUpdateLayoutRegenStep>(run);
}
Owner<RegenStep> createMinWidhtAtWalkLineRegenStep(ElementId run) {
  return makeOwner<MinWidhtAtWalkLineRegenStep>(run);
}
