/*
 * Creates, checks and stores the numbers of a stairs run in one view, and ties them to that run
 * and, where given, to one level of its stairs. Each create method runs its checks first, then
 * builds the object and passes it through addNumberSystem, which sets the reference line before
 * the document takes it. Questions about lines, items and their numbers go to a NumberSystemHelper
 * made afresh from the host on each call, so no geometry is cached here. The property table serves
 * definition, listing, reading and writing of parameters alike. On finishing, a number system
 * whose level no longer carries the stairs is put up for deletion.
 */
#include "stairs/annotation/NumberSystem.h"

#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/ParamTable.h"
#include "Velkin/DBView.h"
#include "Velkin/Level.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/TypeProperty.h"
#include "frame/Warn.h"
#include "stairs/annotation/AnnotationHelpers.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"

REGISTERED_LIST(HelperFactorySlot<NumberSystemHelper>)

RUNTIME_CLASS_IMPL(NumberSystem, 3, makeADDEntry("m_justifyOffset", &Self::m_justifyOffset),
                   makeADDEntry("m_numberSize", &Self::m_numberSize),
                   makeADDEntry("m_referenceOffset", &Self::m_referenceOffset),
                   makeADDEntry("m_justifyOption", &Self::m_justifyOption),
                   makeADDEntry("m_placementLevelHostOrLinkElementId", &Self::m_placementLevelHostOrLinkElementId),
                   makeADDEntry("m_numberDisplayRule", &Self::m_numberDisplayRule),
                   makeADDEntry("m_numberSystemOrientation", &Self::m_numberSystemOrientation),
                   makeADDEntry("m_numberedElementId", &Self::m_numberedElementId),
                   makeADDEntry("m_referenceOption", &Self::m_referenceOption),
                   makeADDEntry("m_tagType", &Self::m_tagType),
                   detached("m_placementLevelId", &Self::upgrade_m_placementLevelId_))

