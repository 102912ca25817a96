/*
 * Keeps the legs of a winder run and its pattern in step with the run, and lays the run out from
 * them. Layout, validity checks and tread counts go through generateLines(), which gets a
 * generator from the pattern and fills the left and right boundaries and the risers. Changes to
 * the legs are worked out on a copy, rounded to whole treads with one end free, and stored with
 * setBasePath() once that succeeds, so a refused change keeps the old legs. Parameters go to the
 * pattern first and to the base class if the pattern does not take them; the style is handled
 * here, since it replaces the pattern object.
 */
#include "stairs/run/winder/StairsWinderRunCell.h"

#include "Orbisk/Relations.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "curves/CurveArrays.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "layout/winder/StairsBRLinesGenerator.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/run/RunPath.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/winder/WinderLegs.h"

using Justifications = StairsRunLocationPathJustification;

RUNTIME_CLASS_IMPL(StairsWinderRunCell, 1, makeADDEntry("m_oWinderPattern", &Self::m_oWinderPattern))

// -- Pattern

StairsWinderPattern* StairsWinderRunCell::getWinderPatternForWrite() {
  // The element is touched before the pointer is handed out, as the caller writes through it
  // afterwards. The cell stays the owner, and the pointer is null if there is no pattern.
  preTouchElement();
  return m_oWinderPattern.get();
}

void StairsWinderRunCell::acquireWinderPattern(StairsWinderPattern* pattern) {
  checks(FUNCTION_ID).notNull(pattern, "pattern");
  // The cell becomes the owner of the raw pointer. The element has to be touched before the swap
  // and the layout marked after it; pointers to the former pattern must not be used any more.
  preTouchElement();
  m_oWinderPattern.acquire(pattern);
  markAtomTouched(StairsComponentAtom::runLayout);
}

void StairsWinderRunCell::setWinderStyle(StairsWinderStyle::Enum winderStyle) {
  checks(FUNCTION_ID).inEnum<StairsWinderStyle>(winderStyle, "winderStyle");
  if (m_oWinderPattern && m_oWinderPattern->getWinderStyle() == winderStyle) return;
  Owner<StairsWinderPattern> pattern = StairsWinderPattern::create(winderStyle);
  // A style for which create() has no pattern leaves the present one in place.
  if (!pattern) return;
  // The settings have to be copied before the new pattern is acquired, while the old one is still
  // there to be read.
  if (m_oWinderPattern) pattern->copyParametersFromOther(*m_oWinderPattern);
  acquireWinderPattern(pattern.relinquish());
  markAtomTouched(AtomKind::parameter, WinderParameter::style);
}

void StairsWinderRunCell::listParams_(Arr<ElementId>& ids) const {
  if (getStairsRun() && m_oWinderPattern) m_oWinderPattern->listParams(getStairsRun(), &ids);
}

Owner<ParameterValue> StairsWinderRunCell::getParameterValue_(ElementId id) const {
  Owner<ParameterValue> value = m_oWinderPattern ? m_oWinderPattern->getParameterValue(id) : nullptr;
  // No pattern, or an id the pattern does not know, leads to the value of the base class.
  return value ? std::move(value) : StairsCommonRunCell::getParameterValue_(id);
}

Err StairsWinderRunCell::setParameterValue_(ElementId id, const ParameterValue& value) {
  if (StairsRun* run = getStairsRunFW(); run && m_oWinderPattern) {
    // The style cannot go through the pattern's table, where its row has no writer: the pattern
    // would have to replace itself.
    if (id == ElementId(WinderParameter::style) && value.isInteger()) {
      // The number must be known to be a style before the cast below turns it into one.
      checks(FUNCTION_ID).inEnum<StairsWinderStyle>(value.asInteger(), "winderStyle");
      setWinderStyle(static_cast<StairsWinderStyle::Enum>(value.asInteger()));
      return ErrCode::ok;
    }
    // Any error, be it an unknown id or a value of the wrong kind, means that the pattern did not
    // take the value, and the base class gets its turn.
    if (m_oWinderPattern->setParameterValue(run, id, &value) == ErrCode::ok) return ErrCode::ok;
  }
  return StairsCommonRunCell::setParameterValue_(id, value);
}

