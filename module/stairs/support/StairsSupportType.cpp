/*
 * Describes a stairs support type through one static property table, from which the stored fields,
 * the parameter definitions and the rules for showing and changing values are drawn. Width and
 * total depth have two sources: the box of a family's profile while findProfileLoop finds a usable
 * loop, else the stored numbers. That choice is made anew on each call, so the stored numbers wait
 * unchanged behind a profile. Whether a type is a stringer or a carriage follows from its topside
 * alone, which also decides its family name and which types can replace it.
 */
#include "stairs/support/StairsSupportType.h"

#include "Orbisk/CurveLoop.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/ADumpContext.h"
#include "TolvaneDB/NamingHelper.h"
#include "TolvaneDB/SymbolIdMgrTable.h"
#include "frame/BuiltInParameters.h"
#include "frame/DocumentTypes.h"
#include "frame/Warn.h"

// The stored fields come from the property table, so a change to its rows can change what is saved
// as well as what is shown.
RUNTIME_CLASS_IMPL(StairsSupportType, 3, propertyTable().storedFields())

const TypeProperties& StairsSupportType::propertyTable() {
  using Row = Property<StairsSupportType>;
  using Self = StairsSupportType;
  using Reference = TypeProperty::Reference;
  // This governs the listing only; findProfileLoop does not ask for the topside.
  static constexpr auto isNotCarriage = [](const Self& type) {
    return type.m_topsideSurfaceType != StairsSupportTopsideSurfaceType::Open;
  };
  // While a profile gives the sizes, an edit would go to a stored field that getWidth and
  // getTotalDepth pass over, so both rows are then locked.
  static constexpr auto isRectangle = [](const Self& type) { return !type.hasCustomProfile(); };
  // As a local static the table is built on the first call, so whichever registration asks first
  // finds it complete.
  static const TypeProperties table{
      Row(SupportTypeParameter::sectionProfile, TYPE_FIELD(m_sectionProfileId))
          .refersTo(Reference::Cleared)
          .listedIf(isNotCarriage)
          .definedAs<ParamDefProfileFamily>(ResourceId{}, true, ParamDefProfileFamily::Stringer),
      Row(SupportTypeParameter::flipProfile, TYPE_FIELD(m_flipSectionProfile)).listedIf(isNotCarriage).yesNo(),
      Row(SupportTypeParameter::structuralDepthOnRun, TYPE_FIELD(m_structuralDepthOnRun))
          .length(AllowedValues::NotNegative),
      Row(SupportTypeParameter::structuralDepthOnLanding, TYPE_FIELD(m_structuralDepthOnLanding))
          .length(AllowedValues::NotNegative),
      Row(SupportTypeParameter::totalDepth, TYPE_FIELD(m_totalDepth))
          .shownAs(&Self::getTotalDepth)
          .modifiableIf(isRectangle)
          .length(AllowedValues::Positive),
      Row(SupportTypeParameter::width, TYPE_FIELD(m_width))
          .shownAs(&Self::getWidth)
          .modifiableIf(isRectangle)
          .length(AllowedValues::Positive),
      Row(SupportTypeParameter::material, TYPE_FIELD(m_materialId))
          .refersTo(Reference::Cleared)
          .definedAs<ParamDefMaterialBrowse>(),
      Row(SupportTypeParameter::topsideSurface, TYPE_FIELD(m_topsideSurfaceType))
          .oneOf<StairsSupportTopsideSurfaceType>("topsideSurfaceType")
          .notListed(),
      Row(-1151804, TYPE_FIELD(m_undersideSurfaceType))
          .oneOf<StairsUndersideSurfaceType>("undersideSurfaceType")
          .notListed(),
      Row(-1151805).notAnswered().length(AllowedValues::NotNegative),
  };
  return table;
}

namespace {

// These objects exist for what their constructors register when the module is loaded; no other
// code refers to them.
const ParamTableInit parameters([](ParamTable& table) { StairsSupportType::propertyTable().addDefinitions(table); });
const SymbolIdMgrTableInit typeNames(TypeKinds::support.group, "KBZ_StairsSupportType",
                                     {"String_Tolvane_StairsSupportType", 13768},
                                     StairsSupportType::s_GetARunTimeClass());
const HelperImpl::HelperFactory<ElementTypeNamingHelper, NamingHelper::FactorySlot> naming(
    StairsSupportType::s_GetARunTimeClass());

}  // namespace

// -- Section

const CurveLoop* StairsSupportType::findProfileLoop() const {
  // Null covers each reason not to use a profile: no such symbol, no loops, or a first loop that
  // is missing, open or invalid. The sizes then fall back to the stored rectangle. Loops after the
  // first are ignored.
  const auto* symbol = getOther<FamilySymbol>(m_sectionProfileId);
  if (!symbol || symbol->numProfileLoops() == 0) return nullptr;
  const CurveLoop* loop = symbol->getProfileLoop(0);
  return loop && !loop->isOpen() && loop->isValid() ? loop : nullptr;
}

// The caller gets a copy of its own and may move or flip it without touching the family's loop.
Owner<CurveLoop> StairsSupportType::getSupportProfileLoop() const {
  const CurveLoop* loop = findProfileLoop();
  return loop ? loop->copy() : nullptr;
}

bool StairsSupportType::hasCustomProfile() const { return findProfileLoop() != nullptr; }