namespace {

// Offers only the two orientations that setNumberSystemOrientation accepts. AnyModelDirection is
// left out because the setter refuses it.
Owner<ParamDef> defineNumberOrientation(ElementId id) {
  auto orientations = makeOwner<ParamDefComboStatic>(id);
  orientations->setEnumVersion({1, 0, 0});
  orientations->addImpl(TagOrientation::Horizontal, {"String_Velkin_TagHorizontal", 6405});
  orientations->addImpl(TagOrientation::Vertical, {"String_Velkin_TagVertical", 6406});
  return orientations;
}

// One row per parameter ties its id to a getter, a setter and, in all rows but one, a definition.
// listParams, getParameterValueImpl and setParameterValueImpl all go through these rows, so a new
// parameter needs a row here and no extra branch in those methods.
const TypeProperties& numberSystemProperties() {
  using Self = NumberSystem;
  using Row = Property<Self>;
  using namespace NumberSystemParameter;
  // Being local and static, the table is built on the first call. The static initializer below can
  // therefore use it without depending on the order in which globals are set up.
  static const TypeProperties table{
      Row(tagType)
          .shownAs(&Self::getTagType)
          .storedBy(&Self::setTagType)
          .definedBy(makeEnumParamDef<NumberSystemTagType>),
      Row(displayRule)
          .shownAs(&Self::getNumberDisplayRule)
          .storedBy(&Self::setNumberDisplayRule)
          .definedBy(makeEnumParamDef<NumberSystemDisplayRule>),
      // The helper of the numbered element defines it.
      Row(referenceOption)
          .shownAs(&Self::getReferenceOption)
          .storedBy(&Self::setReferenceOption)
          .listedIf([](const Self& numbers) { return !numbers.isDummy(); }),
      Row(referenceOffset)
          .shownAs(&Self::getReferenceOffset)
          .storedBy(&Self::setReferenceOffset)
          .definedAs<ParamDefValue>(SpecTypeId::SheetLength, AllowedValues::Any),
      Row(justifyOption)
          .shownAs(&Self::getJustifyOption)
          .storedBy(&Self::setJustifyOption)
          .definedBy(makeEnumParamDef<NumberSystemJustify>),
      Row(justifyOffset)
          .shownAs(&Self::getJustifyOffset)
          .storedBy(&Self::setJustifyOffset)
          .definedAs<ParamDefValue>(SpecTypeId::SheetLength, AllowedValues::Any),
      Row(orientation)
          .shownAs(&Self::getNumberSystemOrientation)
          .storedBy(&Self::setNumberSystemOrientation)
          .definedBy(defineNumberOrientation),
      Row(numberSize)
          .shownAs(&Self::getNumberSize)
          .storedBy(&Self::setNumberSize)
          .definedAs<ParamDefValue>(SpecTypeId::SheetLength, AllowedValues::Positive),
  };
  return table;
}

// Feeds the definitions from the same rows that later read and write the values, so the two cannot
// disagree about an id.
const ParamTableInit numberSystemParameters([](ParamTable& table) { numberSystemProperties().addDefinitions(table); });

// The base level counts even when the stairs has no instances at all. Creation and hasLostItsPlace
// share this test, so a level accepted at creation is not rejected later unless the stairs itself
// has changed.
bool standsOnLevel(const StairsElement& stairs, ElementId levelId) {
  return levelId == stairs.getBaseLevelId() || stairs.getLevelsOfInstances().contains(levelId);
}

// Gives null with a warning if the host is not a run or the run has no stairs. Both callers take
// null as "no answer" and return an empty or zero result.
const StairsElement* findNumberedStairs(const NumberSystem& numbers) {
  const auto* run = as<StairsRun>(numbers.getConstNumberedElement());
  if (!run) return warnAnd<const StairsElement*>("This is not a StairsRun.", nullptr);
  return run->getStairs() ? run->getStairs() : warnAnd<const StairsElement*>("This is not a StairsElement.", nullptr);
}

// The operation comes from the public method, so the error is reported under that method and not
// under this function. The argument name is passed in as well, because callers name the host
// differently: numberedElementId, hostElementId or hostId.
void checkNumberedHost(const FunctionId& operation, const ADocument* document, const HostOrLinkElementId& host,
                       const char* argument) {
  checks(operation).that(NumberSystem::isValidHostId(document, host), argument,
                         AString::format("%s is not valid as a host for NumberSystem (only StairsRun elements are "
                                         "permitted in this release).",
                                         argument));
}

// Shared by the three create methods. The view is tested before the host, so when both are wrong
// the complaint is about the view.
void checkViewAndHost(const FunctionId& operation, const ADocument* document, ElementId viewId,
                      const HostOrLinkElementId& host, const char* argument) {
  checks(operation).that(NumberSystem::isValidViewId(document, viewId), "viewId",
                         "viewId is not valid for placement of a NumberSystem (only floor plan views and elevation "
                         "views are permitted).");
  checkNumberedHost(operation, document, host, argument);
}

// Passes no level, so numbers of this run in the view on whatever level count as a clash. The
// create method that takes a level does not use this test, since it allows one number system per
// level.
void checkNotNumbered(const FunctionId& operation, const ADocument* document, ElementId viewId,
                      const HostOrLinkElementId& host) {
  checks(operation).that(NumberSystem::doesntExistNumberSystemOnHostInView(document, host, viewId), "numberedElementId",
                         "The numberedElementId already has a NumberSystem.");
}

// Last step of each create method. The option is set while the object is still outside the
// document, so it enters complete. Ownership goes along with the move; the returned pointer does
// not own the element.
NumberSystem* addNumberSystem(ADocument& document, Owner<NumberSystem> numbers, int referenceOption) {
  numbers->setReferenceOption(referenceOption);
  return addAnnotation(document, std::move(numbers), "NumberSystem fails to add to ADocument!");
}

// On an instance of a multistory stairs the host is the run within that instance.
class NumberSystemHostedHelper : public HostedHelper {
 public:
  using HostedHelper::HostedHelper;
  // There are three outcomes. A stairs without instances gives the run itself; a stairs with an
  // instance on the placement level gives a path through the stairs into that instance; a missing
  // stairs, instance or run tag gives an empty list, meaning no host.
  Arr<Pick> getHostPicks() const override {
    const auto& numbers = static_cast<const NumberSystem&>(*getElement());
    const StairsElement* stairs = findNumberedStairs(numbers);
    if (!stairs) return {};
    const ElementId runId = numbers.getConstNumberedElement()->getId();
    // Without instances there is only one copy of the run, so the placement level plays no part
    // here.
    if (stairs->getNumberOfInstances() == 0) return returnIdAsPicks(numbers.getNumberedElementId());
    // A negative tag means that no instance stands on the level. That can follow from an edit of
    // the stairs, so it ends quietly, while a run missing from an existing instance is worth a
    // warning.
    const int instanceTag = stairs->getGTagOfInstanceOnLevel(numbers.getPlacementLevelId().getOwnId());
    if (instanceTag < 0) return {};
    const int runTag = stairs->getComponentGInstanceTag(instanceTag, runId);
    if (runTag == -1) return warnAnd("Can't find component index of the run.", Arr<Pick>());
    // The path has to start at the stairs, because the tags added below are counted from there and
    // not from the run. Taking element 0 relies on returnIdAsPicks giving at least one pick for an
    // id.
    Pick pick = returnIdAsPicks(numbers.getNumberedElementId().withOwnId(stairs->getId()))[0];
    // The tags go from the outside in, so the order matters. With instance tag 3 and run tag 5 the
    // path reads 3, 5, and the subelement is 3, the instance and not the run.
    pick.pushTag(instanceTag);
    pick.setSubelement(instanceTag);
    pick.pushTag(runTag);
    return {pick};
  }
};
// Registers the helper for the runtime class of NumberSystem. Nothing refers to this object by
// name; its construction is what counts.
const HelperImpl::HelperFactory<NumberSystemHostedHelper, HostedHelper::FactorySlot> hostedNumbersFactory(
    NumberSystem::s_GetARunTimeClass());

using NumberSystemRegenHelper = AnnotationRegenHelper<NumberSystem, &NumberSystem::getNumberedElementId>;

// Moves pasted numbers from placeholder parents to the real run and level, and refuses them where
// they would double existing ones.
class NumberSystemPasteHelper : public AnnotationPasteHelper<NumberSystem, &NumberSystem::getNumberedElementId> {
 public:
  using AnnotationPasteHelper::AnnotationPasteHelper;
  // The order is run, level, then the test for doubles. The last step compares final values, so it
  // must not move ahead of the other two.
  Err replaceDummyParents(ADocument* document, const ElementIdSet& dummies, const FindNewHostArgs* args) override {
    NumberSystem& numbers = getAnnotation();
    // The new run is taken only if it has no numbers yet in the owner view, on whatever level.
    // Otherwise the old host id stays in place.
    if (const auto run = findReplacement(numbers.getNumberedElementId(), dummies, args);
        run && NumberSystem::doesntExistNumberSystemOnHostInView(document, *run, numbers.getOwnerDBViewId()))
      numbers.setNumberedElementId(*run);
    // The level is replaced on its own, whether or not the run was.
    if (const auto level = findReplacement(numbers.getPlacementLevelId(), dummies, args))
      numbers.setPlacementLevelId(*level);
    // Another number system counts as a double here only if its level matches as well. The lambda
    // reads the level through a reference, so it sees the one just set above.
    return refuseIfDoubled(
        [&](const NumberSystem& other) { return other.getPlacementLevelId() == numbers.getPlacementLevelId(); });
  }
};

}  // namespace

