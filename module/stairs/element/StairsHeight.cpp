// The height of a stairs and its risers.
#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/FailureMessage.h"
#include "Velkin/Level.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/StairsRun.h"

RUNTIME_CLASS_IMPL(RiserHistory, 1, makeADDEntry("m_givenRiserHeight", &Self::m_givenRiserHeight),
                   makeADDEntry("m_risersBefore", &Self::m_risersBefore),
                   makeADDEntry("m_standingRisers", &Self::m_standingRisers))

namespace {
constexpr int consistencyWarning = 5;  // severity
constexpr double largestOffset = 10000;

// The oldest make room.
template <class T>
void appendToMemory(Arr<T>& memory, const T& risers) {
  constexpr int mostRemembered = 100;
  if (memory.count() == mostRemembered) memory.removeAt(0);
  memory.append(risers);
}

// Those of flights that were given a riser height and follow another height of their storey.
int countRisersThatFollow(double height, double greatestRiserHeight, double given) {
  return std::max(RiserCount::needed(height, std::max(greatestRiserHeight, given)), RiserCount::nearest(height, given));
}
}  // namespace

// -- Elevations

double StairsElement::getStairsBottomElevation() const {
  if (const auto* level = getOther<Level>(m_baseLevelId)) return level->getElevation() + m_baseLevelOffset;
  return warnAnd("Stairs has no base level!", 0.0);
}

double StairsElement::getStairsTopElevation() const {
  if (const auto* level = getOther<Level>(m_topLevelId)) return level->getElevation() + m_topLevelOffset;
  return getStairsBottomElevation() + m_stairsHeight;
}

double StairsElement::getStairsHeight() const {
  if (!m_topLevelId.isValid()) return m_stairsHeight;
  const double height = getStairsTopElevation() - getStairsBottomElevation();
  if (!doublesAlmostEqual(height, m_stairsHeight))
    warn("m_stairsHeight is not up to date. Some regen dependency is missing.", consistencyWarning);
  return height;
}

void StairsElement::setStairsHeight_(double height) {
  if (m_topLevelId.isValid() && !doublesAlmostEqual(height, getStairsTopElevation() - getStairsBottomElevation()))
    warn("Why setting an incorrect stairsHeight?", consistencyWarning);
  setField(m_stairsHeight, height, AtomKind::parameter, StairsParameter::height);
}

void StairsElement::setStairsHeightForAPI(double stairsHeight) {
  catchUp(*this);
  checks(FUNCTION_ID)
      .positiveLength(stairsHeight, "stairsHeight")
      .that<InvalidOperationException>(
          isStairsHeightModifiable(),
          "The stairs top level is not \"None\", so the height cannot be set independently.");
  guarded(FUNCTION_ID, [&] { setStairsHeight_(stairsHeight); });
}

// -- Risers

// As of the last regeneration, like both heights.
int StairsElement::getDesiredNumberOfRisers() const {
  if (!getStairsType()) return warnAnd("Where is stairs type?", 0);
  if (m_actualRiserHeight <= almostZero) return warnAnd("Riser height is invalid.", 0);
  if (m_stairsHeight > almostZero) return RiserCount::whole(m_stairsHeight, m_actualRiserHeight);
  return warnAnd("Stairs height is invalid.", 1, consistencyWarning);
}

void StairsElement::setDesiredNumberOfRisers(int numberOfRisers) {
  catchUp(*this);
  checks(FUNCTION_ID).positive(numberOfRisers, "numberOfRisers");
  guarded(FUNCTION_ID, [&] { setDesiredNumberOfRisers_(numberOfRisers); });
}

void StairsElement::setDesiredNumberOfRisers_(int count) {
  const auto tooSmall = [&] { return makeOwner<FailureMessage>(AscendraFailures::RiserHeightIsTooSmall, getId()); };
  ADocument* document = getDocument();
  if (document) withdrawFailure(*document, *tooSmall());  // the count takes the place of one that was refused
  if (count < 1 || count == getDesiredNumberOfRisers()) return;
  if (m_stairsHeight / count < RiserCount::leastRiserHeight) {
    if (document) document->postFailure(tooSmall());
    return;
  }
  preTouchElement();
  markAtomTouched(AtomKind::parameter, StairsParameter::desiredNumberOfRisers);
  rememberRisers();
  const StairsType* type = getStairsType();
  const bool isExpected = type && count == countRisersOverHeight(*type);
  setUserChangedRiserHeight(!isExpected);  // else it is as if nobody had asked for one
  changeRiserHeight(m_stairsHeight / count);
  if (!returnToRisersBefore(m_stairsHeight))
    countBy(getStairsRunsAndLandings().empty() || hasFlightsThatFollow() ? 0 : count, 0);
}

