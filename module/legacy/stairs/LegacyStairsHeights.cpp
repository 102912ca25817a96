// Heights, risers and treads of an older stairs.
#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/Level.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/element/StairsUtils.h"

int truncQuotient(double dividend, double divisor, double share) {
  constexpr double most = std::numeric_limits<int>::max() - 4;  // callers add a few
  const double quotient = std::abs(divisor) < almostZero ? 0 : dividend / divisor + share;
  return std::isnan(quotient) ? 0 : static_cast<int>(std::clamp(quotient, -most, most));
}

// -- Heights

double Stairs_Legacy::getMinHeight() const {
  const auto* level = getOther<Level>(m_bottomId);
  return level ? level->getElevation() + getParamStore().getDouble(ElementId(StairsParameter::baseLevelOffset)) : 0;
}

double Stairs_Legacy::getMaxHeight() const {
  const auto* level = getOther<Level>(m_topId);
  return level ? level->getElevation() + getParamStore().getDouble(ElementId(StairsParameter::topLevelOffset))
               : getMinHeight() + getDefaultHeight();
}

double Stairs_Legacy::getDefaultHeight() const {
  const StairsSym_Legacy* symbol = getStairsSym_Legacy();
  if (symbol && std::abs(symbol->getSavedHeight()) > almostZero) return symbol->getSavedHeight();
  return getDocAccess().getDocument()->getAUnits_().getUniversalUnits_(12.0, 3.5);
}

double Stairs_Legacy::getHeightAtRiserNew(int riser) const {
  int risen = riser + 1;
  if (const StairsAttributes* type = findType()) {
    risen -= type->startWithTread() && riser >= 0;
    risen -= type->endWithTread() && riser >= getLastRiserLine();
  }
  return getMinHeight() + risen * m_riserHeight;
}

std::optional<double> StairsRunAndLandingUtils::getHeightAtRiserOfOlderStairs(const Element* element, int riser) {
  const auto* stairs = as<Stairs_Legacy>(element);
  return stairs ? std::optional(stairs->getHeightAtRiserNew(riser)) : std::nullopt;
}

const IntStairInfo* Stairs_Legacy::getRiserAtHeight(double elevation) const {
  const StairsSym_Legacy* symbol = getStairsSym_Legacy();
  return symbol ? symbol->getRiserByNum(truncQuotient(elevation - getMinHeight(), m_riserHeight, 0.5) - 1) : nullptr;
}

Err Stairs_Legacy::getNumFlights(int* count, bool* warned, bool warn) const {
  return StairsUtils::getNumFlightsForStair(getDocAccess(), getId(), m_multistoryTopId, m_topId, m_bottomId,
                                            getMaxHeight(), getHeight(), count, warned, warn, true);
}

// -- Risers

Atom Stairs_Legacy::getRiserHeightAtom(ElementId stairsId) {
  return {AtomKind::parameter, stairsId, StairsParameter::actualRiserHeight};
}

double Stairs_Legacy::getMaxRiserHeight() const { return findType() ? findType()->getMaxRiserHeight() : 0; }

int Stairs_Legacy::getNumRisers() const {
  int freeEnds = 0;  // two for each chain of lines
  for (const CurveElem* line : getSketchLines(StairsCurveData::Riser))
    for (int end : {0, 1}) freeEnds += countRiserJoinsAtEnd(*line, end).count == 0;
  return m_tempGLines.count() + (freeEnds + 1) / 2 + !m_createOldPlanGRep;
}

int Stairs_Legacy::countEndTreads() const {
  const StairsAttributes* type = findType();
  return type ? type->startWithTread() + type->endWithTread() : 0;
}

int Stairs_Legacy::getNumDesiredRisers(double length) const {
  return length < 0 ? truncQuotient(getHeight(), m_riserHeight, 1.5) + countEndTreads()
                    : truncQuotient(length, getTreadDepth(), 1.5);
}

bool Stairs_Legacy::isRealRiser(int riser) const {
  const StairsAttributes* type = findType();
  return !type || !((riser == 0 && type->startWithTread()) || (type->endWithTread() && riser == getLastRiserLine()));
}

double Stairs_Legacy::getHeightOfSketchedRisers() const {
  const int risers = getNumRisers() - countEndTreads() - 1;
  return risers > 0 ? getHeight() / risers : m_riserHeight;
}