// -- Creation

NumberSystem::NumberSystem(const ControlledDocAccess& access, ElementId viewId,
                           const HostOrLinkElementId& numberedElementId, const HostOrLinkElementId& placementLevelId)
    : Element(access), m_placementLevelHostOrLinkElementId(placementLevelId), m_numberedElementId(numberedElementId) {
  // An id that names no view leaves the owner view unset instead of failing. The create methods
  // have already refused such ids before they get here.
  if (getOther<DBView>(viewId)) setOwnerDBView(viewId);
}

NumberSystem* NumberSystem::create(ADocument* document, ElementId viewId, const HostOrLinkElementId& numberedElementId,
                                   const Pick& referenceCurve) {
  // The order carries meaning: the null test comes before anything that uses the document, and the
  // host test before isValidReferenceCurve, which treats a bad host as an error of its own under
  // another argument name.
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .by(checkViewAndHost, document, viewId, numberedElementId, "numberedElementId")
      .that(isValidReferenceCurve(document, numberedElementId, referenceCurve), "referenceCurve",
            "The referenceCurve is not valid for NumberSystem on numberedElementId.")
      .by(checkNotNumbered, document, viewId, numberedElementId);
  // The helper is used without a null test because checkViewAndHost has passed: a host is valid
  // only if a helper can be made for it. The placement level stays empty.
  return addNumberSystem(*document, makeOwner<NumberSystem>(document, viewId, numberedElementId, HostOrLinkElementId()),
                         createHelper(document, numberedElementId)->getReferenceOptionFromPick(referenceCurve));
}

