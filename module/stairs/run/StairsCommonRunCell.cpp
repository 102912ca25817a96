/*
 * Keeps the base path of a run and the justification from which its location path is derived. The
 * location path is not stored: it is a copy of the base path moved sideways by an offset that
 * depends on the run and stringer widths, and setting it applies the opposite offset. Writes to
 * the base path go through one accessor that announces the change to regeneration. After an edit
 * the path is brought back to the length its treads need, and the logic joins at the two ends
 * decide which end gives way. Changes of height are passed on through the joins to neighbouring
 * components.
 */
#include "stairs/run/StairsCommonRunCell.h"

#include "Lumora/Pick.h"
#include "Orbisk/CurveLoop.h"
#include "Orbisk/Face.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/ParameterValue.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/RegenStep.h"
#include "curves/CurveArrays.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/ModuleEntry.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "stairs/editing/Handles.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/run/RunPath.h"
#include "stairs/run/StairsRun.h"

using Justifications = StairsRunLocationPathJustification;

RUNTIME_CLASS_IMPL(StairsCommonRunCell, 2, makeADDEntry("m_baseLines", &Self::m_baseLines),
                   makeADDEntry("m_locationPathJustification", &Self::m_locationPathJustification))

namespace {
constexpr ElementId justificationParameter(RunParameter::locationPathJustification);

// The widths are read anew at each call, so offsetting out and back cancels only while the widths
// stay the same.
double getLocationPathOffset(const StairsRun& run, StairsCommonRunCell::Justification justification) {
  return getRunLocationLineOffsetFromCenterLine(run.getActualRunWidth(), run.getLeftStringerWidth(),
                                                run.getRightStringerWidth(), justification);
}

}  // namespace

// -- Base path

OwnerArr<GCurve>& StairsCommonRunCell::getBasePathFW() {
  // The element must be touched before its data changes, and the reference is handed out for
  // writing in place. Merely calling this marks the path as changed, so use m_baseLines for
  // reading.
  preTouchElement();
  markAtomTouched(StairsComponentAtom::runPath);
  return m_baseLines;
}

void StairsCommonRunCell::setBasePath(const Arr<const GCurve*>& curves) {
  OwnerArr<GCurve> copies;
  // The copies are complete before the old path is replaced, so the given pointers may point into
  // the present base path, as those from getStairsPath do. Null entries keep their places.
  for (const GCurve* curve : curves) copies.append(curve ? curve->copy() : nullptr);
  getBasePathFW() = std::move(copies);
}

void StairsCommonRunCell::setBasePath(const OwnerArr<GCurve>& curves) {
  OwnerArr<GCurve> copies = copyCurves(curves);
  getBasePathFW() = std::move(copies);
}

void StairsCommonRunCell::setBasePath(const GCurve* pBaseCurve) {
  checks(FUNCTION_ID).notNull(pBaseCurve, "pBaseCurve");
  setBasePath(Arr<const GCurve*>{pBaseCurve});
}

