// How long the legs of winder runs are, and what they hold.
#include "stairs/run/winder/WinderLegs.h"

#include "Orbisk/Relations.h"
#include "Tarvek/Checks.h"
#include "Tarvek/JournalData.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/FailureMessage.h"
#include "curves/CurveArrays.h"
#include "frame/AscendraFailures.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/Warn.h"
#include "layout/winder/StairsBRLinesGenerator.h"
#include "layout/winder/WinderLegLengths.h"
#include "stairs/element/RiserCount.h"
#include "stairs/run/RunPath.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunRegenSteps.h"
#include "stairs/run/winder/StairsWinderRunCell.h"

namespace {
// Matters only for U-shaped runs of the Balanced style, since useOldUShapeWinderLegsLayout answers
// true for the other styles before it looks here. An unset value counts as false.
const JournalDataBool UseOldUShapeWinderLegsLayout("UseOldUShapeWinderLegsLayout");

// Null after a warning, both for a run without a winder cell and for a cell without a pattern. The
// cell keeps ownership, so the pointer must not outlive it.
const StairsWinderPattern* patternOf(const StairsRun* run) {
  const StairsWinderRunCell* cell = run ? run->getWinderRunCell() : nullptr;
  if (!cell) return warnAnd("Get Runcell failed", nullptr);
  return cell->getWinderPattern() ? cell->getWinderPattern() : warnAnd("Get WinderPattern failed", nullptr);
}

// The generator comes without legs: computeRiserLineNumber sets them before it asks for
// boundaries, and computeLengthOfEqaulLegs hands them to the search.
Owner<StairsBRLinesGenerator> generatorOf(const StairsRun* run) {
  const StairsWinderPattern* pattern = patternOf(run);
  return pattern ? pattern->getBoundariesAndRisersLinesGenerator(run) : nullptr;
}

// Empty when the legs are too short for it.
OwnerArr<GCurve> centreLineOf(const StairsRun& run, const OwnerArr<GCurve>& locationPath, bool rounded = false) {
  OwnerArr<GCurve> line;
  // The sign only picks the side of the shift, so the distance goes in as an absolute value and
  // the side as a flag.
  const double offset = run.getWinderOffsetLocationPathToBasePath();
  offsetWinderPath(locationPath, std::abs(offset), offset < 0, line, run.getActualRunWidth() / 2, rounded);
  return line;
}

void lengthen(OwnerArr<GCurve>& line, double atBothEnds) {
  // Treats curve parameters as lengths. A negative amount shortens: with -0.5, a leg from 0 to 10
  // becomes 0.5 to 9.5. The middle leg of a U is left alone. Callers check first that the outer
  // legs are longer than what is cut off.
  line.front()->setEndParam(0, line.front()->getEndParam(0) - atBothEnds);
  line.back()->setEndParam(1, line.back()->getEndParam(1) + atBothEnds);
}

// The part of the centre line that the risers share. Empty when the legs are too short for it.
OwnerArr<GCurve> lineOfRisers(const StairsRun& run, const OwnerArr<GCurve>& locationPath, bool rounded = false) {
  OwnerArr<GCurve> line = centreLineOf(run, locationPath, rounded);
  // A leg exactly as long as the nosing is refused as well, because nothing of it would remain
  // after the cut. With a nosing of 0 this still refuses outer legs without length.
  const double nosing = getNosingAtEndsOfLegs(run);
  if (line.empty() || std::min(line.front()->approxLength(), line.back()->approxLength()) <= nosing) return {};
  lengthen(line, -nosing);
  return line;
}

// Along +Y, then along X, then back.
OwnerArr<GCurve> drawLegs(XYZ point, const Arr<double>& lengths, bool turnsToMinusX) {
  // One direction for each leg, so at most three lengths may come in; two give an L. Lengths 3, 2,
  // 3 from the origin, turning to -X, run through (0,3) and (-2,3) to (-2,0).
  const XYZ directions[] = {{0, 1, 0}, {turnsToMinusX ? -1. : 1., 0, 0}, {0, -1, 0}};
  OwnerArr<GCurve> legs;
  for (int i = 0; i < lengths.count(); ++i) {
    legs.append(makeOwner<GLine>(point, point + directions[i] * lengths[i]));
    point = legs.back()->getEnd(1);
  }
  return legs;
}

// The location path for a centre line with those lengths; empty when a leg would vanish.
OwnerArr<GCurve> drawLocationPath(const StairsRun& run, const XYZ& start, Arr<double> lengths, bool turnsToMinusX) {
  // Positive when the location line lies on the outer side of the turn. Walking along +Y, a turn
  // to -X is a left turn with its outer side on the right; for a turn to +X the sign flips.
  const double outwards = getRunLocationLineOffsetFromCenterLine(run) * (turnsToMinusX ? 1 : -1);
  // A corner lengthens both legs that meet there, so the middle leg of a U grows twice. With 0.5
  // outwards, 4, 3, 4 becomes 4.5, 4, 4.5.
  for (int corner = 1; corner < lengths.count(); ++corner) lengths[corner - 1] += outwards, lengths[corner] += outwards;
  if (lengths.empty()) return {};
  // Only the free ends of the path get the nosing. lineOfRisers takes the same amount off again
  // before it places risers.
  for (double* outer : {&lengths.front(), &lengths.back()}) *outer += getNosingAtEndsOfLegs(run);
  // A location line on the inner side shortens the legs, possibly below zero, and such a leg would
  // be drawn backwards.
  if (std::ranges::any_of(lengths, [](double length) { return length < almostZero; })) return {};
  return drawLegs(start, lengths, turnsToMinusX);
}

// A run that starts and ends with a riser has one tread fewer than risers: 10 risers give 9
// treads. Without a riser at either end they give 11, and with one at the start only, 10.
int treadsFor(const StairsRun& run, int numRisers) {
  return numRisers + !run.getBeginWithRiser() - run.getEndWithRiser();
}
int risersIn(const StairsRun& run, double height) {
  return RiserCount::whole(height, run.getActualRiserHeight(), almostZero);
}
}  // namespace

