// The elevation of a landing, its parameters, and how changes go through it.
#include <ranges>

#include "Lumora/GRep.h"
#include "Orbisk/Face.h"
#include "Tarvek/Checks.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/ParamTable.h"
#include "TolvaneDB/StyleSettings.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/PostFailure.h"
#include "frame/TypeKind.h"
#include "frame/Warn.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/element/StairsValidation.h"
#include "stairs/landing/DrivingRuns.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingRegenSteps.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunRegenSteps.h"

namespace {
constexpr ElementId baseElevation(LandingParameter::baseElevation), thickness(LandingParameter::thickness);

const ParamTableInit parameters([](ParamTable& table) {
  table.add<ParamDefValue>(LandingParameter::baseElevation, SpecTypeId::Length, AllowedValues::Any);
  table.add<ParamDefYesNo>(-1151502);
  table.addReadOnly<ParamDefValue>(LandingParameter::thickness, SpecTypeId::Length, AllowedValues::Positive);
  table.add<ParamDefYesNo>(-1151508);
});
}  // namespace

// -- Elevation

int StairsLanding::roundRiserNumber(double height, double riserHeight) {
  return RiserCount::nearest(height, riserHeight);
}

void StairsLanding::setBaseElevation_(double elevation) {
  const StairsElement* stairs = getStairs();
  if (!stairs) return;
  const double bottom = stairs->getStairsBottomElevation(), riserHeight = stairs->getActualRiserHeight();
  int index = roundRiserNumber(elevation - bottom, riserHeight);
  if (index < 0) {
    warn("landing base elevation is lower than stairs base");
    index = 0;
  }
  if (index == getBaseRiserIndex() && doublesAlmostEqual(elevation, m_baseElevation)) return;
  preTouchElement();
  m_baseElevation = bottom + index * riserHeight;
  setBaseRiserIndex(index);
  markAtomTouched(AtomKind::parameter, baseElevation);
}

double StairsLanding::getRelativeBaseElevation() const {
  const StairsElement* stairs = getStairs();
  return m_baseElevation - (stairs ? stairs->getStairsBottomElevation() : 0);
}

void StairsLanding::setRelativeBaseElevation_(double height) {
  const StairsElement* stairs = getStairs();
  setBaseElevation_(height + (stairs ? stairs->getStairsBottomElevation() : 0));
}

void StairsLanding::setRelativeBaseElevation(double height) {
  catchUp(*this);
  checks(FUNCTION_ID)
      .length(height, "height")
      .that<ArgumentOutOfRangeException>(isValidBaseElevation_(height), "height",
                                         "The height is less than half of the riser height of the stairs.");
  setRelativeBaseElevation_(height);
}

bool StairsLanding::isValidBaseElevation_(double height) const {
  return isValidBaseElevation_(getDocAccess().getDocument(), getStairsId(), height) && getTreadThickness() <= height;
}

bool StairsLanding::isValidBaseElevation_(const ADocument* document, ElementId stairsId, double height) {
  const auto* stairs = document ? document->get<StairsElement>(stairsId) : nullptr;
  return stairs && roundRiserNumber(height, stairs->getActualRiserHeight()) >= 1;
}

bool StairsLanding::isValidBaseElevation(const ADocument* document, ElementId stairsId, double height) {
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .that(StairsValidation::isAStairs_(document, stairsId), "stairsId",
            "The stairsId is not a valid stairs element.");
  return isValidBaseElevation_(document, stairsId, height);
}

bool StairsLanding::isParametersValid() const {
  return isValidBaseElevation_(getRelativeBaseElevation()) && StairsRunAndLanding::isParametersValid();
}

// -- Parameters

void StairsLanding::listParams(Arr<ElementId>& ids) const {
  ids.append(baseElevation);
  ids.append(thickness);
  StairsRunAndLanding::listParams(ids);
}

bool StairsLanding::isParameterModifiableImpl(ElementId id) const {
  // The phases follow those of the stairs.
  constexpr ElementId phaseCreated(ElementParameter::phaseCreated), phaseDemolished(ElementParameter::phaseDemolished);
  if (id == thickness || id == phaseCreated || id == phaseDemolished) return false;
  return StairsRunAndLanding::isParameterModifiableImpl(id);
}

Owner<ParameterValue> StairsLanding::getParameterValueImpl(ElementId id) const {
  if (id == baseElevation) return makeOwner<DoubleParameterValue>(getRelativeBaseElevation());
  if (id == thickness) return makeOwner<DoubleParameterValue>(getThickness());
  return StairsRunAndLanding::getParameterValueImpl(id);
}

Err StairsLanding::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  catchUp(*this);
  if (id != baseElevation || !value.isDouble()) return StairsRunAndLanding::setParameterValueImpl(id, value);
  setRelativeBaseElevation_(value.asDouble());
  return ErrCode::ok;
}

bool StairsLanding::isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                              Owner<FailureMessage>* failure) const {
  if (id != baseElevation || !value.isDouble())
    return StairsRunAndLanding::isValidParameterValueImpl(id, value, failure);
  return isValidBaseElevation_(value.asDouble()) ||
         refuseValue(*this, AscendraFailures::LandingHeightUnderStairsBottom, failure);
}

