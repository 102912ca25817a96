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

namespace {
constexpr int consistencyWarning = 5;  // severity
constexpr double largestOffset = 10000;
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

// By the stored height, not by the levels: when one has moved, the riser height follows at the next regeneration, and
// until then the stairs has as many risers as before.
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
  setUserChangedRiserHeight(askForRisers(count, m_stairsHeight));
  changeRiserHeight(m_stairsHeight / count);
}

bool StairsElement::askForRisers(int count, double height) {
  auto* cell = getCellForWrite<MultistoryStairsDataCell>();
  changeField(m_numberOfRisersAsked, 0);
  if (cell) cell->setAskedRiserHeight(0);
  if (count == countRisers(height)) return false;
  if (!getStairsRunsAndLandings().empty()) changeField(m_numberOfRisersAsked, count);
  if (cell) cell->setAskedRiserHeight(height / count);
  return true;
}

// The flights of a storey take and give risers, unless all are drawn, and none gets higher than the riser height that
// the storey keeps. Another stairs has as many as were asked for, or as its components span, but never fewer than it
// needs.
int StairsElement::countRisers(double height) const {
  if (MultistoryStairsMembership::isAMember(this) && StairsUtils::hasComponentRun(this)) {
    const auto* cell = getCell<MultistoryStairsDataCell>();
    const double kept = cell ? cell->getRiserHeightToKeep() : 0;
    return RiserCount::needed(height, kept > 0 ? kept : m_actualRiserHeight);
  }
  const StairsType* type = getStairsType();
  return std::max(type ? RiserCount::needed(height, type->getMaxRiserHeight()) : 0,
                  m_numberOfRisersAsked > 0 ? m_numberOfRisersAsked : m_actualNumberOfRisers);
}

void StairsElement::followHeight() {
  const int count = countRisers(m_stairsHeight);
  if (count <= 0) return;
  if (m_stairsHeight / count < RiserCount::leastRiserHeight)
    return postFailure(*this, AscendraFailures::RiserHeightIsTooSmall);
  changeRiserHeight(m_stairsHeight / count);
}

bool StairsElement::hasRisersOfItsHeight() const {
  return !getStairsRunsAndLandings().empty() && doublesAlmostEqual(getHeightOfRisers(), m_stairsHeight);
}

double StairsElement::getHeightOfRisers() const {
  return m_heightOfRisers > 0 ? m_heightOfRisers : m_actualNumberOfRisers * m_actualRiserHeight;
}

int StairsElement::countRisersSpanned() const {
  ElementId topId;
  double top = 0, bottom = 0;
  getTopAndBottomComp(&topId, nullptr, &top, &bottom);
  return topId.isValid() ? RiserCount::whole(top - bottom, m_actualRiserHeight) : 0;
}

void StairsElement::setActualNumberOfRisers(int count) {
  if (!setField(m_actualNumberOfRisers, count, AtomKind::parameter, StairsParameter::actualNumberOfRisers)) return;
  // Flights that were built to fill their stairs tell its number themselves from then on.
  if (m_numberOfRisersAsked > 0 && count == getDesiredNumberOfRisers()) changeField(m_numberOfRisersAsked, 0);
}

void StairsElement::setActualRiserHeight(double height) {
  changeRiserHeight(height);
  changeField(m_numberOfRisersAsked, 0);
  if (auto* cell = getCellForWrite<MultistoryStairsDataCell>()) cell->setAskedRiserHeight(height);
}

void StairsElement::changeRiserHeight(double height) {
  changeField(m_heightOfRisers, m_stairsHeight);
  auto* cell = getCellForWrite<MultistoryStairsDataCell>();
  if (cell && cell->getGivenRiserHeight() == 0) cell->setGivenRiserHeight(m_actualRiserHeight);  // its first change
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