// -- What legs hold

double getNosingAtEndsOfLegs(const StairsRun& run) {
  // Zero also stands for a missing pattern or missing data, so callers can add or subtract the
  // result without asking how the type measures.
  const StairsWinderPattern* pattern = patternOf(&run);
  const Owner<StairsWinderData> data = pattern ? pattern->computeWinderData(&run) : nullptr;
  return data && !data->measuredByRiserLines ? data->nosingLength : 0;
}

// Two kinds of failure: 0 when there is no generator or the base line points cannot be computed,
// -1 when the legs are too short or the boundaries fail. Boundaries are generated before the
// points are asked for.
int computeRiserLineNumber(const StairsRun* run, const OwnerArr<GCurve>& locationPath, bool countRemainder) {
  Owner<StairsBRLinesGenerator> generator = generatorOf(run);
  if (!generator) return 0;
  const OwnerArr<GCurve> legs = lineOfRisers(*run, locationPath);
  if (legs.empty()) return -1;
  generator->setBasePath(legs);
  if (failed(generator->generateBoundaries())) return -1;
  XYZ last;
  if (failed(generator->computeBaseLinePoints()) || failed(generator->getLastPntOfBaseLinePnts(last)))
    return warnAnd("Failed to compute baseline points", 0);
  // What is left of the last leg behind the last point. With countRemainder, more than half a
  // tread counts as one more riser: at a depth of 0.9, a rest of 0.5 counts and 0.4 does not.
  const double rest = legs.back()->getEndParam(1) - legs.back()->invertPoint(last, false);
  return generator->getRiserNum() + (countRemainder && rest > run->getActualTreadDepth() / 2);
}

// Measures on the centre line with rounded corners, whereas computeRiserLineNumber takes it
// unrounded. Bad input and legs that are too short give 0 after a warning, so 0 is not a usable
// depth.
double getWinderTreadDepth(const StairsRun* run, int numTreads) {
  if (!run || numTreads < 2) return warnAnd("Wrong Input Argument", 0);
  if (!run->isWinderRun()) return warnAnd("Get Runcell failed", 0);
  const OwnerArr<GCurve> line = lineOfRisers(*run, run->getWinderRunCell()->getLocationPath(), true);
  return line.empty() ? warnAnd("Failed to compute baseline", 0) : findChordDividing(line, numTreads);
}

// The length must not be null. It is counted along the location path, while the search itself
// works on the centre line.
WinderAlgorithmResult computeLengthOfEqaulLegs(const StairsRun* run, double middleLength, double* length) {
  Owner<StairsBRLinesGenerator> generator = generatorOf(run);
  if (!generator) return WinderAlgorithmResult::Failed;
  const int numRisers = run->getNumOfRisersLinesInLayoutInfo();
  // Each outer leg starts long enough to hold the treads of the whole run by itself, so the search
  // begins with room to spare: 12 risers at 0.9 give 10.8.
  const double enough = numRisers * run->getActualTreadDepth();
  OwnerArr<GCurve> legs = centreLineOf(*run, drawLegs({}, {enough, middleLength, enough}, false));
  if (legs.empty()) return warnAnd("Failed to compute baseline", WinderAlgorithmResult::Failed);
  // The search answers for the centre line without nosing; the offset and the nosing turn that
  // into a leg of the location path. They are added whatever the result, so the length counts only
  // on success.
  const WinderAlgorithmResult result = generator->findEqualLegLength(std::move(legs), numRisers, *length);
  *length += run->getWinderOffsetLocationPathToBasePath() + getNosingAtEndsOfLegs(*run);
  return result;
}