int StairsWinderRunCell::isParameterModifiable_(ElementId id) const {
  // Without a fillet its radius waits, unless it must be lowered before there can be one.
  if (id == ElementId(WinderParameter::filletRadius) && m_oWinderPattern && getStairsRun() &&
      !m_oWinderPattern->isValidFilletRadius(getStairsRun(), m_oWinderPattern->getFilletRadiusAtInnerCorner()))
    return TrueFalseMaybe::True;
  // The test above has to come before this question, because the pattern answers False for the
  // radius whenever the fillet is off. With a radius too large for the legs, the user could then
  // neither switch the fillet on nor lower the radius.
  return m_oWinderPattern ? m_oWinderPattern->isParameterModifiable(id) : TrueFalseMaybe::Maybe;
}

int StairsWinderRunCell::isValidParameterValue_(ElementId id, const ParameterValue& value,
                                                Owner<FailureMessage>* failure) const {
  if (!getStairsRun() || !m_oWinderPattern) return TrueFalseMaybe::Maybe;
  // The pattern insists on a place for its message, so a caller who wants none gets this local
  // one.
  Owner<FailureMessage> unwanted;
  return m_oWinderPattern->isValidParameterValueImpl(getStairsRun(), id, &value, failure ? failure : &unwanted);
}

// -- Layout

WinderAlgorithmResult StairsWinderRunCell::generateLines(Lines& lines, bool withFillet,
                                                         const OwnerArr<GCurve>* basePath) const {
  Owner<StairsBRLinesGenerator> generator =
      m_oWinderPattern ? m_oWinderPattern->getBoundariesAndRisersLinesGenerator(getStairsRun()) : nullptr;
  // One result covers a missing pattern, a run that is no winder, and missing stairs or types.
  if (!generator) return WinderAlgorithmResult::InvalidInput;
  // The overrides go into the generator alone, so another radius or path can be tried without
  // touching the cell or its pattern.
  if (!withFillet) generator->getWinderDataFW().filletRadius = 0;
  if (basePath) generator->setBasePath(*basePath);
  // The generator delivers the right boundary first, hence the crossed indices: sides[0] is the
  // left one and sides[1] the right one, the order in which the layout hands them to the run.
  return generator->Execute(&lines.sides[1], &lines.sides[0], &lines.risers);
}

FailureDefinitionId StairsWinderRunCell::explainFailure(WinderAlgorithmResult result) const {
  Lines lines;
  // The layout is run once more without the fillet, and if that works, the fillet is to blame.
  // This makes sense only after a failed layout; after a good one it would blame the fillet just
  // the same.
  const bool isDueToFillet =
      m_oWinderPattern && m_oWinderPattern->getHasFilletAtInnerCorner() && !failed(generateLines(lines, false));
  return isDueToFillet ? AscendraFailures::WinderFilletRadiusTooLargeFailure : getStairsWinderFailure(result);
}

Err StairsWinderRunCell::generateLayoutOrGetParents(Arr<Atom>* parents) {
  StairsRun* run = getStairsRunFW();
  if (parents && run && run->getStairs()) {
    using namespace WinderParameter;
    // These are the settings that computeWinderData() passes to the generator; one that is added
    // there belongs here too, or the layout misses its changes. The walk line offset and the width
    // measured on it do not shape the lines and are left out.
    for (std::int64_t id :
         {style, hasFillet, minTreadWidthAtCorner, filletRadius, straightStepsAtBegin, straightStepsAtEnd})
      parents->append(Atom(AtomKind::parameter, run->getId(), id));
    // This setting belongs to the type of the stairs, while the nosing length below belongs to the
    // type of the run, so the two atoms name different elements.
    parents->append(
        Atom(AtomKind::parameter, run->getStairs()->getTypeId(), StairsTypeParameter::winderStepFrontMeasurement));
    parents->append(Atom(AtomKind::parameter, run->getTypeId(), TreadParameter::nosingLength));
  }
  // The atoms above must be in the list before this step, because an answer from it ends the
  // method.
  if (const auto answer = prepareLayout(parents)) return *answer;

  Lines lines;
  const WinderAlgorithmResult result = generateLines(lines);
  if (!failed(result)) {
    const Err err = run->getCompatibleCrvInfoForWrite().generateRunLayout(lines.sides, lines.risers);
    // The lines exist by now but the run could not take them, so no winder result explains the
    // failure and the generic message is used.
    if (err) postFailure(*run, AscendraFailures::WinderGenericError);
    return err;
  }
  if (ADocument* document = run->getDocument()) {
    constexpr int deleteElements = 3;
    auto failure = makeOwner<FailureMessage>(explainFailure(result), run->getId());
    // Deleting the run is offered as a way out only while the document is loading.
    if (document->isLoading()) failure->addResolution(deleteElements, makeOwner<DeleteElements>(run->getId()));
    document->postFailure(std::move(failure));
  }
  return ErrCode::failed;
}