NumberSystem* NumberSystem::create(ADocument* document, ElementId viewId, const HostOrLinkElementId& hostElementId,
                                   StairsNumberSystemReferenceOption::Enum referenceOption,
                                   const HostOrLinkElementId& placementLevelId) {
  // The test for existing numbers includes the level, so one run may be numbered several times in
  // a view. With instances on levels A and B, numbers on A do not block numbers on B, but a second
  // set on B is refused.
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .inEnum<StairsNumberSystemReferenceOption>(referenceOption, "referenceOption")
      .by(checkViewAndHost, document, viewId, hostElementId, "hostElementId")
      .that(isValidPlacementLevel(document, hostElementId, placementLevelId), "placementLevelId",
            "The placementLevelId is not one of the stairs base levels.")
      .that(doesntExistNumberSystemOnHostInView(document, hostElementId, viewId, placementLevelId), "hostElementId",
            "The hostElementId already has a number system.");
  return addNumberSystem(*document, makeOwner<NumberSystem>(document, viewId, hostElementId, placementLevelId),
                         referenceOption);
}

NumberSystem* NumberSystem::create(ADocument* document, ElementId viewId, const HostOrLinkElementId& numberedElementId,
                                   bool isDummy, bool isTransient) {
  // No reference line is asked for or checked, since this form starts without one.
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .by(checkViewAndHost, document, viewId, numberedElementId, "numberedElementId")
      .by(checkNotNumbered, document, viewId, numberedElementId);
  auto numbers = makeOwner<NumberSystem>(document, viewId, numberedElementId, HostOrLinkElementId());
  numbers->setDummy(isDummy);
  // Must happen before addNumberSystem, which hands the object to the document.
  if (isTransient) numbers->setTransientBeforeAddingToDocument();
  // The -1 stands for "no line yet"; a later setReferenceOption or setReferencePick supplies the
  // real one.
  return addNumberSystem(*document, std::move(numbers), -1);
}

// -- Conditions

Owner<NumberSystemHelper> NumberSystem::createHelper(const ControlledConstDocAccess& access,
                                                     const HostOrLinkElementId& host) {
  // Looks the host up in the document it belongs to, which may be a linked one. The result is null
  // for a host that no helper fits, so callers have to test it unless the host was validated
  // before.
  return NumberSystemHelper::createHelper(getElementFromCorrectDocument(access, host));
}

Arr<NumberSystem*> NumberSystem::findNumberSystemsOf(const ADocument& document, const HostOrLinkElementId& host) {
  return findAnnotationsOf<NumberSystem, &NumberSystem::getNumberedElementId>(document, host);
}

// Leaving out placementLevelId and passing an empty HostOrLinkElementId are different questions.
// The first matches numbers on whatever level; the second matches only numbers that have no level.
bool NumberSystem::doesntExistNumberSystemOnHostInView(const ADocument* document, const HostOrLinkElementId& host,
                                                       ElementId viewId,
                                                       const std::optional<HostOrLinkElementId>& placementLevelId) {
  checks(FUNCTION_ID).notNull(document, "document");
  return std::ranges::none_of(findNumberSystemsOf(*document, host), [&](const NumberSystem* numbers) {
    return annotatesView(*numbers, viewId) &&
           (!placementLevelId || numbers->getPlacementLevelId() == *placementLevelId);
  });
}