bool StairsElement::hasFlightsThatFollow() const {
  return MultistoryStairsMembership::isAMember(this) && StairsUtils::hasComponentRun(this);
}

int StairsElement::countRisersOverHeight(const StairsType& type) const {
  const StandingRisers here = describeRisersAt(m_stairsHeight, type.getMaxRiserHeight());
  for (const StandingRisers& risers : m_standingRisers)
    if (risers.isLike(here)) return static_cast<int>(risers.numRisers);
  return countRisersByType(m_stairsHeight, type.getMaxRiserHeight());
}

int StairsElement::countRisersByType(double height, double greatestRiserHeight) const {
  if (hasFlightsThatFollow()) return countRisersThatFollow(height, greatestRiserHeight, getGivenRiserHeight());
  return std::max(RiserCount::needed(height, greatestRiserHeight), countRisersToSpan());
}

// Flights that had as many as were asked for, and got shorter, are to span no more than they do. A riser that is
// switched off still counts.
int StairsElement::countRisersToSpan() const {
  if (m_numberOfRisersAsked == 0) return m_actualNumberOfRisers;
  const bool hadAll = std::ranges::any_of(m_risersBefore, [&](const RisersBefore& risers) {
    return risers.numberAsked == m_numberOfRisersAsked && risers.numSpanned >= m_numberOfRisersAsked;
  });
  return hadAll ? std::min(m_numberOfRisersAsked, m_actualNumberOfRisers + countRisersSwitchedOff())
                : m_numberOfRisersAsked;
}

void StairsElement::startWithRisersOf(const StairsElement& other) {
  const double height = getStairsTopElevation() - getStairsBottomElevation();
  const int count = RiserCount::needed(height, other.getActualRiserHeight());
  if (count <= 0 || !StairsUtils::hasComponentRun(this)) return;
  const double given = getGivenRiserHeight();
  changeRiserHeight(height / count);
  changeField(m_heightOfRisers, height);
  countBy(m_numberOfRisersAsked, given);
}

void StairsElement::followHeightsBy(const RiserHistory& history) {
  countBy(m_numberOfRisersAsked, history.m_givenRiserHeight);
  preTouchElement();
  m_risersBefore = history.m_risersBefore;
  m_standingRisers = history.m_standingRisers;
}

double StairsElement::getHeightOfRisers() const {
  return m_heightOfRisers > 0 ? m_heightOfRisers : m_actualNumberOfRisers * m_actualRiserHeight;
}

bool StairsElement::hasRisersOfItsHeight() const {
  return !getStairsRunsAndLandings().empty() && doublesAlmostEqual(getHeightOfRisers(), m_stairsHeight);
}

void StairsElement::rememberStandingRisers() {
  const StairsType* type = getStairsType();
  if (!type || getStairsRunsAndLandings().empty()) return;
  const StandingRisers risers = describeRisersAt(getHeightOfRisers(), type->getMaxRiserHeight());
  // More risers than flights of a fixed number need would leave them short of the top for good, unless they were asked
  // to have as many.
  const bool areOthers = hasFlightsThatFollow() || risers.numRisers == m_numberOfRisersAsked
                             ? risers.numRisers != countRisersByType(risers.height, risers.greatestRiserHeight)
                             : RiserCount::isHigher(m_actualRiserHeight, risers.greatestRiserHeight);
  const auto known = std::ranges::find_if(m_standingRisers, [&](const auto& other) { return other.isLike(risers); });
  const bool areKnown = known != m_standingRisers.end();
  if (areOthers ? areKnown && known->numRisers == risers.numRisers : !areKnown) return;
  preTouchElement();
  if (areKnown) m_standingRisers.erase(known);
  if (areOthers) appendToMemory(m_standingRisers, risers);
}

