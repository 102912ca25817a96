#include "legacy/stairs/StairsAttributes.h"

#include "Orbisk/CurveLoop.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/SymbolIdMgrTable.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/PostFailure.h"

RUNTIME_CLASS_IMPL(StairsAttributes, 22,
                   makeADDEntry<Self, Owner<LineAndTextAttr>>("m_pLineAndTextAttr", &Self::m_pLineAndTextAttr,
                                                              Slots::Filled),
                   propertyTable().storedFields(), makeADDEntry("m_dummy", &Self::m_dummy),
                   detached("m_risersPresent", &Self::upgrade_m_risersPresent_),
                   detached("m_leftRailingPresent", &Self::enterRetired<OlderRailingValues::hasLeft, bool>),
                   detached("m_rightRailingPresent", &Self::enterRetired<OlderRailingValues::hasRight, bool>),
                   detached("m_balusterAttachPoint", &Self::enterRetired<OlderRailingValues::leftBalusters, int>),
                   detached("m_balusterRightAttachPoint", &Self::enterRetired<OlderRailingValues::rightBalusters, int>),
                   detached("m_useNewRiserAngleDef", &Self::upgrade_m_useNewRiserAngleDef_),
                   step(1, &Self::upgrade_<1>), step(2, &Self::upgrade_<2>), step(3, &Self::upgrade_<3>),
                   step(4, &Self::upgrade_<4>), step(5, &Self::upgrade_<5>), step(7, &Self::upgrade_<7>),
                   step(8, &Self::upgrade_<8>), step(9, &Self::upgrade_<9>), step(10, &Self::upgrade_<10>),
                   step(11, &Self::upgrade_<11>), step(12, &Self::upgrade_<12>), step(13, &Self::upgrade_<13>),
                   step(14, &Self::upgrade_<14>), step(15, &Self::upgrade_<15>), step(16, &Self::upgrade_<16>),
                   step(17, &Self::upgrade_<17>), step(18, &Self::upgrade_<18>), step(20, &Self::upgrade_<20>),
                   step(21, &Self::upgrade_<21>))

namespace {

constexpr ResourceId legacyStairsFamily{"IDS_STAIR", 11099};
const SymbolIdMgrTableInit legacyStairsTypes(TypeKinds::legacyStairs.group, "StairsAttributes", legacyStairsFamily,
                                             StairsAttributes::s_GetARunTimeClass());
const ParamTableInit legacyTypeParameters([](ParamTable& table) {
  StairsAttributes::propertyTable().addDefinitions(table);
});

// By the code of the position.
constexpr StairsAttributes::StringerSides stringerSides[] = {
    {false, false, false}, {true, false, true}, {true, false, false}, {false, true, false},
    {false, false, true},  {true, true, false}, {false, true, true},  {true, true, true}};

// Numbered from 0.
auto choicesOf(std::vector<ResourceId> texts) {
  return [texts = std::move(texts)](ElementId id) -> Owner<ParamDef> {
    auto definition = makeOwner<ParamDefComboStatic>(id);
    for (int value = 0; const ResourceId& text : texts) definition->addImpl(value++, text);
    return definition;
  };
}

// A usable profile is closed, and one of its lines lies against the tread.
bool isUsableFrontProfile(const FamilySymbol* profile) {
  const CurveLoop* loop = profile && profile->numProfileLoops() ? profile->getProfileLoop(0) : nullptr;
  return loop && !loop->isOpen() && 1 == std::ranges::count_if(loop->getCurveArray(), [](const Owner<GCurve>& curve) {
                                      return as<GLine>(curve.get()) && std::abs(curve->getEnd(0).x) <= almostZero &&
                                             std::abs(curve->getEnd(1).x) <= almostZero;
                                    });
}

}  // namespace