double Stairs_Legacy::setActualRiserHeightAndTreadDepth(double wanted, bool quiet) {
  if (!(wanted >= almostZero)) return wanted;
  const double height = getHeight();
  const double fewest = std::ceil(height / (getMaxRiserHeight() + almostZero));
  const double fewer = std::floor(height / wanted), more = std::ceil(height / wanted);
  const bool moreIsNearer = fewer > 0 && height / fewer - wanted - almostZero > wanted - height / more;
  const double count = std::max(fewest, moreIsNearer ? more : fewer);
  if (count <= 0 && !quiet) warn("A zero value was detected for a number of steps");
  const double chosen = count > 0 && findType() ? height / count : wanted;
  setRiserHeight(chosen);
  followCalculationRule();
  return chosen;
}

void Stairs_Legacy::setRiserHeight(double height) {
  if (std::abs(height - m_riserHeight) > almostZero)
    setField(m_riserHeight, height, AtomKind::parameter, StairsParameter::actualRiserHeight);
}

void Stairs_Legacy::getRiserTanAngle(double* slant, double* frontOffset) const {
  const StairsSym_Legacy* symbol = getStairsSym_Legacy();
  if (slant) *slant = symbol ? symbol->createRiserProfile(symbol->getNosingProfileLoop(0).get(), 0).slant : 0;
  if (frontOffset) *frontOffset = symbol ? symbol->computeTreadRearOffset() : 0;
}

ElementId Stairs_Legacy::getRunIdAtRiser(const IntStairInfo* riser) const {
  const StairsCurveData* data = riser ? getStairsCurveData(getOther<CurveElem>(riser->m_curveId)) : nullptr;
  return data ? data->getRunId(0) : invalidElementId;
}

// -- Treads

double Stairs_Legacy::getTreadDepth() const {
  return std::abs(m_treadDepth) <= almostZero && findType() ? findType()->getMinTreadDepth() : m_treadDepth;
}

Atom Stairs_Legacy::getTreadDepthAtom() const {
  return {AtomKind::parameter, getId(), StairsParameter::actualTreadDepth};
}

void Stairs_Legacy::setTreadDepth(double depth) {
  if (std::abs(depth - m_treadDepth) <= almostZero) return;
  setField(m_treadDepth, depth, AtomKind::parameter, StairsParameter::actualTreadDepth);
}

// Without a rule of its type the stairs keeps the depth that it has.
void Stairs_Legacy::followCalculationRule() {
  const StairsAttributes* type = findType();
  const int treads = type && type->useStairCalc() ? type->getCalcRuleTreadMultiplier() : 0;
  if (treads)
    setTreadDepth((type->getCalcRuleTargetResult() - type->getCalcRuleRiserMultiplier() * m_riserHeight) / treads);
}

double Stairs_Legacy::getTreadWidth() const {
  return getParamStore().getDouble(ElementId(LegacyStairsParameter::width));
}

void Stairs_Legacy::setTreadWidth(double width) { addParamDouble(ElementId(LegacyStairsParameter::width), width); }

double Stairs_Legacy::getTreadThickness() const { return findType() ? findType()->getTreadThickness() : 0; }

double Stairs_Legacy::getSlope() const { return getTreadDepth() > almostZero ? m_riserHeight / getTreadDepth() : 0; }

// -- The run that is being sketched

double limitArcRunAngle(const Stairs_Legacy& stairs, const GArc& arc, double angle) {
  constexpr double greatestTurnOfRamp = 6.108652381980147, greatestTurnOfStairs = 1.99 * pi;
  if (stairs.isARamp()) return std::min(angle, greatestTurnOfRamp);
  const double depth = stairs.getTreadDepth(), radius = arc.getRadius();
  if (depth <= almostZero || radius <= almostZero) return angle;
  return std::min(angle, truncQuotient(radius * greatestTurnOfStairs, depth) * depth / radius);
}

double Stairs_Legacy::getRemainingRunLength(double length, const GArc* arc, ElementId) const {
  if (length <= almostZero) {
    if (arc && arc->getRadius() <= almostZero) return 0;
    length = (getRiserDeficit() - 1) * getTreadDepth() / (arc ? arc->getRadius() : 1);
  }
  return arc ? limitArcRunAngle(*this, *arc, length) : length;
}

void Stairs_Legacy::setCurrentRunLength(double length) {
  if (doublesAlmostEqual(length, m_currentRunLength)) return;
  m_currentRunLength = length;
  changeAppearance();
}
