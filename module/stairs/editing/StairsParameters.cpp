// The parameters of a stairs, and the values that its instances hold of their own.
#include "TolvaneDB/ADocument.h"
#include "Velkin/Level.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "frame/HiddenParameters.h"
#include "frame/PostFailure.h"
#include "frame/TypeProperty.h"
#include "frame/Warn.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsElementSubelementHelper.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/MultistoryStairsMembership.h"

namespace {

// The multistory stairs sets the levels and the tread depth of its members, and their height while one is edited.
bool standsAlone(const StairsElement& stairs) { return !MultistoryStairsMembership::isAMember(&stairs); }
// A member gives this up only while it is being edited: a member outside edit mode passes through
// the second test, one in edit mode fails both, and stairs that stand alone pass in either state.
// The base offset, the top offset and the desired riser count depend on it.
bool keepsOwnHeight(const StairsElement& stairs) { return standsAlone(stairs) || !stairs.isInEditMode(); }

// Builds a setter that leaves the stairs as they are and only warns. The lambda keeps the bare
// pointer to the name, and the rows holding it live in a static table, so pass a string literal or
// something else that lives as long.
template <class V>
auto ignoreValue(const char* name) {
  return [name](StairsElement&, V) { warn(AString::format("Parameter %s is set but takes no effect.", name), 5); };
}

// Entering a height that can't be modified is no error: the stairs stay unchanged and a warning
// names the parameter. Otherwise the value goes to the setter as it is.
void enterHeight(StairsElement& stairs, double height) {
  if (!stairs.isStairsHeightModifiable()) return ignoreValue<double>("STAIRS_STAIRS_HEIGHT")(stairs, height);
  stairs.setStairsHeight_(height);
}

// Without a level the parameter is no longer listed; the user is told so.
void enterMultistoryLevel(StairsElement& stairs, ElementId level) {
  // The flag passed to the warning is true for an invalid level and false for a valid one, so
  // every entry updates the warning for the level just entered. While hidden parameters are shown,
  // the row stays listed without a level, and the warning is not touched.
  if (!areHiddenParametersShown(stairs))
    AscendraBasicWarning(stairs.getId(), AscendraBasicWarning::MultistoryHideTopLevelParameter)
        .updateWarning(stairs.getDocAccess(), !level.isValid());
  stairs.setMultistoryUpToLevelId(level);
}

// One row per parameter says how it is read, written, listed and locked; listing, reading, writing
// and the modifiable check below all go through this table. It is built once, on the first call,
// and shared by all stairs, so a row must not capture a particular stairs: the predicates are
// handed the one in question.
const TypeProperties& stairsProperties() {
  using Self = StairsElement;
  using Row = Property<Self>;
  using namespace StairsParameter;
  static const TypeProperties table{
      Row(baseLevel).shownAs(&Self::getBaseLevelId).storedBy(&Self::setBaseLevelId).modifiableIf(standsAlone),
      Row(baseLevelOffset)
          .shownAs(&Self::getBaseLevelOffset)
          .storedBy(&Self::setBaseLevelOffset)
          .modifiableIf(keepsOwnHeight),
      Row(topLevel).shownAs(&Self::getTopLevelId).storedBy(&Self::setTopLevelId).modifiableIf(standsAlone),
      Row(topLevelOffset)
          .shownAs(&Self::getTopLevelOffset)
          .storedBy(&Self::setTopLevelOffset)
          .modifiableIf([](const Self& stairs) { return stairs.getTopLevelId().isValid() && keepsOwnHeight(stairs); }),
      Row(height)
          .shownAs(&Self::getStairsHeight)
          .enteredBy<double>(enterHeight)
          .modifiableIf(&Self::isStairsHeightModifiable),
      Row(multistoryUpToLevel)
          .shownAs(&Self::getMultistoryUpToLevelId)
          .enteredBy<ElementId>(enterMultistoryLevel)
          .listedIf([](const Self& stairs) {
            // Once a level is set the row is listed regardless of the hidden parameters, so that
            // the level can be seen and cleared again.
            return stairs.getMultistoryUpToLevelId().isValid() || areHiddenParametersShown(stairs);
          })
          .modifiableIf(standsAlone),
      Row(desiredNumberOfRisers)
          .shownAs(&Self::getDesiredNumberOfRisers)
          .storedBy(&Self::setDesiredNumberOfRisers)
          .modifiableIf(keepsOwnHeight),
      Row(actualNumberOfRisers).shownAs(&Self::getActualNumberOfRisers),
      Row(actualRiserHeight)
          .shownAs(&Self::getActualRiserHeight)
          .enteredBy<double>(ignoreValue<double>("STAIRS_ACTUAL_RISER_HEIGHT")),
      Row(actualTreadDepth)
          .shownAs(&Self::getActualTreadDepth)
          .storedBy(&Self::setActualTreadDepth)
          .modifiableIf([](const Self& stairs) {
            // A member is refused even in edit mode, as its tread depth comes from the multistory
            // stairs. Stairs that stand alone need a component run, or must be in edit mode.
            return standsAlone(stairs) && (StairsUtils::hasComponentRun(&stairs) || stairs.isInEditMode());
          }),
      Row(triserNumberBaseIndex).shownAs(&Self::getTriserNumberBaseIndex).storedBy(&Self::setTriserNumberBaseIndex),
      Row(totalNumberOfRisers)
          .shownAs(&Self::getTotalNumberOfRisers)
          .enteredBy<int>(ignoreValue<int>("STAIRS_TOTAL_NUMBER_OF_RISERS"))
          .notListed(),
      Row(totalNumberOfTreads)
          .shownAs(&Self::getTotalNumberOfTreads)
          .enteredBy<int>(ignoreValue<int>("STAIRS_TOTAL_NUMBER_OF_TREADS"))
          .notListed(),
  };
  return table;
}

// The helper takes a non-const reference, while the getters here are const, hence the cast. From a
// const method call only the helper's reading methods; writing belongs to the non-const setters
// further down.
StairsElementSubelementHelper instancesOf(const StairsElement& stairs) {
  return StairsElementSubelementHelper(const_cast<StairsElement&>(stairs));
}

// With no subelements the answer is false whatever the id, and reading and writing then fall
// through to Element.
bool isHeldByInstances(const StairsElement& stairs, ElementId id) {
  const StairsElementSubelementHelper instances = instancesOf(stairs);
  return !instances.getSubelementKeys().empty() && instances.shouldSubelementsHaveParameter(id);
}

}  // namespace