const TypeProperties& StairsAttributes::propertyTable() {
  using Self = StairsAttributes;
  using Row = Property<Self>;
  using enum AllowedValues::Enum;
  constexpr int most = std::numeric_limits<int>::max();
  constexpr ResourceId none{"IDS_NONE", 10420}, closed{"String_Ascendra_ClosedStringers", 6025},
      open{"String_Ascendra_OpenStringers", 6026};

  const auto length = [](std::int64_t id, AllowedValues::Enum allowed) {
    return Row(id).kept<double>().length(allowed);
  };
  const auto yesNo = [](std::int64_t id) { return Row(id).kept<int>().yesNo(); };
  const auto material = [](std::int64_t id) { return Row(id).kept<ElementId>().definedAs<ParamDefMaterialBrowse>(); };
  const auto choice = [](std::int64_t id, std::vector<ResourceId> texts) {
    return Row(id).kept<int>().definedBy(choicesOf(std::move(texts)));
  };
  const auto since = [](int version) { return [=](const Self& type) { return type.getAttrVersion() >= version; }; };
  const auto before = [](int version) { return [=](const Self& type) { return type.getAttrVersion() < version; }; };

  static constexpr auto hasRisers = [](const Self& type) { return type.getRiserType() != NoRisers; };
  static constexpr auto isAssembled = [](const Self& type) { return !type.isMonolithicStairs(); };
  static constexpr auto hasPosition = [](const Self& type) { return type.getStringerPosition() != 0; };
  static constexpr auto showsStringers = [](const Self& type) {
    return isAssembled(type) && type.hasAnyStringers() && hasPosition(type);
  };
  static constexpr auto isCarried = [](const Self& type) { return type.hasAnyStringers() || !isAssembled(type); };
  const auto hasOpenSide = [](const Self& type) {
    return showsStringers(type) && type.getAllStringersPosition() != 3 &&
           (type.getLeftSideStringerType() == OpenStringer || type.getRightSideStringerType() == OpenStringer) &&
           (type.getAttrVersion() >= currentVersion || type.getOpenSideStringers());
  };
  const auto canClad = [](const Self& type) {
    return hasRisers(type) && (isAssembled(type) || std::abs(type.getTreadThickness()) > almostZero ||
                               std::abs(type.getRiserThickness()) > almostZero);
  };

  static const TypeProperties table{
      Row(ElementParameter::typeNote),
      Row(-1007247).definedAs<ParamDefButton>(),
      length(MinTreadDepth, Positive),
      length(MaxRiserHeight, Positive),
      yesNo(HasFirstRiser).listedIf(since(4)),
      yesNo(HasLastRiser).listedIf(since(4)),
      length(BottomCutPlaneOffset, Any).listedIf(since(4)),
      choice(TrimAtTop, {{"String_Ascendra_StairsTrimTopNone", 6074},
                         {"String_Ascendra_StairsTrimTopLevel", 6075},
                         {"String_Ascendra_StairsTrimTopLanding", 6076}})
          .listedIf(since(4)),
      length(TreadThickness, NotNegative),
      yesNo(RisersPresent).listedIf(before(1)),
      Row(RiserAngle).kept<double>().definedAs<ParamDefValue>(SpecTypeId::Angle, Any).listedIf(before(1)),
      choice(RiserType, {none, {"String_Ascendra_Straight", 6035}, {"String_Ascendra_Slanted", 6036}})
          .listedIf(since(1)),
      length(RiserThickness, NotNegative).listedIf(since(4)).modifiableIf(canClad),
      choice(RiserTreadConnectionType, {{"String_Ascendra_ExtendRiser", 6060}, {"String_Ascendra_ExtendTread", 6061}})
          .listedIf(since(4))
          .modifiableIf(hasRisers),
      length(NosingLength, NotNegative).listedIf(since(1)),
      Row(TreadFrontProfileId)
          .kept<ElementId>()
          .definedAs<ParamDefProfileFamily>(none, true, ParamDefProfileFamily::Nosing)
          .listedIf(since(1)),
      choice(NosingPlacement, {{"String_Ascendra_NosingFrontOnly", 6062},
                               {"String_Ascendra_NosingFrontLeft", 6063},
                               {"String_Ascendra_NosingFrontRight", 6064},
                               {"String_Ascendra_Nosing3sided", 6065}})
          .listedIf(since(4))
          .modifiableIf([](const Self& type) { return type.getTreadFrontProfileId().isValid(); }),
      choice(AllStringersPosition, {none,
                                    {"String_Ascendra_LeftRightStringer", 6031},
                                    {"String_Ascendra_LeftOnlyStringer", 6027},
                                    {"String_Ascendra_MiddleOnlyStringer", 6028},
                                    {"String_Ascendra_RightOnlyStringer", 6029},
                                    {"String_Ascendra_LeftMiddleStringer", 6030},
                                    {"String_Ascendra_MiddleRightStringer", 6032},
                                    {"String_Ascendra_LeftMiddleRightStringer", 6033}})
          .listedIf(before(4)),
      choice(OpenSideStringers, {closed, open}).listedIf(before(4)).modifiableIf(hasPosition),
      choice(RightSideStringerType, {none, closed, open}).listedIf(since(4)).modifiableIf(isAssembled),
      choice(LeftSideStringerType, {none, closed, open}).listedIf(since(4)).modifiableIf(isAssembled),
      Row(NumMidStringers).kept<int>().definedAs<ParamDefInt>(0, most).listedIf(since(4)).modifiableIf(isAssembled),
      length(StringerThickness, Positive).modifiableIf(showsStringers),
      length(StringerHeight, Positive).modifiableIf(showsStringers),
      length(StringerOffset, NotNegative).modifiableIf(hasOpenSide),
      length(StringerCarriage, NotNegative).modifiableIf([](const Self& type) {
        return isCarried(type) && hasPosition(type);
      }),
      length(LandingCarriage, NotNegative).listedIf(since(4)).modifiableIf(isCarried),
      yesNo(MonolithicStairs).listedIf(since(4)),
      length(LandingsOverlap, NotNegative).listedIf(since(4)).modifiableIf(&Self::isMonolithicStairs),
      choice(StairsBottomSurfaceType,
             {{"String_Ascendra_StairsBottomStepped", 6058}, {"String_Ascendra_StairsBottomSmooth", 6059}})
          .listedIf(since(4))
          .modifiableIf(&Self::isMonolithicStairs),
      material(TreadMaterialId),
      material(RiserMaterialId).modifiableIf(hasRisers),
      material(StringerMaterialId).modifiableIf(showsStringers),
      material(BodyMaterialId).listedIf(since(4)).modifiableIf(&Self::isMonolithicStairs),
      yesNo(CutlineJagged),
      Row(TextSize).definedAs<ParamDefValue>(SpecTypeId::SheetLength, Positive),
      Row(TextFont).definedAs<ParamDefFont>(),
      // Older documents hold these in the store as well, where they count for nothing.
      Row(CalcRuleMaxResult, TYPE_FIELD(m_calcMax)).kept<double>().length(Positive).notListed(),
      Row(CalcRuleMinResult, TYPE_FIELD(m_calcMin)).kept<double>().length(Positive).notListed(),
      Row(CalcRuleTargetResult, TYPE_FIELD(m_eqResult)).kept<double>().length(Positive).notListed(),
      Row(CalcRuleRiserMultiplier, TYPE_FIELD(m_riserMult)).kept<int>().definedAs<ParamDefInt>(0, most).notListed(),
      Row(CalcRuleTreadMultiplier, TYPE_FIELD(m_treadMult)).kept<int>().definedAs<ParamDefInt>(0, most).notListed(),
      Row(UseStairsCalculator, TYPE_FIELD(m_useStairCalc)).kept<int>().yesNo().notListed(),
      Row(TYPE_FIELD(m_stairsAttrVersion)),
  };
  return table;
}