StandingRisers StairsElement::describeRisersAt(double height, double greatestRiserHeight) const {
  const bool follow = hasFlightsThatFollow();
  return {.height = height,
          .greatestRiserHeight = greatestRiserHeight,
          .numSpanned = follow ? 0. : m_actualNumberOfRisers,
          .numberAsked = follow ? 0. : m_numberOfRisersAsked,
          .givenRiserHeight = follow ? getGivenRiserHeight() : 0,
          .numRisers = double(RiserCount::whole(height, m_actualRiserHeight))};
}

void StairsElement::followHeight() {
  if (!hasRisersOfItsHeight()) rememberStandingRisers();
  const StairsType* type = getStairsType();
  const int count = type ? countRisersOverHeight(*type) : 0;
  if (count <= 0) return;
  if (m_stairsHeight / count < RiserCount::leastRiserHeight)
    return postFailure(*this, AscendraFailures::RiserHeightIsTooSmall);
  const double given = getGivenRiserHeight();
  changeRiserHeight(m_stairsHeight / count);
  countBy(m_numberOfRisersAsked, doublesAlmostEqual(given, m_actualRiserHeight) ? 0 : given);
}

bool StairsElement::fillsHeight() const {
  return doublesAlmostEqual(m_actualNumberOfRisers * m_actualRiserHeight, m_stairsHeight);
}

int StairsElement::countRisersSpanned() const {
  ElementId topId;
  double top = 0, bottom = 0;
  getTopAndBottomComp(&topId, nullptr, &top, &bottom);
  return topId.isValid() ? RiserCount::whole(top - bottom, m_actualRiserHeight) : 0;
}

// Components that are made to fill the height say how many risers there should be from now on. What they are short of
// it, or past it, is left to the user; but deleted ones take their risers along.
void StairsElement::setActualNumberOfRisers(int count, bool areDeleted) {
  const int before = m_actualNumberOfRisers;
  if (count == before) return;
  const bool filledHeight = fillsHeight(), follow = hasFlightsThatFollow();
  // It may have been as short before it reached its top, which it has not forgotten when a riser is switched off.
  const bool isSwitchedOff =
      count < std::min(before, getDesiredNumberOfRisers()) && countRisersSwitchedOff() > 0 && hasReachedItsTop();
  if (!follow && filledHeight && m_numberOfRisersAsked == 0) changeField(m_numberOfRisersAsked, before);
  if (!follow && m_numberOfRisersAsked > 0) rememberRisers();
  setField(m_actualNumberOfRisers, count, AtomKind::parameter, StairsParameter::actualNumberOfRisers);
  if (follow || count == 0) {
    changeField(m_numberOfRisersAsked, 0);
  } else if (!returnToRisersBefore(m_stairsHeight, !isSwitchedOff)) {
    const int missing = std::max(m_numberOfRisersAsked - before, 0);
    if (fillsHeight())
      changeField(m_numberOfRisersAsked, count);
    else if (areDeleted)
      changeField(m_numberOfRisersAsked, std::min(count + missing, m_numberOfRisersAsked));
  }
}

bool StairsElement::hasReachedItsTop() const {
  if (hasFlightsThatFollow() || fillsHeight()) return true;
  const int numRisers = getDesiredNumberOfRisers();
  for (int i = m_risersBefore.count(); i-- > 0 && m_risersBefore[i].numRisers == numRisers;)
    if (m_risersBefore[i].numSpanned == numRisers) return true;
  return false;
}

int StairsElement::countRisersSwitchedOff() const {
  int count = 0;
  for (ElementId id : getStairsRuns()) {
    const auto* run = getOther<StairsRun>(id);
    count += !run->getBeginWithRiser() + !run->getEndWithRiser();
  }
  return count;
}

// -- What comes back when it is taken back

std::optional<RisersBefore> StairsElement::describeRisers(double height) const {
  const auto* type = getOther<StairsType>(m_typeId);
  if (!type || m_actualRiserHeight <= almostZero || getStairsRunsAndLandings().empty()) return {};
  const auto* cell = getCell<MultistoryStairsDataCell>();
  return RisersBefore{.height = height,
                      .greatestRiserHeight = type->getMaxRiserHeight(),
                      .numSpanned = hasFlightsThatFollow() ? 0. : m_actualNumberOfRisers,
                      .numRisers = double(RiserCount::whole(height, m_actualRiserHeight)),
                      .numberAsked = double(m_numberOfRisersAsked),
                      .givenRiserHeight = cell ? cell->getGivenRiserHeight() : 0};
}