void StairsElement::listParams(Arr<ElementId>& ids) const {
  stairsProperties().list(*this, ids);
  Element::listParams(ids);
}

// The first source that knows the id wins: the table, then the instances, then Element. An empty
// result from the table means go on, not failure.
Owner<ParameterValue> StairsElement::getParameterValueImpl(ElementId id) const {
  if (Owner<ParameterValue> value = stairsProperties().read(*this, id)) return value;
  return isHeldByInstances(*this, id) ? instancesOf(*this).getSubelementsParameterValue(id)
                                      : Element::getParameterValueImpl(id);
}

// Takes the same order as reading, so a value is written where it would be read. An empty optional
// means the table did not deal with the id; an error from the table is returned at once and
// nothing further is tried. A value held by instances is written to every one of them.
Err StairsElement::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  if (const std::optional<Err> written = stairsProperties().write(*this, id, value)) return *written;
  if (!isHeldByInstances(*this, id)) return Element::setParameterValueImpl(id, value);
  setBoundParameterValueForAllSubelements(id, &value);
  return ErrCode::ok;
}

// The table can only narrow what Element allows: both must agree.
bool StairsElement::isParameterModifiableImpl(ElementId id) const {
  return stairsProperties().allowsChange(*this, id) && Element::isParameterModifiableImpl(id);
}

bool StairsElement::isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                              Owner<FailureMessage>* failure) const {
  // Only ids with a rule of their own have a case. A value of an unexpected type passes these
  // tests, and Element judges it, as it does every value not refused here.
  switch (id.asInteger64()) {
    case StairsParameter::actualTreadDepth:
      // The comparison is negated so that NaN, for which every comparison is false, is refused
      // along with zero and negative depths.
      if (value.isDouble() && !(value.asDouble() > almostZero))
        return refuseValue(*this, AscendraFailures::StairsActualTreadDepthLessThanMinimumFailure, failure);
      break;
    case StairsParameter::desiredNumberOfRisers:
      if (value.isInteger() && value.asInteger() <= 0)
        return refuseValue(*this, AscendraFailures::StairsIllegalDesiredNumRisers, failure);
      break;
    case StairsParameter::topLevel:
    case StairsParameter::multistoryUpToLevel:
      // An invalid id stands for no level, which is allowed for the top and the multistory level.
      // The base level enters below this exit, so its id must always lead to a Level.
      if (value.isElementId() && !value.asElementId().isValid()) break;
      [[fallthrough]];
    case StairsParameter::baseLevel:
      if (value.isElementId() && !getOther<Level>(value.asElementId())) return false;
  }
  return Element::isValidParameterValueImpl(id, value, failure);
}

// -- Values of single instances

Owner<ParameterValue> StairsElement::getBoundParameterValueOfSubelement(int key, ElementId id) const {
  // Single instances have values to ask for only in a multistory stairs. Both refusals warn and
  // return null, so the caller must test the result.
  if (standsAlone(*this)) return warnAnd("The stair doesn't belong to a Multistory stairs!", nullptr);
  if (!isHeldByInstances(*this, id)) return warnAnd("Failed to get parameter!", nullptr);
  return instancesOf(*this).getParameterValue(key, id);
}

void StairsElement::setBoundParameterValueOfSubelement(int key, ElementId id, const ParameterValue* pValue) {
  checks(FUNCTION_ID).notNull(pValue, "pValue");
  setBoundParameterValueOfSubelement_(key, id, pValue);
}

// Does the work for one instance and for all; both callers have checked the pointer. An id that
// the instances don't hold is passed over silently.
void StairsElement::setBoundParameterValueOfSubelement_(int key, ElementId id, const ParameterValue* value) {
  if (key == -1) return warn("Invalid subelement!");
  if (!isHeldByInstances(*this, id)) return;
  // A value that carries an error is the request to drop the instance's own value, so it is
  // removed rather than stored.
  if (getErrFromParameterValue(value))
    instancesOf(*this).removeParameterValue(key, id);
  else
    instancesOf(*this).setParameterValue(key, id, *value);
}

void StairsElement::setBoundParameterValueForAllSubelements(ElementId id, const ParameterValue* pValue) {
  checks(FUNCTION_ID).notNull(pValue, "pValue");
  for (int key : instancesOf(*this).getSubelementKeys()) setBoundParameterValueOfSubelement_(key, id, pValue);
}

// Needs only the key: all values of the instance go, without asking which ids the instances hold.
void StairsElement::clearAllBoundParameterValuesOfSubelement(int key) {
  if (key == -1) return warn("Invalid subelement!");
  instancesOf(*this).removeAllParameterValues(key);
}