StairsAttributes::StairsAttributes(const ControlledDocAccess& access, const Values& values)
    : LegacyTypeBase(access),
      m_calcMax(1.5 * values.minTreadDepth + values.maxRiserHeight),
      m_calcMin(0.5 * values.minTreadDepth + values.maxRiserHeight),
      m_eqResult(values.minTreadDepth + values.maxRiserHeight),
      m_riserMult(1),
      m_treadMult(1),
      m_stairsAttrVersion(currentVersion) {
  const AUnits& units = access.getDocument()->getAUnits_();
  setMinTreadDepth(values.minTreadDepth);
  setMaxRiserHeight(values.maxRiserHeight);
  setTreadThickness(units.getUniversalUnits_(0.25, 0.05));
  setTreadFrontProfileId(values.treadFrontProfileId);
  setNosingLength(values.nosingLength);
  setTreadMaterialId(values.treadMaterialId);
  setRiserType(values.riserType);
  setRisersPresent(true);
  setRiserAngle(0);
  setRiserMaterialId(values.riserMaterialId);
  setOpenSideStringers(values.openSideStringers);
  setAllStringersPosition(values.stringersPosition);
  setStringerOffset(values.stringerOffset);
  setStringerThickness(values.stringerThickness);
  setStringerHeight(values.stringerHeight);
  setStringerCarriage(values.stringerCarriage);
  setStringerMaterialId(values.stringerMaterialId);
  setCutlineJagged(values.cutlineJagged);
  setTrimAtTop(0);
  addSideAndBodyParameters(units.getUniversalUnits_(1.0 / 24, 0.01));
}

