/*
 * Describes the look of cut marks as a type with stored properties. One table lists the properties
 * and feeds the stored fields, the parameter definitions and the listing, so a new property
 * belongs there first. The base shape turns the chosen symbol into a curve of fixed proportions,
 * which the cut mark later receives together with size, rotation and gap. A document without such
 * a type gets a single zigzag line as its default.
 */
#include "stairs/annotation/CutMarkType.h"

#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/AppInfo.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "TolvaneDB/SymbolIdMgrTable.h"
#include "frame/DocumentTypes.h"
#include "frame/Warn.h"

RUNTIME_CLASS_IMPL(CutMarkType, 8, propertyTable().storedFields())

static Owner<ParamDef> defineSymbols(ElementId id) {
  auto definition = makeOwner<ParamDefComboStatic>(id);
  definition->setEnumVersion({1, 0, 0});
  definition->addImpl(CutMarkSymbol::None, {"IDS_NONE", 10420});
  definition->addImpl(CutMarkSymbol::Zigzag, {"String_Ascendra_CutMarkZigzag", 6126});
  definition->addImpl(CutMarkSymbol::Curve, {"String_Ascendra_CutMarkCurve", 6137});
  return definition;
}

const TypeProperties& CutMarkType::propertyTable() {
  using Row = Property<CutMarkType>;
  using Self = CutMarkType;
  // Has no captures, so it can be constexpr and serve as a condition in the static table.
  static constexpr auto hasSymbol = [](const Self& type) { return type.m_cutMarkSymbol != CutMarkSymbol::None; };
  // Built on the first call, so it is ready for the registrations that use it during static
  // initialisation, whatever their order. The distance between lines is listed only for double
  // lines, and the symbol size only while there is a symbol.
  static const TypeProperties table{
      Row(-1006620, TYPE_FIELD(m_cutLineType)).oneOf<CutLineType>("cutLineType"),
      Row(-1006617, TYPE_FIELD(m_distanceBetweenTwoLines))
          .within(&Checks::positiveLength, "distanceBetweenTwoLines")
          .applicableIf(&Self::isDoubleCutLineType, "The cut mark type is not a double cut line type.")
          .listedIf(&Self::isDoubleCutLineType)
          .definedAs<ParamDefValue>(SpecTypeId::SheetLength, AllowedValues::Positive),
      Row(-1006618, TYPE_FIELD(m_extensionDistanceToBoundary))
          .within(&Checks::nonnegativeLength, "extensionDistanceToBoundary")
          .definedAs<ParamDefValue>(SpecTypeId::SheetLength, AllowedValues::NotNegative),
      Row(-1006619, TYPE_FIELD(m_rotationAngle))
          .within(&Checks::finite, "rotationAngle")
          .definedAs<ParamDefValue>(SpecTypeId::Angle, AllowedValues::Any),
      Row(-1006616, TYPE_FIELD(m_cutMarkSymbol)).oneOf<CutMarkSymbol>("cutMarkSymbol").definedBy(&defineSymbols),
      Row(-1006621, TYPE_FIELD(m_cutMarkSymbolSize))
          .within(&Checks::positiveLength, "cutMarkSymbolSize")
          .listedIf(hasSymbol)
          .definedAs<ParamDefValue>(SpecTypeId::SheetLength, AllowedValues::Positive),
  };
  return table;
}

namespace {

const ParamTableInit parameters([](ParamTable& table) { CutMarkType::propertyTable().addDefinitions(table); });
const SymbolIdMgrTableInit typeNames(TypeKinds::cutMark.group, "KBZ_StairsCutMarkType",
                                     {"String_Tolvane_StairsCutMarkType", 13792}, CutMarkType::s_GetARunTimeClass());

}  // namespace

void CutMarkType::listParams(Arr<ElementId>& ids) const {
  ElementType::listParams(ids);
  listProperties(ids);
}

// -- Shape

Owner<CurveLoop> CutMarkType::getCutMarkBaseShape() const {
  const XYZ up{0, 1, 0}, right{1, 0, 0};
  // The symbol spans from (0, -1) to (0, 1), and every symbol must begin and end there to join its
  // leads.
  const XYZ low = -up, high = up;  // where the symbol begins and ends
  auto shape = makeOwner<CurveLoop>();
  const auto addLine = [&](const XYZ& from, const XYZ& to) { shape->append(makeOwner<GLine>(from, to)); };
  // A half circle from the low to the high point about the centre, on the given side.
  const auto addHalfCircle = [&](const XYZ& centre, const XYZ& side) {
    // The angle starts at the downward axis and turns through the given side. About (0, -0.5) with
    // the right side, the arc goes from (0, -1) through (0.5, -0.5) to the origin.
    shape->append(makeOwner<GArc>(centre, 0.5, -up, side, 0.0, pi));
  };
  const auto addWithLeads = [&](const auto& addSymbol) {
    // Straight leads of length 1 lengthen the shape to reach from (0, -2) to (0, 2). The pieces
    // are appended in order from low to high, each starting where the last one ended.
    addLine(low - up, low);
    addSymbol();
    addLine(high, high + up);
  };

  switch (m_cutMarkSymbol) {
    case CutMarkSymbol::None: {
      auto line = makeOwner<GLine>(GLine::unbounded({}, up));
      line->boundCurve(0, 0);
      shape->append(std::move(line));
      break;
    }
    case CutMarkSymbol::Zigzag:
      addWithLeads([&] {
        // The corners are (0, -1), (1.25, 0), (-1.25, 0) and (0, 1), so the middle stroke runs
        // straight across the line.
        addLine(low, right * 1.25);
        addLine(right * 1.25, right * -1.25);
        addLine(right * -1.25, high);
      });
      break;
    case CutMarkSymbol::Curve:
      addWithLeads([&] {
        // The two half circles meet at the origin and bulge to opposite sides, which gives an S.
        addHalfCircle(up * -0.5, right);
        addHalfCircle(up * 0.5, -right);
      });
      break;
    default:
      return warnAnd("Not supported CutMarkStyle!", Owner<CurveLoop>());
  }
  return shape;
}

// -- Creation

void CutMarkType::addDefaultCutMarkType(ADocument* document) {
  if (!document || !getOrCreateElementTracking(document, AppInfoType::elementTracking)) return;
  // Tracking has to be set up before the tracked types are asked for. If there is one already,
  // nothing is added, so repeated calls do no harm to the types or their default.
  trackTypes(document, TypeKinds::cutMark);
  if (!getTrackedTypes(document, TypeKinds::cutMark).empty()) return;
  auto* type = createType<CutMarkType>(document, {"String_Ascendra_CutMarkSingleZigzag", 6128});
  if (!type) return;
  type->setCutLineType(CutLineType::SingleLine);
  // The angle is kept in radians: 25 degrees are about 0.436. Sizes and distances not set here
  // stay as the new type has them.
  type->setRotationAngle(25 * pi / 180);
  type->setCutMarkSymbol(CutMarkSymbol::Zigzag);
  getSymbolIdMgrForWrite(document)->setDefaultElementTypeId(TypeKinds::cutMark.group, type->getId());
}

// -- What the host asks

std::optional<TypeWithProperties::Family> CutMarkType::getFamily() const {
  return Family{{"String_Ascendra_CutMark", 6124}, 139};
}
