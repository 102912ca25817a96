/*
 * Holds the winder settings of a run, exposes them as parameters and turns them into the generator
 * that draws the run's boundaries and risers. A layout starts in computeWinderData(), which
 * gathers widths, depths and type settings into one StairsWinderData; the virtual makeGenerator()
 * then picks the generator that fits the class. Parameter access goes through one table of ids
 * with their readers and writers, and the writers end in the same setters that code calls
 * directly. The style is held twice, as a field and as the class of the object, and the two have
 * to agree, so a new style needs a new object from create().
 */
#include "stairs/run/winder/StairsWinderPattern.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/ParamTable.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "layout/winder/StairsBRLinesGenerator.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/winder/StairsWinderRunCell.h"

// The eight fields are registered on this class alone. The three derived classes differ in
// behaviour and add no data, so their lists are empty; a field added to one of them would need an
// entry there.
RUNTIME_CLASS_IMPL(StairsWinderPattern, 2, makeADDEntry("m_minTreadWidthAtCorner", &Self::m_minTreadWidthAtCorner),
                   makeADDEntry("m_minimumWidthOnInsideWalkline", &Self::m_minimumWidthOnInsideWalkline),
                   makeADDEntry("m_filletRadiusAtInnerCorner", &Self::m_filletRadiusAtInnerCorner),
                   makeADDEntry("m_insideStairPathLocation", &Self::m_insideStairPathLocation),
                   makeADDEntry("m_numberOfStraightStepsAtBegin", &Self::m_numberOfStraightStepsAtBegin,
                                Measure::Count),
                   makeADDEntry("m_numberOfStraightStepsAtEnd", &Self::m_numberOfStraightStepsAtEnd, Measure::Count),
                   makeADDEntry("m_winderStyle", &Self::m_winderStyle),
                   makeADDEntry("m_hasFilletAtInnerCorner", &Self::m_hasFilletAtInnerCorner))
RUNTIME_CLASS_IMPL(StairsBalancedPattern, 0)
RUNTIME_CLASS_IMPL(StairsMathematicalPattern, 0)
RUNTIME_CLASS_IMPL(StairsSinglePointPattern, 0)

namespace DebugModes {
static DebugMode Stairs_WinderHasNoParallelTreadsAtStartAndEnd(
    "Stairs_WinderHasNoParallelTreadsAtStartAndEnd", 3, "The default value for parallel treads at start/end is 0.");
}

static const ParamTableInit winderParameters([](ParamTable& table) {
  auto styles = makeOwner<ParamDefComboStatic>(ElementId(WinderParameter::style));
  styles->setEnumVersion({1, 0, 0});
  // The two choices match what create() can make. The mathematical style is not offered, as
  // create() has no pattern for it.
  styles->addImpl(StairsWinderStyle::Balanced, {"String_Generated_Enum_StairsWinderStyle_Balanced", 6672});
  styles->addImpl(StairsWinderStyle::SinglePoint, {"String_Generated_Enum_StairsWinderStyle_SinglePoint", 6674});
  table.addParam(std::move(styles));
  table.add<ParamDefValue>(WinderParameter::minTreadWidthAtCorner, SpecTypeId::Length, 0);
  for (std::int64_t id : {WinderParameter::minWidthOnWalkLine, WinderParameter::stairsPathOffset})
    table.add<ParamDefValue>(id, SpecTypeId::Length, 1);
  table.add<ParamDefYesNo>(WinderParameter::hasFillet);
  table.add<ParamDefValue>(WinderParameter::filletRadius, SpecTypeId::Length, 2);
  // The lower bound of 0 is the one the setters of the two counts check again.
  for (std::int64_t id : {WinderParameter::straightStepsAtBegin, WinderParameter::straightStepsAtEnd})
    table.add<ParamDefInt>(id, 0, std::numeric_limits<int>::max());
});