// Works on a path of exactly one straight, horizontal line and fits its length to the number of
// treads times the tread depth. The flags say which ends may move; with neither set, only the
// height can change.
Err StairsCommonRunCell::adjustBasePath(bool matchElevation, bool moveStart, bool moveEnd) {
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("Where is the stairs run?");
  // These runs keep their path as it is, and the call still counts as a success.
  if (run->isDummy() || run->isUnderCreation()) return ErrCode::ok;
  if (m_baseLines.count() != 1) return ErrCode::failed;
  const auto* old = as<GLine>(m_baseLines[0].get());
  if (!old) return m_baseLines[0] ? ErrCode::failed : warnAnd("Where is the base path?");
  const auto [start, end] = old->getEnds();
  if (!doublesAlmostEqual(start.z, end.z)) return warnAnd("Run base line is supposed to be horizontal.");

  const StairsElement* stairs = run->getStairs();
  const double wanted = stairs ? run->getActualNumberOfTreads() * stairs->getActualTreadDepth() : 0;
  if (moveStart || moveEnd) {
    const double length = vecDist(start, end);
    if (std::abs(wanted) <= almostZero || length <= almostZero) return ErrCode::failed;
    // When both ends may move, each takes half. Ten treads of 0.9 want a length of 9; a line of 8
    // then grows by 0.5 at each end, or by 1 at a single end. The start moves by the negative
    // amount, since lowering its parameter lengthens the line.
    const double growth = (wanted - length) / (moveStart && moveEnd ? 2 : 1);
    for (const int moving : {0, 1})
      if (std::abs(growth) > almostZero && (moving ? moveEnd : moveStart))
        getBasePathFW()[0]->setEndParam(moving, old->getEndParam(moving) + (moving ? growth : -growth));
  }
  // The line is edited in place, so old already shows the new ends here and the length just set is
  // kept while both ends go to the run's bottom elevation.
  if (const double bottom = run->getBottomElevation(); matchElevation && !doublesAlmostEqual(start.z, bottom))
    static_cast<GLine&>(*getBasePathFW()[0])
        .setEnds(atHeight(old->getEnd(0), bottom), atHeight(old->getEnd(1), bottom));
  // A mismatch is only reported; the adjusted path stays and the result is still ok.
  if (!doublesAlmostEqual(old->approxLength(), wanted)) warn("Self-check failed after adjusting base path.");
  return ErrCode::ok;
}

Err StairsCommonRunCell::adjustFreeEnd(bool matchElevation) {
  // The start moves only if it is free while the end is joined. In the other three cases,
  // including both ends joined or both free, the end moves.
  const bool movesStart = getJoinAt(1) && !getJoinAt(0);
  return adjustBasePath(matchElevation, movesStart, !movesStart);
}

Err StairsCommonRunCell::adjustBasePathForElevationChanged(bool) { return warnAnd("should be overrided", ErrCode::ok); }

std::optional<Trf> StairsCommonRunCell::fitBasePathToTreads(OwnerArr<GCurve>, int, int, double) {
  return warnAnd("unknow run cell", std::nullopt);
}

Err StairsCommonRunCell::genericTrfImpl(const Pick*, const MovePickPredicate&, const TrfInfo&, Arr<Atom>*) {
  constexpr Err notOverridden = 87;
  return warnAnd("The base function should not be called and reached!", notOverridden);
}

// -- What the kinds of runs share

std::optional<Err> StairsCommonRunCell::prepareLayout(Arr<Atom>* parents) const {
  // With parents given, this only lists what the layout depends on and answers ok. Without them,
  // no value means that the layout may go ahead, while any value ends it: an error, or ok once a
  // failure has been posted for the user.
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("where is the run?");
  if (parents) {
    for (std::int64_t parameter : {RunParameter::actualRiserHeight, RunParameter::actualTreadDepth,
                                   RunParameter::actualRunWidth, RunParameter::bottomElevation})
      parents->append(Atom(AtomKind::parameter, run->getId(), parameter));
    parents->append(Atom(StairsComponentAtom::runCell, run->getId()));
    return ErrCode::ok;
  }
  const StairsElement* stairs = run->getStairs();
  if (!stairs) return warnAnd("Where is the stairs element?");
  // A run may not start below its stairs, apart from a tolerance of almostZero; the debug mode
  // lifts this rule.
  if (DebugModes::ECO_AllowRunBottomLowerStairsBottom.isOn() ||
      stairs->getStairsBottomElevation() - almostZero <= run->getBottomElevation())
    return std::nullopt;
  postFailure(*run, AscendraFailures::RunBottomUnderStairsBottomFailure);
  return ErrCode::ok;
}

const Face* StairsCommonRunCell::getPickedFace(const Pick* pick) const {
  // A tag of -1 means that nothing was picked. Geometry other than a face also gives null.
  const int tag = getPickedTag(pick);
  return tag == -1 ? nullptr : as<Face>(getElement()->getGeometryFromId(tag));
}