// An id that is not a view gives false, not an error; only a null document is an error.
bool NumberSystem::isValidViewId(const ADocument* document, ElementId viewId) {
  checks(FUNCTION_ID).notNull(document, "document");
  const auto* view = document->get<DBView>(viewId);
  return view && (view->getKind() == DBViewKind::FloorPlan || view->getKind() == DBViewKind::Section);
}

// The test is whether a helper can be made. Code that has passed it may use the result of
// createHelper for the same host directly.
bool NumberSystem::isValidHostId(const ADocument* document, const HostOrLinkElementId& host) {
  checks(FUNCTION_ID).notNull(document, "document");
  return createHelper(document, host) != nullptr;
}

bool NumberSystem::isValidPlacementLevel(const ADocument* document, const HostOrLinkElementId& host,
                                         const HostOrLinkElementId& placementLevelId) {
  checks(FUNCTION_ID).notNull(document, "document");
  const auto* run = as<StairsRun>(getElementFromCorrectDocument(document, host));
  // An empty level is refused here, although a NumberSystem may have none. The create method that
  // takes a level is meant for a definite instance, so it needs a real one.
  if (!run || placementLevelId == HostOrLinkElementId()) return false;
  if (!run->getStairs()) return warnAnd("Where is the owner stairs?", false);
  return standsOnLevel(*run->getStairs(), placementLevelId.getOwnId());
}

bool NumberSystem::isValidReferenceCurve(const ADocument* document, const HostOrLinkElementId& hostId,
                                         const Pick& pick) {
  // A bad host is an error, while a pick that does not fit a good host is just false. The host
  // test also guarantees the helper used on the next line.
  checks(FUNCTION_ID).notNull(document, "document").by(checkNumberedHost, document, hostId, "hostId");
  return createHelper(document, hostId)->isValidReference(pick);
}

// Numbers can line up along each of the lines of a run.
bool NumberSystem::isValidReferenceOption(StairsNumberSystemReferenceOption::Enum referenceOption) {
  // A value outside the enumeration fails the check; each value inside it passes, without a look
  // at a particular run.
  checks(FUNCTION_ID).inEnum<StairsNumberSystemReferenceOption>(referenceOption, "referenceOption");
  return true;
}

// -- What it numbers

const Element* NumberSystem::getConstNumberedElement() const {
  return getElementFromCorrectDocument(getDocAccess(), m_numberedElementId);
}

// Turns the tag type into the id under which the helper finds nosing curves and their numbers. A
// type other than riser or tread gives the invalid id.
ElementId NumberSystem::getNumberParameterId() const {
  return m_tagType == NumberSystemTagType::Riser   ? ElementId(NumberParameter::riser)
         : m_tagType == NumberSystemTagType::Tread ? ElementId(NumberParameter::tread)
                                                   : invalidElementId;
}

// Difference of two level elevations. With the base level at 10 and the placement level at 34 the
// offset is 24; a placement level below the base gives a negative value.
double NumberSystem::getVerticalOffsetInMS() const {
  const auto* level = as<Level>(getElementFromCorrectDocument(getDocAccess(), m_placementLevelHostOrLinkElementId));
  // The stairs is looked up only if there is a level. Numbers without one are normal and give 0
  // without the warnings of findNumberedStairs.
  const StairsElement* stairs = level ? findNumberedStairs(*this) : nullptr;
  if (!stairs) return 0;
  // Looked up through the stairs and not through this element, because the stairs may belong to a
  // linked document with its own ids.
  const auto* base = stairs->getOther<Level>(stairs->getBaseLevelId());
  return base ? level->getElevation() - base->getElevation() : warnAnd("Stairs has no base level.", 0.0);
}

// The number of the first riser or tread, as the helper counts it. Falls back to 1 with no helper,
// no items or an item without a number, so callers get a usable start in each case.
int NumberSystem::getStartNumber() const {
  const Owner<NumberSystemHelper> helper = createHelper();
  if (!helper) return 1;
  const Arr<GeomRef> items = helper->getNosingCurves(getNumberParameterId());
  if (items.empty()) return warnAnd("Fail to get geom refs", 1);
  return helper->getNumber(items.front(), getNumberParameterId()).value_or(1);
}

