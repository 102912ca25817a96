/*
 * Describes the rail settings in one table of rows, from which the stored fields and the parameter
 * definitions are taken, and builds, checks and changes rail types around it. The place of the
 * rail is held in m_offset alone: hand clearance and projection are worked out from it and the
 * profile's width, and setting either one writes m_offset back. A fillet radius entered as a
 * parameter may switch the join, while the ForAPI setters refuse what does not fit. Parameter
 * changes that shape the path are passed on to rails being sketched.
 */
#include "railing/type/ContinuousRailType.h"

#include "Sorvik/FamilySymbol.h"
#include "Sorvik/FamilySymbolLists.h"
#include "Tarvek/ADumpContext.h"
#include "frame/AtomKinds.h"
#include "frame/DocumentTypes.h"
#include "frame/StairsParamDefSystemType.h"
#include "frame/Warn.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/element/StairsValidation.h"
#include "sweep/ProfileLoops.h"

// The stored fields come from the property table, so a new member is saved only once it has a row
// with TYPE_FIELD there.
RUNTIME_CLASS_IMPL(ContinuousRailType, 2, propertyTable().storedFields())

// -- Properties

const TypeProperties& ContinuousRailType::propertyTable() {
  using Row = Property<ContinuousRailType>;
  using Self = ContinuousRailType;
  using Reference = TypeProperty::Reference;
  namespace Id = RailTypeParameter;
  // The profile row has two tests with a message each: this one turns away ids of elements that do
  // not exist, the next one elements that cannot serve as a rail profile. None has to pass,
  // because a rail without a profile is drawn as a square.
  static constexpr auto existsOrIsNone = [](const Self& type, ElementId id) {
    return StairsValidation::isElementValidAllowNone(&type, id);
  };
  // Both ends follow the same rules and differ only in parameter and field. Losing the termination
  // element clears the field and keeps the rail type, unlike the profile, which takes the type
  // with it.
  const auto termination = [](std::int64_t id, TypeField<Self, ElementId> field) {
    return Row(id, field)
        .refersTo(Reference::Cleared)
        .definedAs<StairsParamDefSystemType>(TypeKinds::railTermination.category, true);
  };
  // Built on the first call, which matters because static initialisers here and in the hand rail's
  // source call propertyTable(), and their order across source files is not fixed. Hand clearance
  // and projection have no TYPE_FIELD: they go through getters and setters that work on m_offset.
  // The last row is the reverse, a stored field without a parameter.
  static const TypeProperties table{
      Row(Id::defaultJoin, TYPE_FIELD(m_defaultContinuousRailJoinType))
          .oneOf<RailTypeDefaultJoinOption>("defaultContinuousRailJoinType"),
      Row(Id::filletRadius, TYPE_FIELD(m_filletRadius))
          .storedBy(&Self::storeFilletRadius)
          .modifiableIf(&Self::isFilletJoinForAPI)
          .length(AllowedValues::NotNegative),
      Row(Id::handClearance)
          .shownAs(&Self::getHandClearance)
          .storedBy(&Self::setHandClearance)
          .length(AllowedValues::Any),
      Row(Id::profile, TYPE_FIELD(m_profileId))
          .acceptsIf(existsOrIsNone, "profileId", "The profileId is neither a valid element id nor invalidElementId.")
          .acceptsIf(&Self::isValidContinuousRailProfile, "profileId",
                     "The profileId is not a valid profile symbol for continuous rail.")
          .refersTo(Reference::DiesWith)
          .definedAs<ParamDefProfileFamily>(ResourceId{"IDS_DEFAULT", 10544}, true, ParamDefProfileFamily::Rail),
      Row(Id::projection)
          .shownAs(&Self::getProjection)
          .storedBy(&Self::setProjection)
          .notModifiable()
          .length(AllowedValues::Any),
      Row(Id::transition, TYPE_FIELD(m_transitionType)).oneOf<RailTransitionOption>("transitionType"),
      termination(Id::beginningTermination, TYPE_FIELD(m_beginningTermination)),
      termination(Id::endTermination, TYPE_FIELD(m_endTermination)),
      Row(Id::beginningExtensionStyle, TYPE_FIELD(m_beginningAttachment))
          .oneOf<RailExtensionStyle>("beginningAttachment"),
      Row(Id::startExtensionLength, TYPE_FIELD(m_startExtensionLength))
          .within(&Checks::nonnegativeLength, "startExtensionLength")
          .length(AllowedValues::NotNegative),
      Row(Id::plusOneTreadDepth, TYPE_FIELD(m_plusOneTreadDepth)).yesNo(),
      Row(Id::endExtensionStyle, TYPE_FIELD(m_endAttachment)).oneOf<RailExtensionStyle>("endAttachment"),
      Row(Id::endExtensionLength, TYPE_FIELD(m_endExtensionLength))
          .within(&Checks::nonnegativeLength, "endExtensionLength")
          .length(AllowedValues::NotNegative),
      Row(Id::material, TYPE_FIELD(m_materialId)).definedAs<ParamDefMaterialBrowse>(),
      Row(TYPE_FIELD(m_offset)),
  };
  return table;
}