bool StairsWinderRunCell::hasValidLayout(Owner<FailureMessage>* failure) const {
  Lines lines;
  const WinderAlgorithmResult result = generateLines(lines);
  // The check posts nothing and changes nothing; the message goes to the caller and, unlike the
  // one posted by the layout, does not name the run.
  if (failed(result) && failure) *failure = makeOwner<FailureMessage>(explainFailure(result));
  return !failed(result);
}

bool StairsWinderRunCell::wouldHaveValidLayout(const OwnerArr<GCurve>& basePath) const {
  Lines lines;
  // The legs are tried with the present settings, the fillet included, and the base path of the
  // cell stays as it is.
  return !failed(generateLines(lines, true, &basePath));
}

bool StairsWinderRunCell::isValidRunWidth(double width) const {
  return getStairsRun() && getStairsRun()->checkRunWidthOfWinder(width, nullptr);
}

// -- Legs

const GLine* StairsWinderRunCell::getBasePathSegment(int index) const {
  if (index < 0 || index > 2) return warnAnd("Invalid parameter", nullptr);
  // Index 2 passes the first check but does not exist on a path with two legs, which is caught
  // here. A leg that is no line gives null without a warning.
  if (!getBasePath().isValidIndex(index)) return warnAnd("Parameter is out of range!", nullptr);
  return as<GLine>(getBasePath()[index].get());
}

Err StairsWinderRunCell::getPlacementOrigin(XYZ& origin) const {
  // The origin comes from the location path, not from the base path, so it follows the
  // justification of the run. The output is written only on success, as in the two methods below.
  const auto legs = linesOf(getLocationPath());
  if (!legs || legs->count() < 2) return warnAnd("location line should have more than one line");
  origin = legs->front().getEnd(0);
  return ErrCode::ok;
}

Err StairsWinderRunCell::getRefDir(XYZ& direction) const {
  const auto legs = linesOf(getBasePath());
  if (!legs || legs->count() < 2) return warnAnd("Base line should have more than one line");
  direction = legs->front().getDirVec();
  return ErrCode::ok;
}

// The location path turns as the base path does.
Err StairsWinderRunCell::getLocationPathDirect(XYZ& axis) const {
  const auto legs = linesOf(getBasePath());
  // The first two legs settle the axis; a third one is not looked at.
  const auto found = legs && legs->count() >= 2 ? getTurnAxis((*legs)[0], (*legs)[1]) : std::nullopt;
  if (!found) return warnAnd("should not happen");
  axis = *found;
  return ErrCode::ok;
}

bool StairsWinderRunCell::isCCW() const {
  if (!hasLegs()) return warnAnd("invalid winder", false);
  XYZ axis;
  // An axis that points up means a left turn seen from above, as for a leg along x followed by one
  // along y. False can also mean that no axis was found.
  return getLocationPathDirect(axis) == ErrCode::ok && axis.z > 0;
}