// Works on the legs in place. The nosings are cut off so that rounding sees only the length the
// treads share, and put back afterwards, also when rounding fails.
WinderAlgorithmResult roundLegsToTreads(const StairsRun& run, OwnerArr<GCurve>& legs, int numTreads, double runWidth,
                                        bool atEnd) {
  const double nosing = legs.empty() ? 0 : getNosingAtEndsOfLegs(run);
  if (nosing > 0) {
    // Tests the leg at the end that stays: the first when the end moves, the last when the start
    // moves. On this refusal the legs are still unchanged.
    if ((atEnd ? legs.front() : legs.back())->approxLength() <= nosing)
      return WinderAlgorithmResult::LegTooShortOrRunWidthTooGreat;
    lengthen(legs, -nosing);
  }
  const WinderAlgorithmResult result = roundBaseLinesEnd(legs, numTreads, run.getActualTreadDepth(), runWidth, atEnd);
  if (nosing > 0) lengthen(legs, nosing);
  return result;
}

// -- Legs for a new run

// What the operation answers; whoever asked learns of an error.
static Err answerLegs(const StairsRun& run, Err err) {
  // Hands the error back as it came, so it can wrap a return statement. Success, or a run without
  // a document, reports nothing.
  if (ADocument* document = err ? run.getDocument() : nullptr)
    reportRefusal(*document, FailureMessage(AscendraFailures::WinderGenericError).getDescriptionText());
  return err;
}

// The L shape is tested first because useOldUShapeWinderLegsLayout warns when asked about an L.
// Only the second branch needs answerLegs here, since the even layout reports its own errors and
// the search does not.
Err StairsRun::createWinderLocationPath(double height, const XYZ& start, bool isLShape, bool turnsToMinusX) {
  const int numRisers = risersIn(*this, height);
  return isLShape || StairsWinderRunUtils::useOldUShapeWinderLegsLayout(this)
             ? createWinderLocationPath(numRisers, start, isLShape, turnsToMinusX)
             : answerLegs(*this, createWinderLocationPathForUShapeNew(numRisers, start, turnsToMinusX, nullptr));
}

// Path for an L, or for a U in the old layout: one computed set of leg lengths, with no search and
// no check of the resulting layout. A run of another kind gets a warning rather than a reported
// refusal.
Err StairsRun::createWinderLocationPath(int riserCount, const XYZ& start, bool isLShape, bool turnsToMinusX) {
  if (riserCount < 2) return answerLegs(*this, ErrCode::failed);
  if (!isWinderRun()) return warnAnd("The method is applicable to winder run only.", ErrCode::notApplicable);
  const Arr<double> lengths =
      computeEvenLegLengths(treadsFor(*this, riserCount), getActualTreadDepth(), m_actualRunWidth, isLShape);
  const OwnerArr<GCurve> path = drawLocationPath(*this, start, lengths, turnsToMinusX);
  return answerLegs(*this, path.empty() ? ErrCode::failed : resetWinderLocationPath(path));
}

