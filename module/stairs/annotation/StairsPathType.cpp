/*
 * Defines the element type that says how the walking line of a stairs is drawn, and creates,
 * upgrades and offers such types. One table ties each stored field to its checks and, where it has
 * one, its parameter; class registration, parameter definitions and the base class all read that
 * table, so a new field needs a row there to be stored. Creation fills the fields from the
 * direction and the document's default leader style, then looks for a better start symbol and a
 * text type. Placing a path goes through a preparer that carries the type and any values copied
 * from a model path.
 */
#include "stairs/annotation/StairsPathType.h"

#include "Pintal/TextElementAttributes.h"
#include "TolvaneDB/AUnits.h"
#include "TolvaneDB/AppInfo.h"
#include "TolvaneDB/SymbolIdMgrTable.h"
#include "Velkin/LeaderStyle.h"
#include "Velkin/ParamDefLeaderStyleCombo.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/DocumentTypes.h"
#include "frame/Warn.h"

// The class has no member m_showAllUpArrows; a stored value of that name goes to the upgrade
// method, which turns it into a direction.
RUNTIME_CLASS_IMPL(StairsPathType, 1, propertyTable().storedFields(),
                   detached("m_showAllUpArrows", &Self::upgrade_m_showAllUpArrows_))

namespace {
namespace PathTypeParameter {
constexpr std::int64_t fullStepArrow = -1006661, drawForEachRun = -1006628, lineShapeAtCorner = -1006624,
                       startFromRiser = -1006626, endAtRiser = -1006627;
}

// The table is a local static built on its first call, so it can be used here during static
// initialization.
const ParamTableInit pathTypeParameters([](ParamTable& table) {
  StairsPathType::propertyTable().addDefinitions(table);
});
const SymbolIdMgrTableInit pathTypeNames(TypeKinds::stairsPath.group, "StairsPathTypeId",
                                         {"String_Tolvane_StairsPathTypes", 7083},
                                         StairsPathType::s_GetARunTimeClass());
}  // namespace

const TypeProperties& StairsPathType::propertyTable() {
  using Row = Property<StairsPathType>;
  using Self = StairsPathType;
  namespace Id = PathTypeParameter;
  // The check is a method of the type, since whether an id names a leader style depends on the
  // document the type is in. The invalid id passes too.
  const auto symbol = [](std::int64_t id, TypeField<Self, ElementId> field, const char* argument, const char* refusal) {
    return Row(id, field)
        .acceptsIf(&Self::isValidStartEndType, argument, refusal)
        .definedAs<ParamDefLeaderStyleCombo>();
  };
  const auto onPaper = [](std::int64_t id, TypeField<Self, double> field, const char* argument) {
    return Row(id, field)
        .within(&Checks::nonnegativeLength, argument)
        .definedAs<ParamDefValue>(SpecTypeId::SheetLength, AllowedValues::NotNegative);
  };
  const auto ifFixedUp = [](std::int64_t id, TypeField<Self, bool> field) {
    return Row(id, field)
        .applicableIf(&Self::isFixedUpDirection,
                      "The StairsPathType is not fixed up direction so the data being set is not applicable.")
        .listedIf(&Self::isFixedUpDirection)
        .yesNo();
  };
  // The arrow flag is shown through its getter, so a stored yes reads as no while the arrowhead is
  // not an arrow. The corner shape can be set on an automatic type whatever m_drawForEachRun says,
  // but is listed by that flag alone. The direction has no parameter id; its row serves storage.
  static const TypeProperties table{
      symbol(-1006622, TYPE_FIELD(m_startSymbolTypeId), "startSymbolTypeId",
             "The startSymbolTypeId is not a valid start symbol or arrowhead type."),
      onPaper(-1006660, TYPE_FIELD(m_startExtension), "startExtension"),
      symbol(-1006623, TYPE_FIELD(m_arrowheadTypeId), "arrowheadTypeId",
             "The arrowheadTypeId is not a valid start symbol or arrowhead type."),
      Row(Id::fullStepArrow, TYPE_FIELD(m_fullStepArrow))
          .shownAs(&Self::getFullStepArrow)
          .listedIf(&Self::isArrowheadTypeAnArrow)
          .yesNo(),
      ifFixedUp(Id::drawForEachRun, TYPE_FIELD(m_drawForEachRun)),
      Row(Id::lineShapeAtCorner, TYPE_FIELD(m_lineShapeAtCorner))
          .oneOf<LineShape>("lineShapeAtCorner")
          .applicableIf(&Self::canSetLineShapeAtCorner,
                        "The path is drawn for each run so the data being set is not applicable.")
          .listedIf([](const Self& type) { return !type.m_drawForEachRun; }),
      onPaper(-1006625, TYPE_FIELD(m_distanceToCutMark), "distanceToCutMark"),
      ifFixedUp(Id::startFromRiser, TYPE_FIELD(m_startFromRiser)),
      ifFixedUp(Id::endAtRiser, TYPE_FIELD(m_endAtRiser)),
      Row(-1006630, TYPE_FIELD(m_showArrowheadToCutMark)).yesNo(),
      Row(-1006635, TYPE_FIELD(m_textTypeId)).definedAs<ParamDefTextType>(),
      Row(TYPE_FIELD(m_stairsPathDirection)),
  };
  return table;
}