static const ParamTableInit railTypeParameters([](ParamTable& table) {
  ContinuousRailType::propertyTable().addDefinitions(table);
});

// -- Creation

void ContinuousRailType::checkValues(const FunctionId& operation, const Values& values) {
  // Only the enumerations are tested here, as a cast can put a number into them that has no
  // enumerator. The caller hands in its own function id, so the error carries the name of the
  // operation that was called.
  checks(operation)
      .inEnum<RailExtensionStyle>(values.beginningAttachment, "beginningAttachment")
      .inEnum<RailExtensionStyle>(values.endAttachment, "endAttachment")
      .inEnum<RailTransitionOption>(values.transitionType, "transitionType")
      .inEnum<RailTypeDefaultJoinOption>(values.defaultJoinType, "defaultJoinType");
}

ContinuousRailType::ContinuousRailType(const ControlledDocAccess& access, const Values& values)
    : TypeWithProperties(access),
      m_filletRadius(values.filletRadius),
      m_startExtensionLength(values.startExtensionLength),
      m_endExtensionLength(values.endExtensionLength),
      m_profileId(values.profileId),
      m_beginningTermination(values.beginningTermination),
      m_endTermination(values.endTermination),
      m_materialId(values.materialId),
      m_beginningAttachment(values.beginningAttachment),
      m_endAttachment(values.endAttachment),
      m_transitionType(values.transitionType),
      m_defaultContinuousRailJoinType(values.defaultJoinType) {
  // Runs after the initialisers, but an exception from here still means that no object comes into
  // being.
  checkValues(FUNCTION_ID, values);
  // The stored value is the distance to the middle of the profile, so half the width is added to
  // the clearance. With a profile 1/6 wide and a clearance of 0.125, m_offset is 0.0833 + 0.125 =
  // 0.2083; getHandClearance() then gives 0.125 back and getProjection() gives 0.2917. Without a
  // profile symbol the offset stays 0 and the clearance is dropped.
  if (getOther<FamilySymbol>(m_profileId))
    m_offset = getWidthOfProfileSymbol(access, m_profileId) / 2 + values.handClearance;
}

void ContinuousRailType::addDefaultType(ADocument& document, const TypeKind& kind,
                                        const std::function<ContinuousRailType*(ElementId)>& create) {
  // A document that already has a type of this kind is left alone, so calling this again adds
  // nothing.
  if (document.isFamilyOwned() || !trackTypes(&document, kind) || !getTrackedTypes(&document, kind).empty()) return;
  const Arr<ElementId> profiles = getProfileFamSymbolIds(&document, ParamDefProfileFamily::Rail);
  // postDocAdd() comes after creation and is skipped when create returns null. With no rail
  // profile in the document the type is still made, with invalidElementId as its profile.
  if (ContinuousRailType* type = create(profiles.empty() ? invalidElementId : profiles[0])) type->postDocAdd();
}