int StairsWinderRunCell::whichSideIsWinderRunOuterSide() const {
  if (getBasePath().empty()) return 0;
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("No run element.", -1);
  Owner<CurveLoop> left, right;
  run->getLeftAndRightBndryCurves(left, right);
  if (!left || !right) return warnAnd("No boundary.", 1);
  // The outer boundary goes the longer way round the corner: with 20 on the left and 14 on the
  // right the answer is 0, for left. Equal lengths give 1. The boundaries are read from the run,
  // so it needs a layout first.
  return lengthOfChain(left->getCurveArray()) > lengthOfChain(right->getCurveArray()) ? 0 : 1;
}

void StairsWinderRunCell::flip() {
  StairsCommonRunCell::flip();
  if (!m_oWinderPattern || !getElement()) return;
  // The base class has turned the run round, so its first steps are now its last, and the two
  // counts change places: 2 and 3 become 3 and 2. The first count is saved because the next call
  // overwrites it.
  const int atBegin = m_oWinderPattern->getNumberOfStraightStepsAtBegin();
  m_oWinderPattern->setNumberOfStraightStepsAtBegin(getElement(), m_oWinderPattern->getNumberOfStraightStepsAtEnd());
  m_oWinderPattern->setNumberOfStraightStepsAtEnd(getElement(), atBegin);
}

// -- Fitting the legs to the run

bool StairsWinderRunCell::roundLegs(OwnerArr<GCurve>& legs, int numTreads, bool atEnd) const {
  // The run is used without a check, so callers must have made sure that there is one. The legs
  // are changed in place, and a failure is posted here, so callers need not post it again.
  const StairsRun& run = *getStairsRun();
  const auto result = roundLegsToTreads(run, legs, numTreads, run.getActualRunWidth(), atEnd);
  if (failed(result)) postFailure(run, getStairsWinderFailure(result));
  return !failed(result);
}

void StairsWinderRunCell::levelLegs() {
  const double bottom = getStairsRun()->getBottomElevation();
  // The legs are read first and opened for writing only if an end is off the bottom elevation, so
  // a path that is already level is not touched. Only the heights change.
  for (int i = 0; i < getBasePath().count(); ++i) {
    const auto* leg = as<GLine>(getBasePath()[i].get());
    if (!leg)
      warn("Where is the line?");
    else if (const auto [start, end] = leg->getEnds();
             !doublesAlmostEqual(start.z, bottom) || !doublesAlmostEqual(end.z, bottom))
      static_cast<GLine&>(*getBasePathFW()[i]).setEnds(atHeight(start, bottom), atHeight(end, bottom));
  }
}

Err StairsWinderRunCell::adjustBasePath(bool matchElevation, bool moveStart, bool moveEnd) {
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("Where is the stairs run?");
  if (run->isDummy() || run->isUnderCreation()) return ErrCode::ok;
  if (!hasLegs()) return warnAnd("Not a winder.");
  // Rounding needs one end that stays, from which the treads are laid off.
  if (moveStart && moveEnd) return warnAnd("Winder does not support adjusting both ends at the same time.");
  if (moveStart || moveEnd) {
    // Rounding works on a copy, so the base path is untouched if it fails. Levelling comes
    // afterwards, on the path that will stay.
    OwnerArr<GCurve> legs = copyCurves(getBasePath());
    if (!roundLegs(legs, run->getActualNumberOfTreads(), moveEnd)) return ErrCode::failed;
    setBasePath(legs);
  }
  if (matchElevation) levelLegs();
  return ErrCode::ok;
}

Err StairsWinderRunCell::adjustBasePathForElevationChanged(bool atBaseEnd) {
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("should not happen");
  if (!hasLegs()) return warnAnd("it seem not a winder run");
  if (!linesOf(getBasePath())) return warnAnd("it should be a line", ErrCode::ok);
  // The legs are levelled first, so the count and the rounding below work on legs at the run's
  // present bottom.
  levelLegs();
  // Legs on which no treads can be counted stay; the layout tells what is wrong with them.
  if (getTreadNumberByLocationPath() < 1) return ErrCode::ok;
  // This picks the end that may move: end 0 of the first leg at the base, otherwise end 1 of the
  // last leg, which is leg 2 on a path with three legs.
  const int leg = atBaseEnd ? 0 : getBasePath().count() - 1, end = atBaseEnd ? 0 : 1;
  // The rounded copy replaces the base path only if its free end has really moved, so a run that
  // already fits is not changed again.
  OwnerArr<GCurve> legs = copyCurves(getBasePath());
  if (failed(roundLegsToTreads(*run, legs, run->getActualNumberOfTreads(), run->getActualRunWidth(), !atBaseEnd)))
    return postFailure(*run, AscendraFailures::WinderLegIsTooShortFailure), ErrCode::failed;
  // The treads are counted as exactly.
  if (vecDist(legs[leg]->getEnd(end), getBasePath()[leg]->getEnd(end)) > almostZero) setBasePath(legs);
  return ErrCode::ok;
}