// -- Regeneration

void StairsLanding::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  steps.append(
      makeOwner<DoNothingStep>(Atom(AtomKind::parameter, getId(), thickness),
                               Arr<Atom>{Atom(AtomKind::parameter, getTypeId(), LandingTypeParameter::thickness)}));
  StairsRunAndLanding::getDetermRegenSteps(steps);
}

void StairsLanding::appendElevationSteps(OwnerArr<RegenStep>& steps) const {
  steps.append(createAdjustLandingElevationByStairsElevationsStep(getId()));
}

void StairsLanding::appendTreadDepthStep(ElementId neighbour, OwnerArr<RegenStep>& steps) const {
  steps.append(getIsAutomatic() ? createAdjustAtomaticLandingByStairsTreadDepthStep(getId(), neighbour)
                                : createAdjustSketchComponentByStairsTreadDepthStep(getId(), neighbour));
}

void StairsLanding::appendRiserShiftSteps(const RiserShift& shift, OwnerArr<RegenStep>& steps) const {
  steps.append(createAdjustLandingElevationByBeginEndWithRiser(*this, shift));
}

// Those that the layout has taken along with their edge. The landing at the other end of such a run follows.
static void offerStepsOfFurtherRuns(const StairsLanding& landing, RegenStepRepository& repository) {
  for (const StairsLogicJoin& join : landing.getLogicJoinInfo().getAllJoins() | std::views::drop(numDrivingRuns))
    if (const auto* run = landing.getOther<StairsRun>(join.getPeerElementId());
        run && run->getStairsId() == landing.getStairsId() && run->getLogicJoinInfo().findPeer(landing.getId()))
      if (Owner<RegenStep> step = createMoveByJoinComponentStep(*run, landing.getId()))
        repository.addStep(std::move(step), landing.getDocAccess());
}

void StairsLanding::propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int) {
  if (flag) return;
  const bool isElevation = fired.kind == AtomKind::parameter && fired.third == LandingParameter::baseElevation;
  const bool isPlace = fired.kind == StairsComponentAtom::landingShape || fired.kind == StairsComponentAtom::sketch;
  if (isElevation || isPlace)
    offerStepsOfRuns(isPlace, repository);
  else if (fired.kind == StairsComponentAtom::automaticLanding)
    offerStepsOfFurtherRuns(*this, repository);
  else if (fired.kind == LandingAtom::beingConverted)
    repository.addStep(createConvertAutomaticLandingToSketchedLandingRegenStep(getId()), getDocAccess());
  else if (fired.kind == LandingAtom::converted)
    repository.addStep(createAutojoinLandingSketchAfterConvertRegenStep(getId()), getDocAccess());
}

// What the runs of the landing do when it moves. Upwards they change their heights; in plan only a run that hangs on
// this landing alone comes along.
void StairsLanding::offerStepsOfRuns(bool isPlace, RegenStepRepository& repository) const {
  const auto offer = [&](Owner<RegenStep> step) {
    if (step) repository.addStep(std::move(step), getDocAccess());
  };
  for (const StairsLogicJoin& join : getLogicJoinInfo().getAllJoins()) {
    const ElementId peerId = join.getPeerElementId();
    const auto* peer = getOther<StairsRunAndLanding>(peerId);
    if (!peer) {
      warn("failed to get the component");
      continue;
    }
    if (peer->getStairsId() != getStairsId()) continue;
    if (isPlace) {
      const StairsLogicJoinArray& joinsOfPeer = peer->getLogicJoinInfo().getAllJoins();
      if (joinsOfPeer.count() == 1 && joinsOfPeer[0].getPeerElementId() == getId())
        offer(createMoveByJoinComponentStep(*peer, getId()));
    } else if (join.getPeerJoinEndType() == StairsComponentLogicJoinEndType::ET_RunStart) {
      offer(createAdjustBaseElevationByJoiningLandingStep(peerId));
    } else if (join.getPeerJoinEndType() == StairsComponentLogicJoinEndType::ET_RunEnd) {
      offer(createAdjustTopElevationByJoiningLandingStep(peerId));
    }
  }
}

Err StairsLanding::finishOrGetParents(Arr<Atom>* parents) {
  if (isEditingLandingSketch()) return ErrCode::ok;
  if (!parents) {
    GRep& graphics = *getOrCreateAndAddBaseGRep();
    if (ADocument* document = getDocument())
      graphics.setGStyleId(document->getStyleSettings().getCategoryTable().getGStyleId(TypeKinds::stairs.category,
                                                                                       GStyleKind::Projection));
    addTriserSymbolToGRep(&graphics);
    for (const auto& face : m_sideFaceArr)
      if (face) attachGFaceEnvelope(graphics, *face, face->getVisibleType());
    checkUShapeLandingDepth(this);
  }
  return StairsRunAndLanding::finishOrGetParents(parents);
}