// The free ends of what lies beyond stay at their heights when there is a run that can make up for it.
void StairsCommonRunCell::moveNeighbours(const StairsLogicJoin& join, const Trf& trf, double rise) const {
  if (std::abs(rise) <= almostZero && trf.isIdentity()) return;
  const StairsRun& run = *getStairsRun();
  ElementIdSet ids;
  StairsUtils::getStairsComponetsConnectToLogicJoin(run.getDocAccess(), join, ids);
  // Ids that are neither run nor landing give null here and do not count. The one answer is passed
  // for both flags below.
  const bool hasRun = std::ranges::any_of(ids, [&](ElementId id) {
    const auto* component = run.getOther<StairsRunAndLanding>(id);
    return component && component->isRun();
  });
  StairsUtils::applyTrfAndElevationChangeToComponets(run.getDocAccess(), ids, trf, rise, hasRun, hasRun);
}

const StairsLogicJoin* StairsCommonRunCell::getJoinAt(int end) const {
  return getLogicInfoAtEnd(end == 0 ? StairsComponentLogicJoinEndType::ET_RunStart
                                    : StairsComponentLogicJoinEndType::ET_RunEnd);
}

void StairsCommonRunCell::shiftEnd(int end, double rise) {
  // Only the elevation of the one end is set here. Components joined to it do not follow unless
  // moveNeighbours is called, as shiftJoinedEnd does.
  StairsRun& run = *getStairsRunFW();
  end == 0 ? run.setBottomElevation(run.getBottomElevation() + rise)
           : run.setTopElevation(run.getTopElevation() + rise);
}

void StairsCommonRunCell::shiftJoinedEnd(const StairsLogicJoin& join, int end, double rise) {
  shiftEnd(end, rise);
  moveNeighbours(join, Trf(), rise);
}

Err StairsCommonRunCell::pullAgainstLanding(const StairsLogicJoin& join, int end, double upstairs, double length) {
  const StairsRun& run = *getStairsRun();
  // A positive upstairs shortens the run at its start but lengthens it at its end, hence the sign.
  // At least half a tread must remain: with length 10 and depth 1, pulling the start up by 9.6
  // leaves 0.4 and is refused.
  if (length + (end == 0 ? -upstairs : upstairs) < run.getActualTreadDepth() / 2) return ErrCode::failed;
  const int numTreads = RiserCount::nearest(-upstairs, run.getActualTreadDepth());
  if (numTreads == 0) return ErrCode::ok;
  if (join.getPeerJoinEndType() != StairsComponentLogicJoinEndType::ET_Landing) return warnAnd("No run chain now.");
  // The pulled end keeps its height and the opposite end takes up the change. Pulling the start
  // down by two treads adds two risers at the top; pulling the end down by two takes them away by
  // raising the bottom. Both are a positive rise, so one sign serves both ends. The tests above
  // come first so that a refusal changes nothing.
  shiftJoinedEnd(join, 1 - end, numTreads * run.getActualRiserHeight());
  return ErrCode::ok;
}

// -- Location path

OwnerArr<GCurve> StairsCommonRunCell::getLocationPathInternal(Justification justification) const {
  checks(FUNCTION_ID).inEnum<Justifications>(justification, "justification");
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("Where is the stairs run?", OwnerArr<GCurve>());
  // The offset is applied to copies, so the base path stays untouched. An offset that fails gives
  // an empty path, which callers have to test for.
  OwnerArr<GCurve> path = copyCurves(m_baseLines);
  if (offsetRunPath(path, getLocationPathOffset(*run, justification)) != ErrCode::ok) path.clear();
  return path;
}

Err StairsCommonRunCell::setBasePathBySettingLocationPath(const OwnerArr<GCurve>& locationPath) {
  if (locationPath.empty()) return ErrCode::failed;
  OwnerArr<GCurve> path = copyCurves(locationPath);
  // A centred path already is the base path, so this case needs neither the run nor its widths.
  if (m_locationPathJustification != Justifications::Center) {
    const StairsRun* run = getStairsRun();
    checks(FUNCTION_ID).notNull(run, "run");
    if (offsetRunPath(path, -getLocationPathOffset(*run, m_locationPathJustification)) != ErrCode::ok)
      return warnAnd("Failed to calculate location path by offset base line!");
  }
  // Stored only after the offset has succeeded; on failure the old base path remains.
  getBasePathFW() = std::move(path);
  return ErrCode::ok;
}