// The start moves only if the end is joined and the start is not. With both ends joined, or
// neither, the end moves.
Err StairsWinderRunCell::fitLegsToTreads() { return adjustBasePathForElevationChanged(getJoinAt(1) && !getJoinAt(0)); }

std::optional<Trf> StairsWinderRunCell::fitBasePathToTreads(OwnerArr<GCurve> path, int movingEnd, int numTreads,
                                                            double treadDepth) {
  const StairsRun* run = getStairsRun();
  if (!run || !hasLegs() || !linesOf(path)) return warnAnd("error in the location path", std::nullopt);
  // The free leg takes all that the run grows or shrinks by.
  const GCurve& leg = movingEnd == 0 ? *path.front() : *path.back();
  const double oldDepth = getWinderTreadDepth(run, numTreads);
  // The length should change in proportion to the tread depth. With a base path of 20, an old
  // depth of 1 and a new one of 0.9, the goal is 18; if the given path measures 21, the free leg
  // must lose 3. A free leg of 3.5 would keep 0.5, less than one tread, and is refused.
  const double growth = lengthOfChain(getBasePath()) * treadDepth / oldDepth - lengthOfChain(path);
  if (oldDepth <= almostZero || leg.approxLength() + growth < treadDepth)
    return postFailure(*run, AscendraFailures::WinderLegIsTooShortFailure), std::nullopt;
  // The point has to be copied before rounding, because leg refers into the path that is about to
  // change. Reading the new end through it later relies on rounding to alter the curves rather
  // than replace them.
  const XYZ before = leg.getEnd(movingEnd);
  if (!roundLegs(path, numTreads, movingEnd == 1)) return std::nullopt;
  setBasePath(path);
  Trf shift;
  // The shift is how far the free end has moved: from 10 to 12 along x it is 2 along x.
  shift.setToTranslation(leg.getEnd(movingEnd) - before);
  return shift;
}

Err StairsWinderRunCell::roundAndResetLocationPaths(const OwnerArr<GCurve>& locationPaths, bool atEnd,
                                                    int treadNumber) {
  if (treadNumber < 1) return warnAnd("The tread number should be positive!", ErrCode::badArgument);
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("should not happen", ErrCode::badArgument);
  OwnerArr<GCurve> legs = copyCurves(locationPaths);
  // The location path lies beside the centre line by the justification's offset, so the opposite
  // offset leads back to the base path. A location path 1.5 to one side is moved by 1.5 to the
  // other.
  if (const Err err = offsetRunPath(legs, -getRunLocationLineOffsetFromCenterLine(*run)))
    return warnAnd("Failed to calculate base line!", err);
  // Unlike roundLegs(), this posts no failure to the user; the caller gets a warning and an error,
  // and the old base path stays.
  if (failed(roundLegsToTreads(*run, legs, treadNumber, run->getActualRunWidth(), atEnd)))
    return warnAnd("Failed to round base lines by given parameters!");
  setBasePath(legs);
  return ErrCode::ok;
}

// -- Treads

int StairsWinderRunCell::getTreadNumberByLocationPath() const {
  if (!getStairsRun()) return warnAnd("should not happen", 1);
  // A tread lies between two riser lines, so 12 lines make 11 treads.
  return computeRiserLineNumber(getStairsRun(), getLocationPath(), false) - 1;
}