// -- Creation

StairsPathType::StairsPathType(const ControlledDocAccess& access, StairsPathDirection::Enum direction)
    : TypeWithProperties(access), m_stairsPathDirection(direction) {
  // The initializer list has already set the direction that is read here. An AlwaysUp type starts
  // with all three flags true, an AutomaticUpDown one with all three false, because the table lets
  // them be set only for a fixed up path.
  m_drawForEachRun = m_startFromRiser = m_endAtRiser = isFixedUpDirection();
  if (const ADocument* document = access.getDocument())
    m_startSymbolTypeId = m_arrowheadTypeId = getSymbolIdMgr(document)->getDefaultElementTypeId(LeaderStyle::typeGroup);
}

StairsPathType* StairsPathType::create(ADocument* document, StairsPathDirection::Enum direction) {
  checks(FUNCTION_ID).inEnum<StairsPathDirection>(direction, "direction");
  auto* type = createType<StairsPathType>(document, {"String_Ascendra_StairsPathType", 6123}, direction);
  if (!type) return nullptr;
  type->postDocAdd();
  const Arr<LeaderStyle*> styles = document->all<LeaderStyle>();
  // The first leader style with an unfilled dot becomes the start symbol. If there is none, the
  // default leader style from the constructor stays.
  const auto openDot = std::ranges::find_if(styles, [](const LeaderStyle* style) {
    return style->getTickType() == TickType::dot && !style->getArrowFilled();
  });
  if (openDot != styles.end()) type->setStartSymbolTypeId((*openDot)->getId());
  type->setTextTypeId(findDefaultTextTypeId(document));
  return type;
}

void StairsPathType::addDefaultStairsPathTypes(ADocument* document) {
  if (!document || !getOrCreateElementTracking(document, AppInfoType::elementTracking))
    return warn("Cannot get ElementTracking AppInfo in the ADocument!");
  // The order matters: the types are asked for only once tracking them has succeeded. One existing
  // path type, of either direction, is enough for no new ones to be made.
  if (!trackTypes(document, TypeKinds::stairsPath) || !getTrackedTypes(document, TypeKinds::stairsPath).empty()) return;
  create(document, StairsPathDirection::AlwaysUp);
  create(document, StairsPathDirection::AutomaticUpDown);
}

// Three grades, best last: the default text type, a type whose font has the wanted size, and one
// that also has the stock font, in upper or lower case. Only the last ends the search. Of the
// sized types A, B and C, B wins if it has the stock font; if none has it, each match replaces the
// one before and C is returned.
ElementId StairsPathType::findDefaultTextTypeId(const ADocument* document) {
  checks(FUNCTION_ID).notNull(document, "document");
  const double size = document->getAUnits_().getUniversalUnits_(0.0078125, 0.0025);
  ElementId found = getSymbolIdMgr(document)->getDefaultElementTypeId(TextElementAttributes::typeGroup);
  for (const TextElementAttributes* type : document->all<TextElementAttributes>()) {
    const FontElem* font = type->getFont();
    if (!font || !doublesAlmostEqual(font->getSize(), size)) continue;
    found = type->getId();
    if (font->getName().compareNoCase(stockFontFaceName) == 0) break;
  }
  return found;
}