void StairsCommonRunCell::setLocationPathJustification(Justification justification) {
  checks(FUNCTION_ID).inEnum<Justifications>(justification, "justification");
  // The parameter is marked only on a real change, so setting the same value again triggers no
  // regeneration. The base path itself is not moved here.
  if (changeField(m_locationPathJustification, justification))
    markAtomTouched(AtomKind::parameter, justificationParameter.asInteger64());
}

void StairsCommonRunCell::flipLocationPathJustification() {
  // By justification.
  constexpr Justification flipped[] = {Justifications::Right, Justifications::Center, Justifications::Left,
                                       Justifications::RightExterior, Justifications::LeftExterior};
  // The value serves as an index into the table, so it is tested first. The table must follow the
  // order of the enumeration and pair its entries both ways, because turnOntoLocationPath flips a
  // second time to undo the first.
  if (!Enum::isValid<Justifications>(m_locationPathJustification))
    return warn("Unknown run location path justification");
  setLocationPathJustification(flipped[m_locationPathJustification]);
}

Err StairsCommonRunCell::turnOntoLocationPath(const OwnerArr<GCurve>& locationPath) {
  // The length has to be taken before the path is replaced, as it is compared with the new one
  // below.
  const double length = lengthOfChain(m_baseLines);
  // Walking the other way swaps left and right. The flip must precede setting the path, which
  // reads the justification for its offset; if that fails, a second flip restores the old value.
  flipLocationPathJustification();
  if (const Err err = setBasePathBySettingLocationPath(locationPath)) return flipLocationPathJustification(), err;
  // Between supports of unequal widths the run moves sideways, and its treads need a curved path of another length.
  if (doublesAlmostEqual(lengthOfChain(m_baseLines), length)) return ErrCode::ok;
  // With exactly one end joined, the free end takes the whole change. With both or neither joined,
  // no end is preferred and the change is shared.
  return !getJoinAt(0) == !getJoinAt(1) ? adjustBothEnds() : adjustFreeEnd(false);
}

// By halves: where the start lies decides how the treads lie about the corners of a winder, and so how long it gets.
Err StairsCommonRunCell::adjustBothEnds() {
  constexpr int mostPasses = 50;  // some five are enough
  for (int pass = 0;; ++pass) {
    // Taken before the adjustment, which moves only the end; the difference afterwards is the full
    // growth of this pass.
    const double before = m_baseLines.back()->getEndParam(1);
    if (const Err err = adjustBasePath(true, false, true)) return err;
    const double half = (m_baseLines.back()->getEndParam(1) - before) / 2;
    // Reaching the limit of passes also counts as success, and the path then stays as the last
    // adjustment left it.
    if (std::abs(half) < almostZero || pass == mostPasses) return ErrCode::ok;
    OwnerArr<GCurve>& path = getBasePathFW();
    // The growth is spread over both ends without changing the length. If the end went from 10 to
    // 12 with the start at 0, half is 1, and the path now runs from -1 to 11, still 12 long. The
    // next pass tests whether the treads still fit from the new start.
    path.front()->setEndParam(0, path.front()->getEndParam(0) - half);
    path.back()->setEndParam(1, before + half);
  }
}

// The location path keeps its place while its direction is reversed; the base path is then derived
// from it anew with the flipped justification.
void StairsCommonRunCell::flip() {
  OwnerArr<GCurve> path = getLocationPath();
  if (path.empty()) return warn("Cannot get location path.");
  reverseCurves(path);
  turnOntoLocationPath(path);
}

// -- What others ask of the shape

Arr<const GCurve*> StairsCommonRunCell::getStairsPath() const { return pointersTo(m_baseLines); }

void StairsCommonRunCell::getCurvesForAutomaticLanding(EndType end, Owner<GCurve>& path, Owner<GCurve>&,
                                                       Owner<GCurve>&) const {
  // Only the path is filled, with the first curve for the start of the run and the last for its
  // end. The other two outputs are left alone, and so is the path when there is no base line or no
  // run.
  checks(FUNCTION_ID).inEnum<StairsComponentLogicJoinEndType>(end, "joinEndType");
  if (m_baseLines.empty() || !getStairsRun()) return;
  OwnerArr<GCurve> curves = getStairsRun()->getStairsPath()->relinquishCurves();
  path = std::move(end == StairsComponentLogicJoinEndType::ET_RunStart ? curves.front() : curves.back());
}