StairsWinderPattern::StairsWinderPattern(Style winderStyle) : m_winderStyle(winderStyle) {
  checks(FUNCTION_ID).inEnum<StairsWinderStyle>(winderStyle, "winderStyle");
  // The mode touches new patterns only at construction: both counts begin at 0 instead of 2.
  // Values set or copied in later replace that.
  if (DebugModes::Stairs_WinderHasNoParallelTreadsAtStartAndEnd.isOn())
    m_numberOfStraightStepsAtBegin = m_numberOfStraightStepsAtEnd = 0;
}

Owner<StairsWinderPattern> StairsWinderPattern::create(Style winderStyle) {
  checks(FUNCTION_ID).inEnum<StairsWinderStyle>(winderStyle, "winderStyle");
  // The class has to match the style, because makeGenerator() goes by the class while
  // getWinderStyle() reads the field. A style without a branch here gives a warning and null,
  // which the caller has to handle.
  if (winderStyle == StairsWinderStyle::Balanced) return makeOwner<StairsBalancedPattern>();
  if (winderStyle == StairsWinderStyle::SinglePoint) return makeOwner<StairsSinglePointPattern>();
  return warnAnd("Undefined and unsupported winder style!", nullptr);
}

void StairsWinderPattern::copyParametersFromOther(const StairsWinderPattern& other) {
  // The assignment below copies the whole set of fields, the style included, but cannot change the
  // class of this object. The style is therefore saved and put back; otherwise a single point
  // pattern filled from a balanced one would call itself balanced and still make single point
  // lines.
  const Style own = m_winderStyle;
  *this = other;
  m_winderStyle = own;
}

bool StairsWinderPattern::checkSanity(const Element* elem) const {
  checks(FUNCTION_ID).notNull(elem, "elem");
  const auto* run = as<StairsRun>(elem);
  // The pointers are compared, not the settings, so an equal pattern of another run gives false.
  // So does an element that is no run, or a run without a winder cell.
  return run && run->getWinderRunCell() && run->getWinderRunCell()->getWinderPattern() == this;
}

// -- Settings

void StairsWinderPattern::setMinTreadWidthAtCorner(Element* pElem, double minimumWidth) {
  // Zero is allowed. The single point style is refused, in keeping with listParams(), which leaves
  // this parameter out for it.
  checks(FUNCTION_ID)
      .notNull(pElem, "pElem")
      .that<InvalidOperationException>(isNonSinglePointStyle(), "The winder style is single point.")
      .nonnegativeLength(minimumWidth, "minimumWidth");
  pElem->setField(m_minTreadWidthAtCorner, minimumWidth, AtomKind::parameter, WinderParameter::minTreadWidthAtCorner);
}

void StairsWinderPattern::setStairsPathOffset(Element* pElem, double offset) {
  // The limit depends on the width the run has now, so an offset that is accepted here can exceed
  // the limit after the run is made narrower.
  checks(FUNCTION_ID)
      .notNull(pElem, "pElem")
      .that<ArgumentOutOfRangeException>(isValidOffset(pElem, offset), "stairsPathOffset",
                                         "The given value for stairsPathOffset must be >= 0 and <= half of run width.");
  pElem->setField(m_insideStairPathLocation, offset, AtomKind::parameter, WinderParameter::stairsPathOffset);
}

bool StairsWinderPattern::isValidOffset(const Element* pElem, double offset) const {
  checks(FUNCTION_ID).notNull(pElem, "pElem");
  const auto* run = as<StairsRun>(pElem);
  if (!run) return warnAnd("Bad argument", false);
  // The tolerance is there for the upper limit, so that rounding does not refuse exactly half the
  // width. On a run 4 wide, 2 passes and 2.1 does not; any negative offset fails.
  return offset >= 0 && offset < run->getActualRunWidth() / 2 + almostZero;
}