// Tries splits of the treads between middle and outer legs until the cell accepts one. Too few
// risers or treads are turned down first, with a warning and without a failure message.
Err StairsRun::createWinderLocationPathForUShapeNew(int riserCount, const XYZ& start, bool turnsToMinusX,
                                                    Owner<FailureMessage>* failure) {
  if (bool isLShaped = false; !isWinderRun(&isLShaped) || isLShaped)
    return warnAnd("The method is applicable to U Shape winder run only.", ErrCode::notApplicable);
  const StairsWinderPattern* pattern = getWinderRunCell()->getWinderPattern();
  if (!pattern) return warnAnd("The winder has no widner pattern assigned!", ErrCode::notApplicable);
  if (riserCount < 2) return warnAnd("Bad argument: The U Shape winder, at least, has 2 risers.", ErrCode::failed);
  // The risers at the ends decide here: 3 risers with one at each end make only 2 treads and are
  // refused, while 3 with one at the start only make 3 and pass.
  const int numTreads = treadsFor(*this, riserCount);
  if (numTreads < 3) return warnAnd("Bad argument: The U Shape winder, at least, has 3 treads.", ErrCode::failed);

  // Starts with a single tread in the middle, so the first valid layout is the one with the
  // smallest count there. The loop has no limit of its own; it ends through the exits inside.
  for (int inMiddle = 1;; ++inMiddle) {
    const auto legs = computeUShapeLegLengths(numTreads, inMiddle, getActualTreadDepth(), m_actualRunWidth);
    if (!legs) return ErrCode::failed;
    // Stops once the outer legs hold fewer treads than the straight steps the pattern wants at
    // both ends together. With 2 at the start and 1 at the end, 3 outer treads go on and 2 stop.
    if (legs->numOuterTreads - pattern->getNumberOfStraightStepsAtBegin() < pattern->getNumberOfStraightStepsAtEnd())
      break;
    const OwnerArr<GCurve> path = drawLocationPath(*this, start, legs->lengths, turnsToMinusX);
    // A leg would vanish with this split, but one with more treads in the middle may still work.
    if (path.empty()) continue;
    // hasValidLayout judges the path the cell has, so each candidate must be set on the run first.
    // A failed search does not bring the earlier path back.
    resetWinderLocationPath(path);
    if (getWinderRunCell()->hasValidLayout(nullptr)) return ErrCode::ok;
  }
  if (failure) *failure = makeOwner<FailureMessage>(AscendraFailures::WinderGenericError);
  return ErrCode::failed;
}

// Takes a location path, not a centre line; the cell derives its base path from it.
Err StairsRun::resetWinderLocationPath(const OwnerArr<GCurve>& locationPath) {
  StairsWinderRunCell* cell = getWinderRunCellFW();
  if (!cell) return warnAnd("The run is not winder run!", ErrCode::failed);
  // The start points are compared too, so that the direction of a leg counts and not just its
  // shape.
  const auto isSame = [](const Owner<GCurve>& a, const Owner<GCurve>& b) {
    return a && b && arcsOrLinesAreTheSame(*a, *b) && vecAlmostEqual(a->getEnd(0), b->getEnd(0));
  };
  // An unchanged path ends here, so no step to adjust the run length is queued for it. A different
  // number of legs counts as a change.
  if (std::ranges::equal(locationPath, cell->getLocationPath(), isSame)) return ErrCode::ok;
  if (const Err err = cell->setBasePathBySettingLocationPath(locationPath)) return err;
  // Whatever was drawn, the legs end with the treads.
  getDocAccess().addStepIfConsistent(createAdjustRunLengthStep(getId(), findMovingEnd(true)));
  return ErrCode::ok;
}

// The offset as seen from the turn: positive when the location line lies on the outer side, as in
// drawLocationPath. An offset of 1.5 stays 1.5 for a left turn and becomes -1.5 for a right one.
// Failure gives 0, which reads as the centre line.
double StairsRun::getWinderOffsetLocationPathToBasePath() const {
  const StairsWinderRunCell* cell = getWinderRunCell();
  if (!cell) return warnAnd("Failed to get WinderRunCell", 0);
  XYZ axis;
  if (cell->getLocationPathDirect(axis) != ErrCode::ok)
    return warnAnd("failed to get direction of winder locationPath", 0);
  return getRunLocationLineOffsetFromCenterLine(*this) * (axis.z > 0 ? 1 : -1);
}

// Ask only for U-shaped runs with a pattern; others get false after a warning. The search in
// createWinderLocationPathForUShapeNew thus serves the Balanced style alone, and the journal value
// can switch it off there.
bool StairsWinderRunUtils::useOldUShapeWinderLegsLayout(const StairsRun* dummyrun) {
  checks(FUNCTION_ID).notNull(dummyrun, "dummyrun");
  if (bool isLShaped = false; !dummyrun->isWinderRun(&isLShaped) || isLShaped)
    return warnAnd("The method is applicable to U Shape winder run only.", false);
  const StairsWinderPattern* pattern = dummyrun->getWinderRunCell()->getWinderPattern();
  if (!pattern) return warnAnd("No winder pattern was defined for this run.", false);
  return pattern->getWinderStyle() != StairsWinderStyle::Balanced ||
         UseOldUShapeWinderLegsLayout.getValue().value_or(false);
}

