#include "stairs/run/StairsCommonRunCell.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/ParameterValue.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/RegenStep.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/RunPath.h"
#include "stairs/run/StairsRun.h"

using Justifications = StairsRunLocationPathJustification;

RUNTIME_CLASS_IMPL(StairsCommonRunCell, 2, makeADDEntry("m_baseLines", &Self::m_baseLines),
                   makeADDEntry("m_locationPathJustification", &Self::m_locationPathJustification))

namespace {
constexpr ElementId justificationParameter(RunParameter::locationPathJustification);

double getLocationPathOffset(const StairsRun& run, StairsCommonRunCell::Justification justification) {
  return getRunLocationLineOffsetFromCenterLine(run.getActualRunWidth(), run.getLeftStringerWidth(),
                                                run.getRightStringerWidth(), justification);
}

OwnerArr<GCurve> copyOf(const OwnerArr<GCurve>& curves) {
  OwnerArr<GCurve> copies;
  for (const auto& curve : curves) copies.append(curve ? curve->copy() : nullptr);
  return copies;
}
}  // namespace

// -- Base path

OwnerArr<GCurve>& StairsCommonRunCell::getBasePathFW() {
  preTouchElement();
  markAtomTouched(StairsComponentAtom::runPath);
  return m_baseLines;
}

void StairsCommonRunCell::setBasePath(const Arr<const GCurve*>& curves) {
  OwnerArr<GCurve> copies;
  for (const GCurve* curve : curves) copies.append(curve ? curve->copy() : nullptr);
  getBasePathFW() = std::move(copies);
}

void StairsCommonRunCell::setBasePath(const OwnerArr<GCurve>& curves) {
  OwnerArr<GCurve> copies = copyOf(curves);
  getBasePathFW() = std::move(copies);
}

void StairsCommonRunCell::setBasePath(const GCurve* pBaseCurve) {
  checks(FUNCTION_ID).notNull(pBaseCurve, "pBaseCurve");
  setBasePath(Arr<const GCurve*>{pBaseCurve});
}

Err StairsCommonRunCell::adjustBasePath(bool matchElevation, bool moveStart, bool moveEnd) {
  const StairsRun* run = getStairsRun();
  if (!run) return dbgWarnAnd(ErrCode::failed, __FILE__, __LINE__, "Where is the stairs run?");
  if (run->isUnderCreation()) return ErrCode::ok;
  if (m_baseLines.count() != 1) return ErrCode::failed;
  const auto* old = as<GLine>(m_baseLines[0].get());
  if (!old)
    return m_baseLines[0] ? ErrCode::failed
                          : dbgWarnAnd(ErrCode::failed, __FILE__, __LINE__, "Where is the base path?");
  auto [start, end] = old->getEnds();
  if (!doublesAlmostEqual(start.z, end.z))
    return dbgWarnAnd(ErrCode::failed, __FILE__, __LINE__, "Run base line is supposed to be horizontal.");

  const StairsElement* stairs = run->getStairs();
  const double wanted = stairs ? run->getActualNumberOfTreads() * stairs->getActualTreadDepth() : 0;
  if (moveStart || moveEnd) {
    const double length = vecDist(start, end);
    if (std::abs(wanted) <= almostZero || length <= almostZero) return ErrCode::failed;
    const XYZ growth = (end - start) * ((wanted - length) / length / (moveStart && moveEnd ? 2 : 1));
    if (moveStart) start -= growth;
    if (moveEnd) end += growth;
  }
  if (matchElevation) start.z = end.z = run->getMinHeight();
  if (!vecAlmostEqual(start, old->getEnd(0)) || !vecAlmostEqual(end, old->getEnd(1)))
    static_cast<GLine&>(*getBasePathFW()[0]).setEnds(start, end);
  if (!doublesAlmostEqual(vecDist(start, end), wanted))
    dbgWarn(__FILE__, __LINE__, "Self-check failed after adjusting base path.");
  return ErrCode::ok;
}

Err StairsCommonRunCell::adjustBasePathForElevationChanged(bool) {
  return dbgWarnAnd(ErrCode::ok, __FILE__, __LINE__, "should be overrided");
}

std::optional<XYZ> StairsCommonRunCell::fitBasePathToTreads(OwnerArr<GCurve>, int, int, double) {
  return dbgWarn(__FILE__, __LINE__, "unknow run cell"), std::nullopt;
}

Err StairsCommonRunCell::genericTrfImpl(const Pick*, const MovePickPredicate&, const TrfInfo&, Arr<Atom>*) {
  constexpr Err notOverridden = 87;
  return dbgWarnAnd(notOverridden, __FILE__, __LINE__, "The base function should not be called and reached!");
}

// -- Location path

OwnerArr<GCurve> StairsCommonRunCell::getLocationPathInternal(Justification justification) const {
  checks(FUNCTION_ID).inEnum<Justifications>(justification, "justification");
  const StairsRun* run = getStairsRun();
  if (!run) return dbgWarn(__FILE__, __LINE__, "Where is the stairs run?"), OwnerArr<GCurve>();
  OwnerArr<GCurve> path = copyOf(m_baseLines);
  if (offsetRunPath(path, getLocationPathOffset(*run, justification)) != ErrCode::ok) path.clear();
  return path;
}

