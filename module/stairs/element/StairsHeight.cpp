// The height of a stairs and its risers.
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/FailureMessage.h"
#include "Velkin/Level.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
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
  if (!doublesAlmostEqual(height, m_stairsHeight)) takeNumberOfRisers();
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

int StairsElement::getDesiredNumberOfRisers() const {
  if (!getStairsType()) return warnAnd("Where is stairs type?", 0);
  if (m_actualRiserHeight <= almostZero) return warnAnd("Riser height is invalid.", 0);
  const double height = getStairsHeight();
  if (height > almostZero) return RiserCount::whole(height, m_actualRiserHeight);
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
  const double riserHeight = getStairsHeight() / count;
  if (riserHeight < RiserCount::leastRiserHeight) {
    if (document) document->postFailure(tooSmall());
    return;
  }
  preTouchElement();
  markAtomTouched(AtomKind::parameter, StairsParameter::desiredNumberOfRisers);
  takeNumberOfRisers();
  const StairsType* type = getStairsType();
  const auto isExpected = [&] { return type && count == countRisersOverHeight(*type); };
  auto* cell = getCellForWrite<MultistoryStairsDataCell>();
  // In proportion, so that a number that is taken back brings the old one back.
  const double asked = getRiserHeightToCountBy() * getDesiredNumberOfRisers() / count;
  if (!isExpected()) {
    changeField(m_numberOfRisersAsked, 0);
    if (cell) cell->setAskedRiserHeight(0);
  }
  setUserChangedRiserHeight(!isExpected());  // else it is as if nobody had asked for one
  followHeight(count);
  if (!getUserChangedRiserHeight()) return;
  if (!getStairsRunsAndLandings().empty()) changeField(m_numberOfRisersAsked, count);
  if (cell) cell->setAskedRiserHeight(asked);
  if (cell && !isExpected()) cell->setAskedRiserHeight(riserHeight);
}

// Never fewer than the components should span. But the runs of a member of a multistory stairs take and give risers,
// unless all are drawn.
int StairsElement::countRisersOverHeight(const StairsType& type) const {
  const double height = getStairsHeight(), greatest = type.getMaxRiserHeight();
  if (!MultistoryStairsMembership::isAMember(this) || !StairsUtils::hasComponentRun(this))
    return std::max(RiserCount::needed(height, greatest),
                    m_numberOfRisersAsked ? m_numberOfRisersAsked : m_actualNumberOfRisers);
  const double wanted = getRiserHeightToCountBy();
  return std::max(RiserCount::needed(height, std::max(greatest, wanted)), RiserCount::nearest(height, wanted));
}

bool StairsElement::fillsHeight() const {
  return doublesAlmostEqual(m_actualNumberOfRisers * m_actualRiserHeight, m_stairsHeight);
}

void StairsElement::takeNumberOfRisers() {
  if (m_isMadeToHeight || (m_numberOfRisersAsked == 0 && fillsHeight()))
    changeField(m_numberOfRisersAsked, m_actualNumberOfRisers);
  changeField(m_isMadeToHeight, false);
}

void StairsElement::setActualNumberOfRisers(int count) {
  if (count == m_actualNumberOfRisers) return;
  if (count == 0) {
    changeField(m_numberOfRisersAsked, 0);
  } else if (fillsHeight() && (m_numberOfRisersAsked == 0 || m_numberOfRisersAsked == m_actualNumberOfRisers)) {
    // Runs that get shorter give up what only the type has called for.
    const StairsType* type = getStairsType();
    const bool isForType =
        type && m_actualNumberOfRisers <= RiserCount::needed(m_stairsHeight, type->getMaxRiserHeight());
    changeField(m_numberOfRisersAsked, isForType ? std::min(count, m_actualNumberOfRisers) : m_actualNumberOfRisers);
  }
  setField(m_actualNumberOfRisers, count, AtomKind::parameter, StairsParameter::actualNumberOfRisers);
  changeField(m_isMadeToHeight, fillsHeight());
}

double StairsElement::getGivenRiserHeight() const {
  const auto* cell = getCell<MultistoryStairsDataCell>();
  return cell && cell->getGivenRiserHeight() > almostZero ? cell->getGivenRiserHeight() : m_actualRiserHeight;
}

double StairsElement::getRiserHeightToCountBy() const {
  const auto* cell = getCell<MultistoryStairsDataCell>();
  return cell && cell->getAskedRiserHeight() > almostZero ? cell->getAskedRiserHeight() : getGivenRiserHeight();
}

void StairsElement::followHeight(int numberOfRisers) {
  const double given = getGivenRiserHeight();
  changeRiserHeight(getStairsHeight() / numberOfRisers);
  if (auto* cell = getCellForWrite<MultistoryStairsDataCell>())
    cell->setGivenRiserHeight(doublesAlmostEqual(given, m_actualRiserHeight) ? 0 : given);
}

void StairsElement::setActualRiserHeight(double height) {
  changeRiserHeight(height);
  if (auto* cell = getCellForWrite<MultistoryStairsDataCell>()) cell->forgetRiserHeights();
}

void StairsElement::changeRiserHeight(double height) {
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