void StairsElement::rememberRisers() {
  const std::optional<RisersBefore> risers = describeRisers(m_stairsHeight);
  if (!risers) return;
  preTouchElement();
  appendToMemory(m_risersBefore, *risers);
}

bool StairsElement::returnToRisersBefore(double height, bool forgetsLater) {
  const std::optional<RisersBefore> risers = describeRisers(height);
  int i = risers ? m_risersBefore.count() : 0;
  while (i > 0 && !m_risersBefore[i - 1].looksLike(*risers)) --i;
  if (i == 0) return false;
  const RisersBefore before = m_risersBefore[i - 1];
  preTouchElement();
  if (forgetsLater) m_risersBefore.resize(i - 1);
  countBy(static_cast<int>(before.numberAsked), before.givenRiserHeight);
  return true;
}

void StairsElement::countBy(int numberAsked, double givenRiserHeight) {
  changeField(m_numberOfRisersAsked, numberAsked);
  if (auto* cell = getCellForWrite<MultistoryStairsDataCell>()) cell->setGivenRiserHeight(givenRiserHeight);
}

void StairsElement::takeHeightOfFlights(double height) {
  rememberRisers();
  countBy(0, 0);
  returnToRisersBefore(height);
}

double StairsElement::getGivenRiserHeight() const {
  const auto* cell = getCell<MultistoryStairsDataCell>();
  return cell && cell->getGivenRiserHeight() > almostZero ? cell->getGivenRiserHeight() : m_actualRiserHeight;
}

void StairsElement::setActualRiserHeight(double height) {
  changeRiserHeight(height);
  countBy(0, 0);
  preTouchElement();
  m_risersBefore.clear();
}

void StairsElement::changeRiserHeight(double height) {
  changeField(m_heightOfRisers, m_stairsHeight);
  if (!setField(m_actualRiserHeight, height, AtomKind::parameter, StairsParameter::actualRiserHeight)) return;
  const StairsType* type = getStairsType();
  if (!type || !type->getUseStairsCalculator() || type->getCalcRuleTreadMultiplier() == 0) return;
  const double depth = std::max((type->getCalcRuleTargetResult() - type->getCalcRuleRiserMultiplier() * height) /
                                    type->getCalcRuleTreadMultiplier(),
                                type->getMinTreadDepth());
  checks(FUNCTION_ID).positiveLength(depth, "actualTreadDepth");
  setActualTreadDepth_(depth);
}

void StairsElement::setActualTreadDepth(double actualTreadDepth) {
  if (detail::sameValue(actualTreadDepth, m_actualTreadDepth)) return;
  catchUp(*this);
  checks(FUNCTION_ID).positiveLength(actualTreadDepth, "actualTreadDepth");
  setActualTreadDepth_(actualTreadDepth);
}

void StairsElement::setActualTreadDepth_(double depth) {
  setField(m_actualTreadDepth, depth, AtomKind::parameter, StairsParameter::actualTreadDepth);
}

int StairsElement::getCreatedRiserNum() const {
  double top = 0;
  getTopAndBottomComp(nullptr, nullptr, &top, nullptr);
  return RiserCount::whole(top - getStairsBottomElevation(), m_actualRiserHeight, almostZero);
}

int StairsElement::getRemainRiserNum() const {
  return RiserCount::whole(getStairsTopElevation() - getStairsBottomElevation(), m_actualRiserHeight) -
         getCreatedRiserNum();
}

int StairsElement::getTotalNumberOfRisers() const {
  int total = 0;
  for (ElementId id : getStairsRuns()) total += getOther<StairsRun>(id)->getActualNumberOfRisers();
  return total;
}

int StairsElement::getTotalNumberOfTreads() const {
  int total = 0;
  for (ElementId id : getStairsRuns()) total += getOther<StairsRun>(id)->getActualNumberOfTreads();
  return total;
}

bool StairsElement::checkSanity() const {
  if (std::abs(m_baseLevelOffset) < largestOffset && std::abs(m_topLevelOffset) < largestOffset &&
      m_stairsHeight > std::numeric_limits<double>::epsilon())
    return true;
  return warnAnd("Sanity checking failed.", false);
}