static std::optional<Arr<int>> countRiserLinesPerLeg(const OwnerArr<GCurve>& legs, const OwnerArr<GCurve>& risers) {
  Arr<int> counts(legs.size());
  for (const auto& riser : risers) {
    const auto meeting = intersectRiserWithChain(*riser, legs);
    // A single riser that misses the legs voids the whole count, since a partial one would look
    // complete.
    if (!meeting) return std::nullopt;
    ++counts[meeting->curveIndex];
  }
  return counts;
}

bool StairsWinderRunCell::getTreadNumsByLocationPathSeg(Arr<int>& counts) const {
  if (!getStairsRun() || !m_oWinderPattern) return warnAnd("should not happen", false);
  Lines lines;
  // The risers come from a fresh layout, not from the run, so the counts fit the present legs and
  // settings. They count riser lines per leg and add up to the number of risers; the output stays
  // as it was on failure.
  if (failed(generateLines(lines))) return false;
  auto found = countRiserLinesPerLeg(getLocationPath(), lines.risers);
  // Slanted risers may miss a path that lies beyond a stringer.
  const Justification side = getLocationPathJustification();
  // The second try uses the path along the edge of the run on the same side, where the risers do
  // reach. For the other justifications a missed riser is final.
  if (!found && (side == Justifications::LeftExterior || side == Justifications::RightExterior))
    found = countRiserLinesPerLeg(
        getLocationPathInternal(side == Justifications::LeftExterior ? Justifications::Left : Justifications::Right),
        lines.risers);
  if (found) counts = *found;
  return found.has_value();
}

Err StairsWinderRunCell::getMinWidthOnWalkLine(double& width) const {
  const StairsRun* run = getStairsRun();
  if (!run || !m_oWinderPattern) return warnAnd("Failed to get stairs run or winder pattern");
  Owner<CurveLoop> left, right;
  run->getLeftAndRightBndryCurves(left, right);
  // In a left turn the left boundary is the inner one.
  const CurveLoop* inside = (isCCW() ? left : right).get();
  if (!inside) return ErrCode::failed;
  // The walk line is built from the straight parts of the inner boundary, moved into the run by
  // the offset. Curves that are no lines, such as a fillet arc, are skipped.
  CorneredChain walkLine;
  for (const auto& curve : inside->getCurveArray())
    if (const auto* line = as<GLine>(curve.get()))
      if (walkLine.append(
              offsetInwards(*line, -m_oWinderPattern->getInsideStairPathLocation(), isCCW() ? zAxis : -zAxis), 0) !=
          WinderInternalResult::Ok)
        return ErrCode::failed;

  // Starting from the largest number lets the first distance win. The output is overwritten from
  // here on, so it means something only if the method returns ok.
  width = std::numeric_limits<double>::max();
  std::optional<XYZ> before;
  // The risers have to be in order, since the distance is taken between neighbours. Meeting points
  // at 0, 0.9, 1.5 and 2.4 along a straight walk line give 0.9, 0.6 and 0.9, so the result is 0.6.
  // Where a tread goes round a corner, the distance is the straight one across it.
  for (const Owner<CurveLoop>& riser : run->getOrderedRisers()) {
    const auto* line = riser && riser->numCurves() == 1 ? as<GLine>(riser->first()) : nullptr;
    const auto meeting = line ? intersectRiserWithChain(*line, walkLine.curves) : std::nullopt;
    if (!meeting) return ErrCode::failed;
    if (before) width = std::min(width, vecDist(*before, meeting->point));
    before = meeting->point;
  }
  return ErrCode::ok;
}

void StairsWinderRunCell::updateMinWidthOnWalkLine() {
  double width = 0;
  // The boundaries and risers are those the run already holds, so this belongs after a layout. An
  // empty run or a failed measurement keeps the old width, and the pattern can be used without a
  // check because a measurement without one fails.
  if (getStairsRun() && !getStairsRun()->getCompatibleCrvInfo().empty() && getMinWidthOnWalkLine(width) == ErrCode::ok)
    m_oWinderPattern->setMinimumWidthOnInsideWalkline(getElement(), width);
}