void StairsWinderPattern::setMinimumWidthOnInsideWalkline(Element* pElem, double width) {
  // The width gets no range check because it is measured, not chosen: the cell writes it from
  // updateMinWidthOnWalkLine(). For the same reason its table row has no writer.
  checks(FUNCTION_ID).notNull(pElem, "pElem");
  pElem->setField(m_minimumWidthOnInsideWalkline, width, AtomKind::parameter, WinderParameter::minWidthOnWalkLine);
}

void StairsWinderPattern::setHasFilletAtInnerCorner(Element* pElem, bool on) {
  // The radius keeps its value while the fillet is off, so switching the fillet on again brings
  // the earlier radius back.
  checks(FUNCTION_ID).notNull(pElem, "pElem");
  pElem->setField(m_hasFilletAtInnerCorner, on, AtomKind::parameter, WinderParameter::hasFillet);
}

// The radius that stands may be too large as long as there is no fillet, also when it is given again.
void StairsWinderPattern::setFilletRadiusAtInnerCorner(Element* pElem, double filletRadiusAtInnerCorner) {
  // The comparison with the present radius comes first, so giving the same value again also skips
  // the trial layout that isValidFilletRadius() runs.
  checks(FUNCTION_ID)
      .notNull(pElem, "pElem")
      .positiveLength(filletRadiusAtInnerCorner, "filletRadiusAtInnerCorner")
      .that<ArgumentOutOfRangeException>(doublesAlmostEqual(filletRadiusAtInnerCorner, m_filletRadiusAtInnerCorner) ||
                                             isValidFilletRadius(pElem, filletRadiusAtInnerCorner),
                                         "filletRadiusAtInnerCorner",
                                         "The value filletRadiusAtInnerCorner for fillet radius is too large.");
  pElem->setField(m_filletRadiusAtInnerCorner, filletRadiusAtInnerCorner, AtomKind::parameter,
                  WinderParameter::filletRadius);
}

bool StairsWinderPattern::isValidFilletRadius(const Element* elem, double radius) const {
  checks(FUNCTION_ID).notNull(elem, "elem");
  // Transient and dummy elements are accepted without a trial layout.
  if (elem->isTransient() || elem->isDummy()) return true;
  Owner<StairsBRLinesGenerator> generator = createWinderLayoutGenerator(as<StairsRun>(elem));
  // There is no generator if the run belongs to another pattern or lacks its stairs or a type; no
  // radius counts as valid then.
  if (!generator) return false;
  // The radius is put into the generator's data, so the pattern itself stays as it is. It has to
  // be set here because computeWinderData() passes 0 while the fillet is off, and the trial would
  // then say nothing about the radius.
  generator->getWinderDataFW().filletRadius = radius;
  OwnerArr<GCurve> right, left, risers;
  // The lines are thrown away; only the outcome counts. A layout that fails for a reason other
  // than the fillet also makes the radius invalid.
  return !failed(generator->Execute(&right, &left, &risers));
}

void StairsWinderPattern::setNumberOfStraightStepsAtBegin(Element* pElem, int numberOfStraightStepsAtBegin) {
  checks(FUNCTION_ID).notNull(pElem, "pElem").nonNegative(numberOfStraightStepsAtBegin, "numberOfStraightStepsAtBegin");
  pElem->setField(m_numberOfStraightStepsAtBegin, numberOfStraightStepsAtBegin, AtomKind::parameter,
                  WinderParameter::straightStepsAtBegin);
}

void StairsWinderPattern::setNumberOfStraightStepsAtEnd(Element* pElem, int numberOfStraightStepsAtEnd) {
  checks(FUNCTION_ID).notNull(pElem, "pElem").nonNegative(numberOfStraightStepsAtEnd, "numberOfStraightStepsAtEnd");
  pElem->setField(m_numberOfStraightStepsAtEnd, numberOfStraightStepsAtEnd, AtomKind::parameter,
                  WinderParameter::straightStepsAtEnd);
}

// -- Parameters