void ContinuousRailType::removeBadRailTypeInProject(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  if (pADoc->isFamilyOwned()) return;
  ElementIdSet bad;
  // The ids are gathered first and deleted after the loop, since deleting inside it would change
  // the collection being walked.
  for (const ContinuousRailType* type : pADoc->all<ContinuousRailType>())
    if (type->isInAFamily()) bad.insert(type->getId());
  pADoc->deleteElementsAndChildren(bad);
}

void ContinuousRailType::removeRailTypeInFamilies(ADocument* pADoc, const TypeKind& kind) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  // The mirror of addDefaultType: only a family document is touched, and there the tracked types
  // of the kind are removed with their children.
  if (pADoc->isFamilyOwned() && trackTypes(pADoc, kind)) pADoc->deleteElementsAndChildren(getTrackedTypes(pADoc, kind));
}

// -- Profile

Owner<CurveLoop> ContinuousRailType::getProfileLoop() const {
  // One sixth of a foot, which is two inches. This square stands in whenever the family yields no
  // loop, so callers get a loop to measure even without a profile.
  constexpr double side = 1.0 / 6;
  Owner<CurveLoop> loop = StairsRailingGeometryUtils::getProfileLoopFromProfileFamily(getDocAccess(), m_profileId);
  return loop ? std::move(loop) : StairsRailingGeometryUtils::makeRectangularProfileLoop(side, side);
}

// The loop belongs to a temporary that lasts until the end of this statement, so the width has to
// be read here and the pointer must not be kept.
double ContinuousRailType::getProfileWidth() const { return ProfileBounds::of(getProfileLoop().get()).width(); }

double ContinuousRailType::getWidthOfProfileSymbol(const ControlledDocAccess& access, ElementId id) {
  // Measures the symbol's first loop only. A missing symbol, or one without loops, gives 0,
  // whereas getProfileWidth() falls back to the square of 1/6.
  const auto* symbol = as<FamilySymbol>(access.getElement(id));
  return symbol && symbol->numProfileLoops() > 0 ? ProfileBounds::of(symbol->getProfileLoop(0)).width() : 0;
}

bool ContinuousRailType::isValidContinuousRailProfile(ElementId id) const {
  return StairsUtils::isValidProfile(getDocAccess(), id, true, ParamDefProfileFamily::Rail, true);
}

// Hand clearance and projection both end here, so whichever of them is set, the same offset atom
// is used for the change.
void ContinuousRailType::setOffset(double offset) { setField(m_offset, offset, RailTypeAtom::offset); }

void ContinuousRailType::setHandClearanceForAPI(double clearance) {
  // Checked as a length that may be negative, in line with AllowedValues::Any in the table; the
  // fillet radius below uses the stricter nonnegativeLength.
  checks(FUNCTION_ID).length(clearance, "clearance");
  setHandClearance(clearance);
}

// -- Corners and ends

void ContinuousRailType::storeFilletRadius(double radius) {
  // Reached from the parameter, where a radius entered for a mitered rail is taken as a wish for
  // fillets. Entering 0.5 with the join at Miter warns, sets the join to Fillet and stores 0.5, so
  // getBendRadius() goes from 0 to 0.5.
  if (!isFilletJoinForAPI()) {
    warn("Set fillet value when the join type is miter", 5);
    setDefaultContinuousRailJoinType(RailTypeDefaultJoinOption::Fillet);
  }
  setFilletRadius(radius);
}

void ContinuousRailType::setFilletRadiusForAPI(double filletRadius) {
  // Unlike storeFilletRadius, this never switches the join. The join is tested before the radius,
  // so a caller must set the join type to Fillet first, and a mitered rail answers with
  // InvalidOperationException.
  checks(FUNCTION_ID)
      .that<InvalidOperationException>(
          isFilletJoinForAPI(), "The join option of the rail is not fillet so the data being set is not applicable.")
      .nonnegativeLength(filletRadius, "filletRadius");
  setFilletRadius(filletRadius);
}