static XYZ sizeOf(const CurveLoop& profile) {
  // Without a box both corners coincide, so width and depth come out as 0 and not as the stored
  // sizes.
  const Outline box = profile.computeBBox().value_or(Outline({}, {}));
  return box.getMax() - box.getMin();
}

// The section plane has y up, so depth is the y extent and width the x extent. A profile from
// (-0.1, -0.9) to (0.1, 0) is 0.9 deep and 0.2 wide.
double StairsSupportType::getTotalDepth() const {
  const CurveLoop* profile = findProfileLoop();
  return profile ? sizeOf(*profile).y : m_totalDepth;
}

double StairsSupportType::getWidth() const {
  const CurveLoop* profile = findProfileLoop();
  return profile ? sizeOf(*profile).x : m_width;
}

Owner<CurveLoop> StairsSupportType::getSupportDefProfileLoop(int justification) const {
  // With a width of 0.2 the rectangle spans -0.2 to 0 for 0, 0 to 0.2 for 1, and -0.1 to 0.1 for
  // other values. The stored sizes are used here even if there is a custom profile.
  const double left = justification == 0 ? -m_width : justification == 1 ? 0 : -m_width / 2;
  const double right = left + m_width;
  // The order of the corners fixes the curve ids: edge i runs from corner i to the next and gets
  // id i + 1, so the top must come first. The last edge wraps round to corner 0 and closes the
  // loop.
  const XYZ corners[] = {{right, 0, 0}, {left, 0, 0}, {left, -m_totalDepth, 0}, {right, -m_totalDepth, 0}};
  auto loop = makeOwner<CurveLoop>();
  for (int i = 0; i < 4; ++i) {
    auto edge = makeOwner<GLine>(corners[i], corners[(i + 1) % 4]);
    edge->setId(static_cast<CurveId>(i + 1));
    loop->append(std::move(edge));
  }
  loop->setIsOpen(false);
  return loop;
}

bool StairsSupportType::checkSanity() const {
  // The limit is about 2.2e-16, so in practice only zero and negative depths fail, and NaN too, as
  // it compares false.
  constexpr double least = std::numeric_limits<double>::epsilon();
  return (m_totalDepth > least && m_structuralDepthOnRun > least && m_structuralDepthOnLanding > least) ||
         warnAnd("Sanity checking failed.", false);
}

// -- Creation

StairsSupportType* StairsSupportType::create(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  return create_(pADoc);
}

StairsSupportType* StairsSupportType::create_(ADocument* document) {
  return createType<StairsSupportType>(document, {"IDS_STAIRS_SUPPORTS"});
}

void StairsSupportType::addDefaultStairsSupportTypes(ADocument* pADoc) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  addDefaultStairsSupportTypes_(pADoc);
}

void StairsSupportType::addDefaultStairsSupportTypes_(ADocument* document) {
  if (!document) return warn("Should not happen.");
  if (!trackTypes(document, TypeKinds::support)) return;

  const struct {
    const char* name;
    StairsSupportTopsideSurfaceType::Enum topside;
  } defaults[] = {{"Stringer - Default", StairsSupportTopsideSurfaceType::Closed},
                  {"Carriage - Default", StairsSupportTopsideSurfaceType::Open}};
  // A failure ends the loop, but a type made before it stays in the document. New types start with
  // an open topside, so it is the stringer that depends on the setter here.
  for (const auto& [name, topside] : defaults) {
    StairsSupportType* type = create_(document);
    if (!type) return warn("Cannot create default stairs type.");
    type->setName(name);
    type->setTopsideSurfaceType(topside);
  }
}

// -- What the host asks

bool StairsSupportType::isSimilarTypeImpl(const ElementType& other) const {
  // The section plays no part: a stringer with a profile and one with a plain rectangle are
  // similar.
  const auto* support = as<StairsSupportType>(&other);
  return support && support->getDocument() == getDocument() && support->m_topsideSurfaceType == m_topsideSurfaceType;
}

// The family is derived and not stored, so setting the topside moves a type to the other family.
std::optional<TypeWithProperties::Family> StairsSupportType::getFamily() const {
  const bool isCarriage = m_topsideSurfaceType == StairsSupportTopsideSurfaceType::Open;
  return Family{{isCarriage ? "String_Ascendra_Carriage" : "String_Ascendra_Stringer"}};
}

void StairsSupportType::getAllAtoms(Arr<Atom>& atoms) const {
  appendParameterAtoms(atoms, {SupportTypeParameter::topsideSurface});
  ElementType::getAllAtoms(atoms);
}

void StairsSupportType::dumpElem(ADumpContext& context) const {
  TypeWithProperties::dumpElem(context);
  // These are the stored fields; under a custom profile the depth and width printed here may
  // differ from what the getters answer.
  context.print("Structural Depth On Run: %f\n", m_structuralDepthOnRun);
  context.print("Structural Depth On Landing: %f\n", m_structuralDepthOnLanding);
  context.print("Total Depth: %f\n", m_totalDepth);
  context.print("Width: %f\n", m_width);
  context.print("Section Profile Id: %I64d\n", m_sectionProfileId);
  context.print("Material Id: %I64d\n", m_materialId);
  context.print("Topside sueface: %d\n", m_topsideSurfaceType);
  context.print("Underside surface: %d\n", m_undersideSurfaceType);
}