bool NumberSystem::satisfyDisplayRule(int number) const {
  switch (m_numberDisplayRule) {
    case NumberSystemDisplayRule::All:
      return true;
    case NumberSystemDisplayRule::Odd:
      // Compares with 0 and not with 1, because the remainder of a negative odd number is -1 in
      // C++: -3 % 2 is -1, which still counts as odd.
      return number % 2 != 0;
    case NumberSystemDisplayRule::Even:
      return number % 2 == 0;
    // Needs the actual items of the run, unlike the other rules, which look at the number alone.
    // If the items are numbered 5 to 12, only 5 and 12 pass.
    case NumberSystemDisplayRule::StartAndEnd: {
      const Owner<NumberSystemHelper> helper = createHelper();
      const ElementId kind = getNumberParameterId();
      const Arr<GeomRef> items = helper ? helper->getNosingCurves(kind) : Arr<GeomRef>();
      // The empty test guards front and back, and the helper too, since a missing helper yields an
      // empty list. An item without a number gives an empty optional, which equals no int.
      return !items.empty() &&
             (helper->getNumber(items.front(), kind) == number || helper->getNumber(items.back(), kind) == number);
    }
  }
  // Reached only with a value that none of the cases covers; such numbers stay hidden.
  return warnAnd("Unsupported display rule.", false);
}

// -- Values

void NumberSystem::setTagType(NumberSystemTagType::Enum tagType) {
  checks(FUNCTION_ID).inEnum<NumberSystemTagType>(tagType, "tagType");
  setField(m_tagType, tagType, AtomKind::parameter, NumberSystemParameter::tagType);
}

void NumberSystem::setNumberDisplayRule(NumberSystemDisplayRule::Enum numberDisplayRule) {
  checks(FUNCTION_ID).inEnum<NumberSystemDisplayRule>(numberDisplayRule, "numberDisplayRule");
  setField(m_numberDisplayRule, numberDisplayRule, AtomKind::parameter, NumberSystemParameter::displayRule);
}

// Null if the host has no helper. The stored option goes to the helper as it is, including -1.
Owner<Pick> NumberSystem::getReferencePick() const {
  const Owner<NumberSystemHelper> helper = createHelper();
  return helper ? helper->getReference(m_referenceOption) : nullptr;
}

bool NumberSystem::isValidReferencePick(const Pick& pick) const {
  const Owner<NumberSystemHelper> helper = createHelper();
  return helper && helper->isValidReference(pick);
}

// Takes a plain int without a check, because creation without a line has to store -1.
// setReferencePick is the way in that validates.
void NumberSystem::setReferenceOption(int option) {
  setField(m_referenceOption, option, AtomKind::parameter, NumberSystemParameter::referenceOption);
}

void NumberSystem::setReferencePick(const Pick& referencePick) {
  checks(FUNCTION_ID)
      .that(isValidReferencePick(referencePick), "referencePick", "The referencePick is not a valid reference.");
  // The helper cannot be null here, since isValidReferencePick is false without one. The pick
  // itself is not kept, only the option derived from it.
  setReferenceOption(createHelper()->getReferenceOptionFromPick(referencePick));
}

void NumberSystem::setReferenceOffset(double referenceOffset) {
  checks(FUNCTION_ID).length(referenceOffset, "referenceOffset");
  setField(m_referenceOffset, referenceOffset, AtomKind::parameter, NumberSystemParameter::referenceOffset);
}

void NumberSystem::setJustifyOption(NumberSystemJustifyOption::Enum justifyOption) {
  checks(FUNCTION_ID).inEnum<NumberSystemJustifyOption>(justifyOption, "justifyOption");
  setField(m_justifyOption, justifyOption, AtomKind::parameter, NumberSystemParameter::justifyOption);
}

void NumberSystem::setJustifyOffset(double justifyOffset) {
  checks(FUNCTION_ID).length(justifyOffset, "justifyOffset");
  setField(m_justifyOffset, justifyOffset, AtomKind::parameter, NumberSystemParameter::justifyOffset);
}

