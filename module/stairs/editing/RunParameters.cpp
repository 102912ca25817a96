// The parameters of a run. Its cell answers the justification and those of a winder.
#include "TolvaneDB/Command.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "frame/PostFailure.h"
#include "frame/TypeProperty.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/element/StairsValidation.h"
#include "stairs/run/StairsRun.h"

namespace {

// A dummy run doesn't list its numbers of risers and treads, and its top elevation can't be
// changed.
bool isRealRun(const StairsRun& run) { return !run.isDummy(); }

// The treads of a sketched run differ.
auto unlessSketched(double (StairsRun::*get)() const) {
  // The pointer to the getter is captured by value, because the returned function lives on in the
  // table after this call has ended. An empty result means that the run has no single value to
  // show.
  return [get](const StairsRun& run) { return run.isSketchedRun() ? std::nullopt : std::optional((run.*get)()); };
}

// One row for each parameter, saying when it is listed, how it is read and written and when it may
// change. The methods of StairsRun below look here first and then turn to the base class.
const TypeProperties& runProperties() {
  using Self = StairsRun;
  using Row = Property<Self>;
  using namespace RunParameter;
  // Built at the first call and shared by all runs. The rows must therefore take the run as an
  // argument and keep nothing of a particular one.
  static const TypeProperties table{
      Row(locationPathJustification).listedIf(&Self::isCommonRun),
      Row(bottomElevation).shownAs(&Self::getRelativeBottomElevation).storedBy(&Self::setRelativeBottomElevation),
      Row(topElevation)
          .shownAs(&Self::getRelativeTopElevation)
          .storedBy(&Self::setRelativeTopElevation)
          .modifiableIf([](const Self& run) { return isRealRun(run) && !run.isSketchedRun(); }),
      Row(runHeight).shownAs(&Self::getRunHeight),
      Row(actualRunWidth)
          .shownAs(unlessSketched(&Self::getActualRunWidth))
          .enteredBy<double>([](Self& run, double width) {
            // For a run that isn't common the width is left as it is and the result is still ok.
            // The row also bars such a run from changing it.
            return run.isCommonRun() ? StairsRunAndLandingUtils::changeRunWidth(&run, width) : ErrCode::ok;
          })
          .modifiableIf(&Self::isCommonRun),
      Row(extendBelowRiserBase)
          .shownAs(&Self::getExtendBelowRiserBase)
          .storedBy(&Self::setExtendBelowRiserBase)
          .listedIf([](const Self& run) { return run.canExtendBelowBase() && run.getBeginWithRiser(); })
          .modifiableIf(&Self::canSetExtendBelowRiserBase),
      Row(extendBelowTreadBase)
          .shownAs(&Self::getExtendBelowTreadBase)
          .storedBy(&Self::setExtendBelowTreadBase)
          .listedIf([](const Self& run) { return run.canExtendBelowBase() && !run.getBeginWithRiser(); })
          .modifiableIf(&Self::canSetExtendBelowTreadBase),
      Row(actualRiserHeight).shownAs(&Self::getActualRiserHeight).notModifiable(),
      Row(actualTreadDepth).shownAs(unlessSketched(&Self::getActualTreadDepth)).notModifiable(),
      Row(actualNumberOfRisers).shownAs(&Self::getActualNumberOfRisers).listedIf(isRealRun),
      Row(actualNumberOfTreads).shownAs(&Self::getActualNumberOfTreads).listedIf(isRealRun),
      Row(centerMarkVisible)
          .shownAs(&Self::getCenterMarkVisible)
          .storedBy(&Self::setCenterMarkVisible)
          .listedIf(&Self::isSpiralRun)
          .modifiableIf(&Self::isSpiralRun),
      Row(beginWithRiser).shownAs(&Self::getBeginWithRiser).storedBy(&Self::setBeginWithRiser),
      Row(endWithRiser).shownAs(&Self::getEndWithRiser).storedBy(&Self::setEndWithRiser),
      // The phases follow those of the stairs.
      Row(ElementParameter::phaseCreated).notListed().notModifiable(),
      Row(ElementParameter::phaseDemolished).notListed().notModifiable(),
  };
  return table;
}

// None for a good value.
std::optional<FailureDefinitionId> findObjection(const StairsRun& run, ElementId id, double value) {
  using namespace AscendraFailures;
  const bool isCommon = run.isCommonRun();
  // The first objection found is the one reported, so the order of the tests decides which message
  // the user gets. Ids without a case have no objection here.
  switch (id.asInteger64()) {
    case RunParameter::bottomElevation:
      // The tolerance lets the bottom meet the top: 3 against a top of 3 passes, 3.1 doesn't. Runs
      // that aren't common skip this test, but not the three after it.
      if (isCommon && value - almostZero > run.getRelativeTopElevation()) return RunTopLowerThanBottomFailure;
      if (!run.validMinHeightForBaseElev(value)) return HeightOfRunIsTooSmall;
      if (!StairsValidation::validRelativeBaseElev(value)) return RunBottomUnderStairsBottomFailure;
      if (!run.validCutPlaneForBaseElev(value)) return ExtendBelowBaseGreaterThanRunTopElevation;
      break;
    case RunParameter::topElevation:
      // The top of a run that isn't common isn't examined here at all, whereas its bottom is.
      if (!isCommon) break;
      if (run.getRelativeBottomElevation() > value + almostZero) return RunBottomHigherThanTopFailure;
      if (!run.validMinHeightForTopElev(value)) return HeightOfRunIsTooSmall;
      if (!run.validCutPlaneForTopElev(value)) return ExtendBelowBaseGreaterThanRunTopElevation;
      break;
    // Both parameters share one test, as a run lists one or the other depending on whether it
    // begins with a riser.
    case RunParameter::extendBelowRiserBase:
    case RunParameter::extendBelowTreadBase:
      if (!run.validCutPlaneForExtendBelowBase(value)) return ExtendBelowBaseGreaterThanRunTopElevation;
  }
  return {};
}

}  // namespace