namespace {
using Pattern = StairsWinderPattern;

// A row ties a parameter id to the functions that read and write it, so that listing, reading and
// writing cannot disagree about which parameters there are. A new setting needs one row in the
// table below.
struct Parameter {
  std::int64_t id;
  ParameterValue (*get)(const Pattern&);
  // False for a value of another kind; null where the pattern takes none.
  bool (*set)(Pattern&, Element*, const ParameterValue&) = nullptr;
};

template <auto getter>
ParameterValue read(const Pattern& pattern) {
  // The return type of the getter decides the kind of the value: lengths become doubles, while
  // counts, the style and the yes/no setting become integers.
  if constexpr (std::is_same_v<decltype((pattern.*getter)()), double>)
    return DoubleParameterValue((pattern.*getter)());
  else
    return IntegerParameterValue((pattern.*getter)());
}
template <auto setter>
bool writeLength(Pattern& pattern, Element* run, const ParameterValue& value) {
  // A value of another kind stops at the first operand, before the setter runs. The comma turns
  // the void call into true, so true means that the setter was called and came back.
  return value.isDouble() && ((pattern.*setter)(run, value.asDouble()), true);
}
template <auto setter>
bool writeInteger(Pattern& pattern, Element* run, const ParameterValue& value) {
  // For the fillet switch the integer is converted to bool by the call, so 1 switches it on, 0
  // switches it off, and any other number also counts as on.
  return value.isInteger() && ((pattern.*setter)(run, value.asInteger()), true);
}

// In the order in which they are listed.
constexpr Parameter patternParameters[] = {
    {WinderParameter::style, read<&Pattern::getWinderStyle>},
    {WinderParameter::stairsPathOffset, read<&Pattern::getInsideStairPathLocation>,
     writeLength<&Pattern::setStairsPathOffset>},
    {WinderParameter::minWidthOnWalkLine, read<&Pattern::getMinimumWidthOnInsideWalkline>},
    {WinderParameter::minTreadWidthAtCorner, read<&Pattern::getMinTreadWidthAtCorner>,
     writeLength<&Pattern::setMinTreadWidthAtCorner>},
    {WinderParameter::hasFillet, read<&Pattern::getHasFilletAtInnerCorner>,
     writeInteger<&Pattern::setHasFilletAtInnerCorner>},
    {WinderParameter::filletRadius, read<&Pattern::getFilletRadiusAtInnerCorner>,
     writeLength<&Pattern::setFilletRadiusAtInnerCorner>},
    {WinderParameter::straightStepsAtBegin, read<&Pattern::getNumberOfStraightStepsAtBegin>,
     writeInteger<&Pattern::setNumberOfStraightStepsAtBegin>},
    {WinderParameter::straightStepsAtEnd, read<&Pattern::getNumberOfStraightStepsAtEnd>,
     writeInteger<&Pattern::setNumberOfStraightStepsAtEnd>},
};

const Parameter* findParameter(ElementId id) {
  const auto* at = std::ranges::find(patternParameters, id.asInteger64(), &Parameter::id);
  // The pointer leads into the static table and stays valid; null means that the id is not a
  // winder parameter.
  return at == std::end(patternParameters) ? nullptr : at;
}
}  // namespace

Err StairsWinderPattern::listParams(const Element* pElem, Arr<ElementId>* paramIds) const {
  checks(FUNCTION_ID).notNull(pElem, "pElem").notNull(paramIds, "paramIds");
  // The ids are appended and what the array already holds stays. The single point style gets seven
  // ids, the others eight.
  for (const Parameter& parameter : patternParameters)
    if (parameter.id != WinderParameter::minTreadWidthAtCorner || isNonSinglePointStyle())
      paramIds->append(ElementId(parameter.id));
  return ErrCode::ok;
}