// Answers by really laying the legs from the origin, so the path of the run passed in is replaced.
// Use it on a run whose path need not be kept.
bool StairsWinderRunUtils::canCreateValidWinderLayoutForDummy(StairsRun* dummyRun, bool isLShape, bool turnsToMinusX,
                                                              Owner<FailureMessage>* failure) {
  checks(FUNCTION_ID).notNull(dummyRun, "dummyRun");
  const int numRisers = risersIn(*dummyRun, dummyRun->getRunHeight());
  // The search has already had each candidate checked by the cell, so its result is the answer.
  // The even layout below is not checked while it is made and needs hasValidLayout afterwards.
  if (!isLShape && !useOldUShapeWinderLegsLayout(dummyRun))
    return dummyRun->createWinderLocationPathForUShapeNew(numRisers, {}, turnsToMinusX, failure) == ErrCode::ok;
  if (dummyRun->createWinderLocationPath(numRisers, {}, isLShape, turnsToMinusX) == ErrCode::ok)
    return dummyRun->getWinderRunCell()->hasValidLayout(failure);
  if (failure) *failure = makeOwner<FailureMessage>(AscendraFailures::WinderLegTooShortOrRunWidthTooGreatFailure);
  return false;
}

// -- What a run answers for its winder cell

Err StairsRun::computeBoundariesAndRiserLines(OwnerArr<GCurve>* pWinderInteriorBoundaries,
                                              OwnerArr<GCurve>* pWinderExteriorBoundaries,
                                              OwnerArr<GCurve>* pWinderRiserLines) const {
  // All three outputs are required. A run of another kind answers notApplicable and a winder
  // without a pattern answers failed, so callers can tell them apart.
  checks(FUNCTION_ID)
      .notNull(pWinderInteriorBoundaries, "pWinderInteriorBoundaries")
      .notNull(pWinderExteriorBoundaries, "pWinderExteriorBoundaries")
      .notNull(pWinderRiserLines, "pWinderRiserLines");
  if (!isWinderRun()) return warnAnd("This method should be called only against Winder run!", ErrCode::notApplicable);
  const StairsWinderPattern* pattern = getWinderRunCell()->getWinderPattern();
  if (!pattern) return warnAnd("No winder pattern was defined for this run", ErrCode::failed);
  return pattern->computeBoundariesAndRiserLines(this, pWinderInteriorBoundaries, pWinderExteriorBoundaries,
                                                 pWinderRiserLines);
}

static const char* const onlyForWinders = "this should only be called for a winder run";

// For other kinds of run the origin is not written, so test the result before using it.
Err StairsRun::getPlacementOrigin(XYZ& origin) const {
  return isWinderRun() ? getWinderRunCell()->getPlacementOrigin(origin) : warnAnd(onlyForWinders, ErrCode::failed);
}
Err StairsRun::getRefDir(XYZ& direction) const {
  return isWinderRun() ? getWinderRunCell()->getRefDir(direction) : warnAnd(onlyForWinders, ErrCode::failed);
}

// Tests a width the run does not have yet: the walk line must fit in it, the legs must still round
// to the current number of treads, and the rounded legs must allow the shift to the location line.
bool StairsRun::checkRunWidthOfWinder(double width, Owner<FailureMessage>* failure) const {
  const StairsWinderPattern* pattern = patternOf(this);
  if (!pattern) return false;
  const auto refuse = [&](const FailureDefinitionId& id) {
    if (failure) *failure = makeOwner<FailureMessage>(id, getId());
    return false;
  };
  // A walk line exactly at the edge passes: an offset of 1.0 is fine for a width of 1.0 and
  // refused for 0.95.
  if (pattern->getInsideStairPathLocation() > width + almostZero)
    return refuse(AscendraFailures::WinderRunWidthLessThanWalkLineOffsetFailure);
  // A copy, because rounding moves an end and this test must leave the run as it is. Without legs
  // there is nothing more the width could conflict with.
  OwnerArr<GCurve> legs = copyCurves(getWinderRunCell()->getBasePath());
  if (legs.empty()) return true;
  if (const auto result = roundLegsToTreads(*this, legs, getActualNumberOfTreads(), width, true); failed(result))
    return refuse(getStairsWinderFailure(result));
  // Shifts the rounded centre line, not the original one, as rounding may have shortened a leg too
  // much for the offset.
  return offsetRunPath(legs, getRunLocationLineOffsetFromCenterLine(*this)) == ErrCode::ok;
}

// The coordinates are written only after every test has passed, so on false they keep their old
// values. Asking isWinderRun first keeps other runs from raising the warning in
// getPlacementOrigin.
bool DLLAccess_AscendraDBImpl::getWinderRunPlacementOrigin(const Element* element, double* x, double* y,
                                                           double* z) const {
  const auto* run = as<StairsRun>(element);
  XYZ origin;
  if (!run || !run->isWinderRun() || run->getPlacementOrigin(origin) != ErrCode::ok) return false;
  assignOutput(x, origin.x);
  assignOutput(y, origin.y);
  assignOutput(z, origin.z);
  return true;
}