void DLLAccess_AscendraDBImpl::resetStairsPathTypeTextTypes(ADocument* document) {
  const ElementId textTypeId = StairsPathType::findDefaultTextTypeId(document);
  for (StairsPathType* type : document->all<StairsPathType>()) type->setTextTypeId(textTypeId);
}

void StairsPathType::upgrade_m_showAllUpArrows_(const bool& showsAll, const ClassUpgradeContext&) {
  setStairsPathDirection(showsAll ? StairsPathDirection::AlwaysUp : StairsPathDirection::AutomaticUpDown);
}

// -- Values

void StairsPathType::setStairsPathDirection(StairsPathDirection::Enum stairsPathDirection) {
  checks(FUNCTION_ID).inEnum<StairsPathDirection>(stairsPathDirection, "stairsPathDirection");
  // Nothing here touches the flags for runs and risers, so a type turned from AlwaysUp to
  // AutomaticUpDown can still hold true in them.
  setField(m_stairsPathDirection, stairsPathDirection, AtomKind::element);
}

const LeaderStyle* StairsPathType::getStartSymbolLeaderStyle() const {
  return getOther<LeaderStyle>(m_startSymbolTypeId);
}
const LeaderStyle* StairsPathType::getArrowheadLeaderStyle() const { return getOther<LeaderStyle>(m_arrowheadTypeId); }

bool StairsPathType::isValidStartEndType(ElementId id) const {
  return id == invalidElementId || getOther<LeaderStyle>(id);
}

bool StairsPathType::isArrowheadTypeAnArrow() const {
  const LeaderStyle* style = getArrowheadLeaderStyle();
  return style && style->getTickType() == TickType::arrow;
}

// -- What the host asks

void StairsPathType::listParams(Arr<ElementId>& ids) const {
  ElementType::listParams(ids);
  listProperties(ids);
}

void StairsPathType::getAllAtoms(Arr<Atom>& atoms) const {
  using namespace PathTypeParameter;
  // These are the parameters whose rows carry a listing condition, so they can come and go with
  // the direction, the arrowhead or another flag.
  appendParameterAtoms(atoms, {fullStepArrow, drawForEachRun, lineShapeAtCorner, startFromRiser, endAtRiser});
  TypeWithProperties::getAllAtoms(atoms);
}

Err StairsPathType::finishOrGetParents(Arr<Atom>* parents) {
  // Any element may be named as the text type, also a path of this type, which would wait for itself.
  if (parents)
    for (ElementId id : {m_startSymbolTypeId, m_arrowheadTypeId, m_textTypeId})
      if (getOther<LeaderStyle>(id) || getOther<TextElementAttributes>(id)) parents->append({AtomKind::element, id});
  return TypeWithProperties::finishOrGetParents(parents);
}

std::optional<TypeWithProperties::Family> StairsPathType::getFamily() const {
  return Family{isFixedUpDirection() ? ResourceId{"String_Ascendra_FixedUpDirection", 6188}
                                     : ResourceId{"String_Ascendra_AutomaticUpDownDirection", 6189},
                140};
}

int StairsPathType::getCreateInstanceCommand(const ADocument*, Owner<InstancePreparer>& preparer) const {
  preparer = makeOwner<SIMPrepStairsPath>(getId());
  return SIMPrepStairsPath::command;
}

SIMPrepStairsPath::SIMPrepStairsPath(ElementId typeId, const Element* model)
    : InstancePreparer(TypeKinds::stairsPath.group, typeId) {
  // Without a model this list stays empty, so the loop that reads from the model does not run. A
  // parameter for which the model gives no value is left out of the set.
  Arr<ElementId> ids;
  if (model) model->addInstParamIdsToMatch(ids);
  for (ElementId id : ids)
    if (const Owner<ParameterValue> value = model->getParameterValue(id)) m_values.add(id, *value);
}

void SIMPrepStairsPath::setSIMDef(SymbolIdMgr* defaults) const {
  InstancePreparer::setSIMDef(defaults);
  if (defaults) defaults->setParamSet(StairsPathType::getParamSetKey_(), m_values);
}