Owner<ParameterValue> StairsWinderPattern::getParameterValue(ElementId id) const {
  const Parameter* parameter = findParameter(id);
  // Null for an unknown id is no error: the cell takes it as the sign to ask its base class.
  return parameter ? makeOwner<ParameterValue>(parameter->get(*this)) : nullptr;
}

Err StairsWinderPattern::setParameterValue(Element* pElem, ElementId id, const ParameterValue* paramValue) {
  checks(FUNCTION_ID).notNull(pElem, "pElem").notNull(paramValue, "paramValue");
  if (id == invalidElementId || !as<StairsRun>(pElem)) return warnAnd("Bad arguments", ErrCode::badArgument);
  const Parameter* parameter = findParameter(id);
  // The same code stands for an unknown id, a row without a writer and a value of the wrong kind.
  // The cell answers it by passing the value on to its base class, so ok must be kept for values
  // that were really taken.
  return parameter && parameter->set && parameter->set(*this, pElem, *paramValue) ? ErrCode::ok : ErrCode::missing;
}

TrueFalseMaybe::Enum StairsWinderPattern::isParameterModifiable(ElementId id) const {
  if (id == ElementId(WinderParameter::filletRadius))
    return m_hasFilletAtInnerCorner ? TrueFalseMaybe::True : TrueFalseMaybe::False;
  // Maybe is also the answer for ids that are not in the table, so it leaves the decision open and
  // grants nothing.
  return id == ElementId(WinderParameter::minWidthOnWalkLine) ? TrueFalseMaybe::False : TrueFalseMaybe::Maybe;
}

bool StairsWinderPattern::isValidParameterValueImpl(const StairsRun* pRun, ElementId id, const ParameterValue* pValue,
                                                    Owner<FailureMessage>* poFailureMessage) const {
  checks(FUNCTION_ID).notNull(pRun, "pRun").notNull(pValue, "pValue").notNull(poFailureMessage, "poFailureMessage");
  const auto refuse = [&](const FailureDefinitionId& failure) {
    *poFailureMessage = makeOwner<FailureMessage>(failure, pRun->getId());
    return false;
  };
  // Both checks below concern lengths, so integers such as the step counts pass without a message.
  if (!pValue->isDouble()) return true;
  if (id == ElementId(WinderParameter::stairsPathOffset) && !isValidOffset(pRun, pValue->asDouble()))
    return refuse(AscendraFailures::WinderRunInsideWalklineOffsetFailure);
  // The id is compared first, since the validity check runs a whole trial layout.
  if (id == ElementId(WinderParameter::filletRadius) && !isValidFilletRadius(pRun, pValue->asDouble()))
    return refuse(AscendraFailures::WinderFilletRadiusTooLargeFailure);
  return true;
}

// -- Lines

Owner<StairsWinderData> StairsWinderPattern::computeWinderData(const StairsRun* run) const {
  if (!run) return warnAnd("Invalid pointer to StairsRun", nullptr);
  if (!run->isWinderRun()) return warnAnd("The run is not winder run!", nullptr);
  if (!run->getStairs()) return warnAnd("Failed to get stairs!", nullptr);
  // The stairs type says how step fronts are measured and the run type gives the nosing length, so
  // both are needed. The missing run type below gives null without a warning.
  const StairsType* stairsType = run->getStairsType();
  if (!stairsType) return warnAnd("Failed to get stairType!", nullptr);
  const StairsRunType* runType = run->getStairsRunType();
  if (!runType) return nullptr;
  // A fillet radius of 0 stands for no fillet, whatever radius the field holds. The offset of the
  // inside walk line is not passed on, so changing it leaves the generated lines alone.
  return makeOwner<StairsWinderData>(StairsWinderData{
      .runWidth = run->getActualRunWidth(),
      .treadDepth = run->getActualTreadDepth(),
      .halfRunWidth = run->getActualRunWidth() / 2,
      .minTreadWidthAtCorner = m_minTreadWidthAtCorner,
      .filletRadius = m_hasFilletAtInnerCorner ? m_filletRadiusAtInnerCorner : 0,
      .nosingLength = runType->getNosingLength(),
      .measuredByRiserLines =
          stairsType->getWinderStepFrontMeasurement() == StairsWinderStepFrontMeasurement::ByRiserLines,
      .straightTreadsAtBegin = m_numberOfStraightStepsAtBegin,
      .straightTreadsAtEnd = m_numberOfStraightStepsAtEnd});
}