Err StairsCommonRunCell::getDataForRunWidthDimCreation_(int& curveId, int* endIndexes, Owner<GLine>* line) const {
  const auto fail = [](const char* text) { return warnAnd(text); };
  const StairsRun* run = getStairsRun();
  if (!run) return fail("Where is the stairs run?");
  const Arr<const CurveLoop*> nosings = run->getOrderedNosingCurvesRef();
  if (nosings.empty()) return fail("Fail to get ordered risers");
  const GCurve* first = nosings.front() ? nosings.front()->first() : nullptr;
  if (!first) return fail("Invalid first riser curve");
  // The line is optional, and only a caller who wants it needs the first riser to be straight. The
  // cast below relies on this test of the curve type. The caller receives a reversed copy and owns
  // it.
  if (line) {
    if (first->curveType() != CurveType::Line) return fail("Fail to get dimension reference line");
    Owner<GCurve> copy = first->copy();
    copy->flip();
    line->acquire(static_cast<GLine*>(copy.relinquish()));
  }
  curveId = static_cast<int>(first->getId());
  // The dimension runs between the two ends of the riser curve, so the caller's array must have
  // room for two indexes.
  endIndexes[0] = 0;
  endIndexes[1] = 1;
  return ErrCode::ok;
}

const StairsLogicJoin* StairsCommonRunCell::getLogicInfoAtEnd(EndType end) const {
  return getStairsRun() ? getStairsRun()->getLogicJoinInfo().findAtEnd(end) : nullptr;
}

StairsLogicJoin* StairsCommonRunCell::getLogicInfoAtEndFW(EndType end) {
  // The join is looked up for reading first, so an end without one does not touch the element.
  if (!getLogicInfoAtEnd(end)) return nullptr;
  preTouchElement();
  return const_cast<StairsLogicJoin*>(getLogicInfoAtEnd(end));
}

// -- What the host asks

void StairsCommonRunCell::getDetermRegenSteps(const Element& element, OwnerArr<RegenStep>& steps) const {
  const ElementId id = element.getId();
  // The step does no work of its own but makes the cell's atom depend on the path and its two
  // ends. Marking runPath in getBasePathFW thus reaches the layout, which names runCell as a
  // parent in prepareLayout.
  steps.append(makeOwner<DoNothingStep>(
      Atom(StairsComponentAtom::runCell, id),
      Arr<Atom>{Atom(StairsComponentAtom::locationPathEnd, id, 0), Atom(StairsComponentAtom::locationPathEnd, id, 1),
                Atom(StairsComponentAtom::runPath, id)}));
}

// These have to include the atoms used in getDetermRegenSteps: the cell, the path and both path
// ends.
void StairsCommonRunCell::getAllAtoms(Arr<Atom>& atoms) const {
  const ElementId id = getElement()->getId();
  for (int kind : {StairsComponentAtom::runCell, StairsComponentAtom::runPath}) atoms.append(Atom(kind, id));
  for (int end : {0, 1}) atoms.append(Atom(StairsComponentAtom::locationPathEnd, id, end));
}

Owner<ParameterValue> StairsCommonRunCell::getParameterValue_(ElementId id) const {
  if (id == justificationParameter) return makeOwner<IntegerParameterValue>(m_locationPathJustification);
  return StairsRunCellBase::getParameterValue_(id);
}

Err StairsCommonRunCell::setParameterValue_(ElementId id, const ParameterValue& value) {
  // The justification is handled here only if the value is an integer; everything else goes to the
  // base class.
  if (id != justificationParameter || !value.isInteger()) return StairsRunCellBase::setParameterValue_(id, value);
  // The cast accepts any integer; the range is checked in the setter.
  setLocationPathJustification(static_cast<Justification>(value.asInteger()));
  return ErrCode::ok;
}