void StairsRun::listParams(Arr<ElementId>& ids) const {
  // The rows of the run go in before the parameters that the base class adds.
  runProperties().list(*this, ids);
  StairsRunAndLanding::listParams(ids);
}

Owner<ParameterValue> StairsRun::getParameterValueImpl(ElementId id) const {
  // Null means that the table has no value for the id, and the base class is asked instead.
  Owner<ParameterValue> value = runProperties().read(*this, id);
  return value ? std::move(value) : StairsRunAndLanding::getParameterValueImpl(id);
}

Err StairsRun::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  catchUp(*this);
  // An empty result hands the parameter on to the base class. A result that holds an error is
  // final and is returned as it is.
  const std::optional<Err> written = runProperties().write(*this, id, value);
  return written ? *written : StairsRunAndLanding::setParameterValueImpl(id, value);
}

bool StairsRun::isParameterModifiableImpl(ElementId id) const {
  // Both have to agree, so the table can forbid a change but can't allow one that the base class
  // refuses.
  return runProperties().allowsChange(*this, id) && StairsRunAndLanding::isParameterModifiableImpl(id);
}

bool StairsRun::isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                          Owner<FailureMessage>* failure) const {
  // The rules of the run concern doubles; values of other types go straight to the base class. A
  // double without an objection goes there as well, except the width of a winder.
  if (value.isDouble()) {
    if (const auto objection = findObjection(*this, id, value.asDouble()))
      return refuseValue(*this, *objection, failure);
    // Here the answer of the winder check is final and the base class isn't asked.
    if (id == ElementId(RunParameter::actualRunWidth) && isWinderRun())
      return checkRunWidthOfWinder(value.asDouble(), failure);
  }
  return StairsRunAndLanding::isValidParameterValueImpl(id, value, failure);
}

bool StairsRun::paramNeedsRegenToUpdateOtherParams(ElementId id) const {
  // The two elevations bound the run, so other parameters are right again only after a
  // regeneration.
  return id == ElementId(RunParameter::bottomElevation) || id == ElementId(RunParameter::topElevation) ||
         StairsRunAndLanding::paramNeedsRegenToUpdateOtherParams(id);
}