void NumberSystem::setNumberSize(double size) {
  setField(m_numberSize, size, AtomKind::parameter, NumberSystemParameter::numberSize);
}

bool NumberSystem::isNotModel(TagOrientation::Enum orientation) const {
  checks(FUNCTION_ID).inEnum<TagOrientation>(orientation, "orientation");
  return orientation != TagOrientation::AnyModelDirection;
}

void NumberSystem::setNumberSystemOrientation(TagOrientation::Enum orientation) {
  // AnyModelDirection belongs to the enumeration, so it passes the first check and needs the
  // second, which reports it with an exception type of its own.
  checks(FUNCTION_ID)
      .inEnum<TagOrientation>(orientation, "orientation")
      .that<ArgumentOutOfRangeException>(isNotModel(orientation), "orientation",
                                         "Orientation AnyModelDirection is not supported");
  setField(m_numberSystemOrientation, orientation, AtomKind::parameter, NumberSystemParameter::orientation);
}

// -- Parameters

void NumberSystem::listParams(Arr<ElementId>& ids) const {
  Element::listParams(ids);
  // Drops one parameter that Element lists. It runs before the own rows are added, so it touches
  // only inherited entries.
  std::erase(ids, ElementId(-1007003));
  numberSystemProperties().list(*this, ids);
}

// The own table is asked first. An empty result means that the id is not handled there, and
// Element gets its turn.
Owner<ParameterValue> NumberSystem::getParameterValueImpl(ElementId id) const {
  Owner<ParameterValue> value = numberSystemProperties().read(*this, id);
  return value ? std::move(value) : Element::getParameterValueImpl(id);
}

Err NumberSystem::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  const std::optional<Err> written = numberSystemProperties().write(*this, id, value);
  // An empty optional means that the table does not know the id. A known id whose write failed
  // returns its error here and is not tried again by Element.
  return written ? *written : Element::setParameterValueImpl(id, value);
}

// -- What the host asks

bool NumberSystem::hasLostItsPlace() const {
  const auto* run = as<StairsRun>(getConstNumberedElement());
  // A host that is missing or is no run is not judged here. Numbers depend strongly on their host,
  // so its deletion is handled by addDeletionParents.
  if (!run) return false;
  if (!run->getStairs()) return warnAnd("Where is the stairs?", true);
  const ElementId levelId = m_placementLevelHostOrLinkElementId.getOwnId();
  // Numbers without a level cannot lose it. With one, they are lost as soon as it is neither the
  // base level nor the level of an instance.
  return levelId.isValid() && !standsOnLevel(*run->getStairs(), levelId);
}

// Does one of two jobs. With a list it only reports what this element depends on and changes
// nothing; with null it finishes the element and may ask for its deletion.
Err NumberSystem::finishOrGetParents(Arr<Atom>* parents) {
  if (parents) {
    parents->append({AtomKind::element, m_numberedElementId.id});
    // Finds the run only if that id is a run in this document. The multistory data of its stairs
    // is then a parent too, because a change in the set of levels can cost the numbers their
    // place.
    if (const auto* run = getOther<StairsRun>(m_numberedElementId.id))
      parents->append({StairsAtom::multistoryData, run->getStairsId()});
  } else if (!getDocument()) {
    return warnAnd("No document!");
  } else if (hasLostItsPlace()) {
    // Happens when the level was valid at creation but its instance has since gone from the
    // stairs.
    getDocument()->deleteUnlessMended(getId());
  }
  return Element::finishOrGetParents(parents);
}

void NumberSystem::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                      ElementIdSet* weak) const {
  // Either set may be null, so each is tested before use. The host goes into the strong set.
  if (strong) strong->insert(m_numberedElementId.id);
  // The level goes into the weak set, apart from the host, and an empty level is not added at all.
  if (const ElementId levelId = m_placementLevelHostOrLinkElementId.id; weak && levelId.isValid())
    weak->insert(levelId);
  Element::addDeletionParents(args, strong, sets, weak);
}

PasteHelper* NumberSystem::getPasteHelper() { return keepHelper<NumberSystemPasteHelper>(); }
RegenHelper* NumberSystem::getRegenHelper() { return keepHelper<NumberSystemRegenHelper>(); }