bool ContinuousRailType::isSymbolOfOrNone(ElementId id, ElementId category) const {
  // An id that is not a family symbol gives null here and is refused, except for invalidElementId,
  // which means none and passes. Hand rails use the same test for their supports with another
  // category.
  const auto* symbol = getOther<FamilySymbol>(id);
  return id == invalidElementId || (symbol && symbol->getCategoryId() == category);
}

bool ContinuousRailType::isValidTerminationSymbol(ElementId id) const {
  return isSymbolOfOrNone(id, TypeKinds::railTermination.category);
}

void ContinuousRailType::setTermination(const FunctionId& operation, ElementId& field, ElementId termination) {
  // The check comes before the write, so a refused id leaves the field as it was. The field is a
  // reference to one of this object's two terminations, which lets both ends share the code.
  checks(operation).that(isValidTerminationSymbol(termination), "termination",
                         "The termination is not a valid termination symbol for continuous rail.");
  put(field, termination);
}

void ContinuousRailType::setBeginningTerminationForAPI(ElementId termination) {
  setTermination(FUNCTION_ID, m_beginningTermination, termination);
}

void ContinuousRailType::setEndTerminationForAPI(ElementId termination) {
  setTermination(FUNCTION_ID, m_endTermination, termination);
}

// -- What the host asks

static bool shapesRailPath(const Atom& atom) {
  using namespace RailTypeParameter;
  // The parameters that change the line the rail follows: its corners, its profile and its
  // extensions. Material, transition and terminations are not among them, so changing those leaves
  // a sketch in progress alone. A parameter that comes to affect the path must be added here.
  constexpr std::int64_t parameters[] = {filletRadius,      RailParameter::joinOption, plusOneTreadDepth,
                                         profile,           beginningExtensionStyle,   startExtensionLength,
                                         endExtensionStyle, endExtensionLength};
  return atom.kind == AtomKind::parameter && std::ranges::count(parameters, atom.third) > 0;
}

// A rail whose path is being sketched starts anew when its type changes the path.
void ContinuousRailType::propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level) {
  // The base class handles the step in every case; the test below only adds to it.
  TypeWithProperties::propagateStep(fired, repository, flag, level);
  if (!flag && shapesRailPath(fired)) warnRailBeingSketched(repository);
}

void ContinuousRailType::getAllAtoms(Arr<Atom>& atoms) const {
  // The offset atom is the one setOffset uses. The base class appends its own atoms to the same
  // list, so an override in a derived type has to call this one.
  atoms.append({RailTypeAtom::offset, getId()});
  atoms.append({RailTypeAtom::railsReset, getId()});
  TypeWithProperties::getAllAtoms(atoms);
}

void ContinuousRailType::addComputedDataParents_(Arr<Atom>& atoms) const {
  // Clearance and projection read the profile's width afresh while m_offset stays as stored. If a
  // profile grows from 1/6 to 1/4 at an offset of 0.2083, the clearance falls from 0.125 to
  // 0.0833, so computed data must follow the profile element.
  atoms.append({AtomKind::allOfElement, m_profileId, 2});
}

void ContinuousRailType::dumpElem(ADumpContext& context) const {
  TypeWithProperties::dumpElem(context);
  context.print("Fillet Radius: %f\n", m_filletRadius);
  context.print("Offset: %f\n", m_offset);
  // The two extension lines carry the same label and are told apart by order: start first, then
  // end.
  context.print("Extension Length: %f\n", m_startExtensionLength);
  context.print("Extension Length: %f\n", m_endExtensionLength);
  context.print("Profile: %I64d\n", m_profileId);
  context.print("Beginning Termination: %I64d\n", m_beginningTermination);
  context.print("End Termination: %I64d\n", m_endTermination);
  context.print("Beginning Termination Attachment: %s\n", Enum::getText<RailExtensionStyle>(m_beginningAttachment));
  context.print("End Termination Attachment: %s\n", Enum::getText<RailExtensionStyle>(m_endAttachment));
  context.print("Material Id: %I64d\n", m_materialId);
}