// Gives the parameters that types before version 4 lack their usual values.
void StairsAttributes::addSideAndBodyParameters(double riserThickness) {
  setMonolithicStairs(false);
  setStairsBottomSurfaceType(1);
  setHasFirstRiser(true);
  setHasLastRiser(true);
  setBottomCutPlaneOffset(0);
  setRiserThickness(riserThickness);
  setRiserTreadConnectionType(0);
  setNosingPlacement(0);
  if (getStringerSides(getAllStringersPosition()) == StringerSides()) setAllStringersPosition(0);
  setSidesOfPosition(getAllStringersPosition());
  setLandingsOverlap(getDefaultLandingsOverlap());
  setLandingCarriage(getDefaultLandingCarriage());
  setBodyMaterialId(invalidElementId);
}

// -- Stringers

bool StairsAttributes::hasAnyStringers() const {
  return getLeftSideStringerType() > 0 || getRightSideStringerType() > 0 || getNumMidStringers() > 0;
}

StairsAttributes::StringerSides StairsAttributes::getStringerSides(int position) {
  return position >= 0 && position < std::ssize(stringerSides) ? stringerSides[position] : StringerSides();
}

int StairsAttributes::getStringerPosition() const {
  if (m_stairsAttrVersion < currentVersion) return getAllStringersPosition();
  const StringerSides sides{getLeftSideStringerType() > 0, getNumMidStringers() > 0, getRightSideStringerType() > 0};
  return static_cast<int>(std::ranges::find(stringerSides, sides) - stringerSides);
}

void StairsAttributes::setSidesOfPosition(int position) {
  const StringerSides sides = getStringerSides(position);
  const int type = getOpenSideStringers() + 1;
  setNumMidStringers(sides.middle);
  setLeftSideStringerType(sides.left ? type : NoStringer);
  setRightSideStringerType(sides.right ? type : NoStringer);
}

double StairsAttributes::getDefaultLandingCarriage() const {
  const double depth = getMinTreadDepth(), rise = getMaxRiserHeight(), pitch = std::hypot(depth, rise);
  if (!std::isfinite(pitch)) reportMathProblem();
  if (!std::isfinite(pitch) || pitch < almostZero) return getStringerCarriage();
  return std::min(getStringerHeight(), getStringerCarriage() + depth * rise / pitch);
}

double StairsAttributes::getLandingCarriageHeight() const {
  return m_stairsAttrVersion < currentVersion ? getDefaultLandingCarriage() : getLandingCarriage();
}

// -- Parameters

const LegacyTypeBase::LinkedParameters& StairsAttributes::getLinkedParameters() const {
  static const LinkedParameters linked{
      TextFont, TextSize, {TreadMaterialId, RiserMaterialId, StringerMaterialId, BodyMaterialId, TreadFrontProfileId}};
  return linked;
}