Err StairsCommonRunCell::setBasePathBySettingLocationPath(const OwnerArr<GCurve>& locationPath) {
  if (locationPath.empty()) return ErrCode::failed;
  OwnerArr<GCurve> path = copyOf(locationPath);
  if (m_locationPathJustification != Justifications::Center) {
    const StairsRun* run = getStairsRun();
    checks(FUNCTION_ID).notNull(run, "run");
    if (offsetRunPath(path, -getLocationPathOffset(*run, m_locationPathJustification)) != ErrCode::ok)
      return dbgWarnAnd(ErrCode::failed, __FILE__, __LINE__, "Failed to calculate location path by offset base line!");
  }
  getBasePathFW() = std::move(path);
  return ErrCode::ok;
}

void StairsCommonRunCell::setLocationPathJustification(Justification justification) {
  checks(FUNCTION_ID).inEnum<Justifications>(justification, "justification");
  if (changeField(m_locationPathJustification, justification))
    markAtomTouched(AtomKind::parameter, justificationParameter.asInteger64());
}

void StairsCommonRunCell::flipLocationPathJustification() {
  // By justification.
  constexpr Justification flipped[] = {Justifications::Right, Justifications::Center, Justifications::Left,
                                       Justifications::RightExterior, Justifications::LeftExterior};
  if (!Enum::isValid<Justifications>(m_locationPathJustification))
    return dbgWarn(__FILE__, __LINE__, "Unknown run location path justification");
  setLocationPathJustification(flipped[m_locationPathJustification]);
}

void StairsCommonRunCell::flip() {
  OwnerArr<GCurve> path = getLocationPath();
  if (path.empty()) return dbgWarn(__FILE__, __LINE__, "Cannot get location path.");
  for (auto& curve : path) {
    if (!curve) return dbgWarn(__FILE__, __LINE__, "Empty curve.");
    curve->flip();
  }
  std::ranges::reverse(path);
  flipLocationPathJustification();
  if (setBasePathBySettingLocationPath(path) != ErrCode::ok) flipLocationPathJustification();
}

// -- What others ask of the shape

Arr<const GCurve*> StairsCommonRunCell::getStairsPath() const {
  Arr<const GCurve*> curves;
  for (const auto& curve : m_baseLines) curves.append(curve.get());
  return curves;
}

void StairsCommonRunCell::getCurvesForAutomaticLanding(EndType end, Owner<GCurve>& path, Owner<GCurve>&,
                                                       Owner<GCurve>&) const {
  if (m_baseLines.empty()) return;
  const auto& curve = end == StairsComponentLogicJoinEndType::ET_RunStart ? m_baseLines.front() : m_baseLines.back();
  path = curve ? curve->copy() : nullptr;
}

Err StairsCommonRunCell::getDataForRunWidthDimCreation(int* curveId, int* endIndexes, Owner<GLine>* line) const {
  const auto fail = [](const char* text) { return dbgWarnAnd(ErrCode::failed, __FILE__, __LINE__, text); };
  if (!curveId || !endIndexes) return fail("bad arguments");
  const StairsRun* run = getStairsRun();
  if (!run) return fail("Where is the stairs run?");
  const Arr<const CurveLoop*> nosings = run->getOrderedNosingCurvesRef();
  if (nosings.empty()) return fail("Fail to get ordered risers");
  const GCurve* first = nosings.front() ? nosings.front()->first() : nullptr;
  if (!first) return fail("Invalid first riser curve");
  if (line) {
    if (first->curveType() != CurveType::Line) return fail("Fail to get dimension reference line");
    Owner<GCurve> copy = first->copy();
    copy->flip();
    line->acquire(static_cast<GLine*>(copy.relinquish()));
  }
  *curveId = static_cast<int>(first->getId());
  endIndexes[0] = 0;
  endIndexes[1] = 1;
  return ErrCode::ok;
}

const StairsLogicJoin* StairsCommonRunCell::getLogicInfoAtEnd(EndType end) const {
  const StairsRun* run = getStairsRun();
  if (!run) return nullptr;
  const StairsLogicJoinArray& joins = run->getLogicJoinInfo().getAllJoins();
  const auto at = std::ranges::find(joins, end, &StairsLogicJoin::getThisJoinEndType);
  return at == joins.end() ? nullptr : &*at;
}

StairsLogicJoin* StairsCommonRunCell::getLogicInfoAtEndFW(EndType end) {
  if (!getLogicInfoAtEnd(end)) return nullptr;
  preTouchElement();
  return const_cast<StairsLogicJoin*>(getLogicInfoAtEnd(end));
}

// -- What the host asks

void StairsCommonRunCell::getDetermRegenSteps(const Element& element, OwnerArr<RegenStep>& steps) const {
  const ElementId id = element.getId();
  steps.append(makeOwner<DoNothingStep>(
      Atom(StairsComponentAtom::runCell, id),
      Arr<Atom>{Atom(StairsComponentAtom::locationPathEnd, id, 0), Atom(StairsComponentAtom::locationPathEnd, id, 1),
                Atom(StairsComponentAtom::runPath, id)}));
}

Owner<ParameterValue> StairsCommonRunCell::getParameterValue_(ElementId id) const {
  if (id == justificationParameter) return makeOwner<IntegerParameterValue>(m_locationPathJustification);
  return StairsRunCellBase::getParameterValue_(id);
}

Err StairsCommonRunCell::setParameterValue_(ElementId id, const ParameterValue& value) {
  if (id != justificationParameter || !value.isInteger()) return StairsRunCellBase::setParameterValue_(id, value);
  if (!Enum::findMember<Justifications>(value.asInteger())) return ErrCode::badArgument;
  setLocationPathJustification(static_cast<Justification>(value.asInteger()));
  return ErrCode::ok;
}