Owner<StairsBRLinesGenerator> StairsWinderPattern::getBoundariesAndRisersLinesGenerator(const StairsRun* pRun) const {
  checks(FUNCTION_ID).notNull(pRun, "pRun");
  // The data must be computed before the cell is used: it is null unless the run is a winder run,
  // and the cell is read without a check of its own. The data object is gone when this method
  // returns, so a generator must not refer to it later.
  const Owner<StairsWinderData> data = computeWinderData(pRun);
  return data ? makeGenerator(*data, pRun->getWinderRunCell()->getBasePath()) : nullptr;
}

Owner<StairsBRLinesGenerator> StairsWinderPattern::createWinderLayoutGenerator(const StairsRun* run) const {
  checks(FUNCTION_ID).notNull(run, "run");
  // The settings would come from this pattern and the legs from the run's cell, so a run with
  // another pattern is turned away before the two are mixed.
  return checkSanity(run) ? getBoundariesAndRisersLinesGenerator(run) : nullptr;
}

Err StairsWinderPattern::computeBoundariesAndRiserLines(const StairsRun* pRun,
                                                        OwnerArr<GCurve>* pWinderInteriorBoundaries,
                                                        OwnerArr<GCurve>* pWinderExteriorBoundaries,
                                                        OwnerArr<GCurve>* pWinderRiserLines) const {
  checks(FUNCTION_ID)
      .notNull(pRun, "pRun")
      .notNull(pWinderInteriorBoundaries, "pWinderInteriorBoundaries")
      .notNull(pWinderExteriorBoundaries, "pWinderExteriorBoundaries")
      .notNull(pWinderRiserLines, "pWinderRiserLines");
  // A missing generator and a failed layout give the same error here. The cell runs the generator
  // itself, because it needs the detailed result to choose its failure message.
  Owner<StairsBRLinesGenerator> generator = getBoundariesAndRisersLinesGenerator(pRun);
  return generator &&
                 !failed(generator->Execute(pWinderInteriorBoundaries, pWinderExteriorBoundaries, pWinderRiserLines))
             ? ErrCode::ok
             : ErrCode::failed;
}

Owner<StairsBRLinesGenerator> StairsWinderPattern::makeGenerator(const StairsWinderData&,
                                                                 const OwnerArr<GCurve>&) const {
  // The base class can be constructed by itself, so the method needs a body. The null it returns
  // goes up through getBoundariesAndRisersLinesGenerator() and ends as a failed layout.
  return warnAnd("Should not be reached: This method is not implemented by derived class!!", nullptr);
}
Owner<StairsBRLinesGenerator> StairsBalancedPattern::makeGenerator(const StairsWinderData& data,
                                                                   const OwnerArr<GCurve>& basePath) const {
  return makeOwner<BalancedBRGenerator>(data, basePath);
}
// This override still serves patterns that a document already holds, though create() makes none of
// them.
Owner<StairsBRLinesGenerator> StairsMathematicalPattern::makeGenerator(const StairsWinderData& data,
                                                                       const OwnerArr<GCurve>& basePath) const {
  return makeOwner<MathematicBRLinesGenerator>(data, basePath);
}
Owner<StairsBRLinesGenerator> StairsSinglePointPattern::makeGenerator(const StairsWinderData& data,
                                                                      const OwnerArr<GCurve>& basePath) const {
  return makeOwner<SinglePtBRGenerator>(data, basePath);
}