Err StairsAttributes::setParameterValueImpl(ElementId id, const ParameterValue& value) {
  const auto hasNoTreads = [&] { return std::abs(getTreadThickness()) <= almostZero; };
  switch (id.asInteger64()) {
    case MonolithicStairs:
      if (value.isInteger() && value.asInteger() && !isMonolithicStairs() && hasNoTreads()) dropRiserThickness();
      break;
    case TreadThickness:
      if (value.isDouble() && std::abs(value.asDouble()) <= almostZero && isMonolithicStairs() && !hasNoTreads())
        dropRiserThickness();
      break;
    case AllStringersPosition:
      if (value.isInteger()) setSidesOfPosition(value.asInteger());
      break;
    case OpenSideStringers:
      if (value.isInteger() && getLeftSideStringerType() > 0) setLeftSideStringerType(value.asInteger() + 1);
      if (value.isInteger() && getRightSideStringerType() > 0) setRightSideStringerType(value.asInteger() + 1);
      break;
  }
  return LegacyTypeBase::setParameterValueImpl(id, value);
}

// A cast stairs without treads can have no risers in front of it.
void StairsAttributes::dropRiserThickness() {
  if (std::abs(getRiserThickness()) <= almostZero) return;
  setRiserThickness(0);
  postFailure(*this, AscendraFailures::RiserThicknesssResetToZero);
}

bool StairsAttributes::isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                                 Owner<FailureMessage>* failure) const {
  if (id != ElementId(TreadFrontProfileId) || !value.isElementId() || !value.asElementId().isValid())
    return LegacyTypeBase::isValidParameterValueImpl(id, value, failure);
  if (isUsableFrontProfile(getOther<FamilySymbol>(value.asElementId()))) return true;
  if (failure) *failure = makeOwner<FailureMessage>(AscendraFailures::TreadFrontProfileInvalid, getId());
  return false;
}

void StairsAttributes::getAllAtoms(Arr<Atom>& atoms) const {
  appendParameterAtoms(atoms, {MinTreadDepth,
                               NosingLength,
                               MaxRiserHeight,
                               RiserAngle,
                               StringerHeight,
                               StringerCarriage,
                               StringerThickness,
                               StringerOffset,
                               CalcRuleTargetResult,
                               CalcRuleMaxResult,
                               CalcRuleMinResult,
                               RisersPresent,
                               RiserType,
                               AllStringersPosition,
                               OpenSideStringers,
                               CutlineJagged,
                               CalcRuleRiserMultiplier,
                               CalcRuleTreadMultiplier,
                               UseStairsCalculator,
                               TreadFrontProfileId,
                               TreadMaterialId,
                               RiserMaterialId,
                               StringerMaterialId,
                               MonolithicStairs,
                               StairsBottomSurfaceType,
                               HasFirstRiser,
                               HasLastRiser,
                               BottomCutPlaneOffset,
                               NumMidStringers,
                               RiserThickness,
                               RiserTreadConnectionType,
                               NosingPlacement,
                               LeftSideStringerType,
                               RightSideStringerType,
                               LandingsOverlap,
                               LandingCarriage,
                               BodyMaterialId,
                               TextFont,
                               TextSize});
  LegacyTypeBase::getAllAtoms(atoms);
}

// -- In the document

Owner<ElementType> StairsAttributes::createIdenticalSymbol() const {
  Owner<ElementType> copy = createIdenticalSymbolNoVersion();
  auto* type = as<StairsAttributes>(copy.get());
  if (!type) return nullptr;
  type->m_stairsAttrVersion = currentVersion;
  if (m_stairsAttrVersion < currentVersion) {
    type->setLandingsOverlap(getDefaultLandingsOverlap());
    type->setLandingCarriage(getDefaultLandingCarriage());
  }
  return copy;
}

std::optional<TypeWithProperties::Family> StairsAttributes::getFamily() const { return Family{legacyStairsFamily}; }

int StairsAttributes::getCreateInstanceCommand(const ADocument*, Owner<InstancePreparer>& preparer) const {
  constexpr int sketchStairsCommand = 32916;
  preparer = makeOwner<InstancePreparer>(getKind().group, getId());
  return sketchStairsCommand;
}

void StairsAttributes::getAllPrimaryIds(ElementIdSet& ids) const {
  LegacyTypeBase::getAllPrimaryIds(ids);
  if (getTreadFrontProfileId().isValid()) ids.insert(getTreadFrontProfileId());
}

bool DLLAccess_AscendraDBImpl::isLegacyStairsType(const Element* element) const {
  return as<StairsAttributes>(element);
}
