#include "railing/type/BalusterPattern.h"

#include <numeric>

#include "TolvaneDB/ADocument.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/type/BalusterPlacement.h"
#include "railing/type/BaseRailingAttr.h"

RUNTIME_CLASS_IMPL(BalusterPattern, 2, makeADDEntry("m_balusters", &Self::m_balusters),
                   makeADDEntry("m_endSpace", &Self::m_endSpace), makeADDEntry("m_leftOverFill", &Self::m_leftOverFill),
                   makeADDEntry("m_leftOverSpace", &Self::m_leftOverSpace),
                   makeADDEntry("m_patternAngle", &Self::m_patternAngle),
                   makeADDEntry("m_breakPattern", &Self::m_breakPattern),
                   makeADDEntry("m_leftOverJustify", &Self::m_leftOverJustify),
                   detached("m_cornerBalusterCondition", &Self::upgrade_m_cornerBalusterCondition_),
                   detached("m_cornerAngle", &Self::upgrade_m_cornerAngle_))

BalusterPattern::BalusterPattern(double endSpace, ElementId excessLengthFillBalusterId,
                                 BreakPatternCondition::Enum breakPattern,
                                 PatternJustification::Enum distributionJustification, double excessLengthFillSpacing,
                                 double patternAngle)
    : m_endSpace(endSpace),
      m_leftOverFill(excessLengthFillBalusterId),
      m_leftOverSpace(excessLengthFillSpacing),
      m_patternAngle(patternAngle),
      m_breakPattern(breakPattern),
      m_leftOverJustify(distributionJustification) {
  checks(FUNCTION_ID)
      .inEnum<BreakPatternCondition>(breakPattern, "breakPattern")
      .inEnum<PatternJustification>(distributionJustification, "distributionJustification");
}

BalusterPattern::BalusterPattern(const BalusterPattern& other)
    : BalusterData(other),
      m_endSpace(other.m_endSpace),
      m_leftOverFill(other.m_leftOverFill),
      m_leftOverSpace(other.m_leftOverSpace),
      m_patternAngle(other.m_patternAngle),
      m_breakPattern(other.m_breakPattern),
      m_leftOverJustify(other.m_leftOverJustify) {
  setBalustersOf(other);
}

BalusterPattern& BalusterPattern::operator=(const BalusterPattern& other) {
  if (this == &other) return *this;
  setEndSpace(other.m_endSpace);
  setDistributionJustification(other.m_leftOverJustify);
  setExcessLengthFillSpacing(other.m_leftOverSpace);
  setExcessLengthFillBalusterId(other.m_leftOverFill);
  setBreakPattern(other.m_breakPattern);
  setPatternAngle(other.m_patternAngle);
  setBalustersOf(other);
  return *this;
}

bool BalusterPattern::operator==(const BalusterPattern& other) const {
  return doublesAlmostEqual(m_endSpace, other.m_endSpace) && m_leftOverJustify == other.m_leftOverJustify &&
         doublesAlmostEqual(m_leftOverSpace, other.m_leftOverSpace) && m_leftOverFill == other.m_leftOverFill &&
         m_breakPattern == other.m_breakPattern && doublesAlmostEqual(m_patternAngle, other.m_patternAngle) &&
         hasSameBalusters(other);
}

// -- Balusters

const BalusterInfo* BalusterPattern::getBaluster(int index) const {
  checks(FUNCTION_ID).index(index, getBalusterCount(), "index");
  return m_balusters[index].get();
}

BalusterInfo* BalusterPattern::getBalusterForWrite(int index) {
  return isValidMainPatternIndex(index) ? m_balusters[index].get() : nullptr;
}

int BalusterPattern::getNumBalustersOfType(int index) const {
  checks(FUNCTION_ID).index(index, getBalusterCount(), "index");
  return m_balusters[index]->getSpaces().count();
}

void BalusterPattern::insertBaluster(int index, Owner<BalusterInfo> baluster) {
  token().preTouchElement();
  m_balusters.insertAt(index, adopted(std::move(baluster)));
  onEdited();
}

void BalusterPattern::appendBaluster(Owner<BalusterInfo> baluster) {
  if (baluster) insertBaluster(getBalusterCount(), std::move(baluster));
}

BalusterInfo* BalusterPattern::duplicateBaluster(int index) {
  checks(FUNCTION_ID).index(index, getBalusterCount(), "index");
  insertBaluster(index + 1, m_balusters[index]->copy());
  return m_balusters[index + 1].get();
}

void BalusterPattern::removeBaluster(int index) {
  checks(FUNCTION_ID).index(index, getBalusterCount(), "index");
  token().preTouchElement();
  m_balusters.removeAt(index);
  onEdited();
}

void BalusterPattern::removeAllBalusters() {
  while (!m_balusters.empty()) removeBaluster(getBalusterCount() - 1);
}

bool BalusterPattern::hasSameBalusters(const BalusterPattern& other) const {
  return std::ranges::equal(m_balusters, other.m_balusters, [](const auto& a, const auto& b) { return *a == *b; });
}

void BalusterPattern::setBalustersOf(const BalusterPattern& other) {
  if (hasSameBalusters(other)) return;
  removeAllBalusters();
  for (const auto& baluster : other.m_balusters) addBaluster(*baluster);
}

bool BalusterPattern::isIdReferenced(int referenceId) const {
  return std::ranges::any_of(m_balusters, [=](const auto& baluster) { return baluster->isIdReferenced(referenceId); });
}

// -- Rules

bool BalusterPattern::isValidElementIdForLeftoverFill(ElementId id) const {
  if (id == invalidElementId) return true;
  const ADocument* document = token().getDocument();
  if (!document) return id.isValid();
  return document->isLoading() || id == token().getOwnerElement()->getId() ||
         BalusterPlacement::isValidBalusterFamilyId(document, id);
}

void BalusterPattern::setEndSpace(double endSpace) {
  checks(FUNCTION_ID).nonnegativeLength(endSpace, "endSpace");
  edit(m_endSpace, endSpace);
}

void BalusterPattern::setDistributionJustification(PatternJustification::Enum distributionJustification) {
  checks(FUNCTION_ID).inEnum<PatternJustification>(distributionJustification, "distributionJustification");
  edit(m_leftOverJustify, distributionJustification);
}

void BalusterPattern::setExcessLengthFillBalusterId(ElementId excessLengthFillBalusterId) {
  checks(FUNCTION_ID)
      .that(isValidElementIdForLeftoverFill(excessLengthFillBalusterId), "excessLengthFillBalusterId",
            "Invalid ElementId for leftoverFill of BalusterPattern");
  edit(m_leftOverFill, excessLengthFillBalusterId);
}

void BalusterPattern::setExcessLengthFillSpacing(double excessLengthFillSpacing) {
  checks(FUNCTION_ID).nonnegativeLength(excessLengthFillSpacing, "excessLengthFillSpacing");
  edit(m_leftOverSpace, excessLengthFillSpacing);
}

void BalusterPattern::setBreakPattern(BreakPatternCondition::Enum breakPattern) {
  checks(FUNCTION_ID).inEnum<BreakPatternCondition>(breakPattern, "breakPattern");
  edit(m_breakPattern, breakPattern);
}

void BalusterPattern::setPatternAngle(double patternAngle) {
  checks(FUNCTION_ID).finite(patternAngle, "patternAngle");
  edit(m_patternAngle, patternAngle);
}

// -- Layout

// Of the first spaces of a baluster.
static double sumOfSpaces(const BalusterInfo& baluster, std::int64_t count = std::numeric_limits<int>::max()) {
  const Arr<double>& spaces = baluster.getSpaces();
  return std::accumulate(spaces.begin(), spaces.begin() + std::clamp<std::int64_t>(count, 0, spaces.count()), 0.0);
}

double BalusterPattern::getTotalPatternLength() const {
  double length = m_endSpace;
  for (const auto& baluster : m_balusters) length += sumOfSpaces(*baluster);
  return length;
}

double BalusterPattern::getBalusterPosition(int typeIdx, int spaceIdx) const {
  checks(FUNCTION_ID).index(typeIdx, getBalusterCount(), "typeIdx");
  double position = 0;
  for (int i = 0; i < typeIdx; ++i) position += sumOfSpaces(*m_balusters[i]);
  return position + sumOfSpaces(*m_balusters[typeIdx], std::int64_t{spaceIdx} + 1);
}

std::optional<int> BalusterPattern::toPlaceableCount(double count) {
  constexpr double most = 1'000'000;
  const double whole = std::floor(count);
  return whole <= most ? std::optional(static_cast<int>(std::max(whole, 0.0))) : std::nullopt;
}

bool BalusterPattern::getDistributionData(double length, bool perTread, double* startPattern, double* patternLength,
                                          int* numberOfPatterns) {
  checks(FUNCTION_ID)
      .notNull(startPattern, "startPattern")
      .notNull(patternLength, "patternLength")
      .notNull(numberOfPatterns, "numberOfPatterns")
      .reset(startPattern, numberOfPatterns);
  const double total = *patternLength = getTotalPatternLength();
  const bool spreads = isSpreadPattern() && !perTread;
  // Spread over a drawn line that holds a half pattern but for a hair, there is one more.
  const double room = spreads ? length + vertexTolerance + total / 2 : length + almostZero;
  const std::optional<int> count = total > almostZero ? toPlaceableCount(room / total) : 0;
  if (!count) return false;

  *numberOfPatterns = *count;
  if (spreads && *count > 0) {
    *patternLength = length / *count;
    scale(*patternLength / total);
  }
  if (!perTread) *startPattern = getStart(length, total, *count);
  return true;
}

// A centred pattern that is too long overhangs both ends.
double BalusterPattern::getStart(double length, double patternLength, int numPatterns) const {
  if (m_leftOverJustify == PatternJustification::End) return length - numPatterns * patternLength;
  if (m_leftOverJustify == PatternJustification::Center) return (length - std::max(numPatterns, 1) * patternLength) / 2;
  return 0;
}

void BalusterPattern::scale(double factor) {
  if (doublesAlmostEqual(factor, 1)) return;
  setEndSpace(factor * m_endSpace);
  for (auto& baluster : m_balusters) baluster->scale(factor);
}

void BalusterPattern::refreshHeights(const BaseRailingAttr* baseRailingAttr) {
  checks(FUNCTION_ID).notNull(baseRailingAttr, "baseRailingAttr");
  for (auto& baluster : m_balusters) baluster->refreshHeights(baseRailingAttr);
}

void BalusterPattern::addPatternParents(Arr<Atom>* parents) const {
  checks(FUNCTION_ID).notNull(parents, "parents");
  if (m_leftOverFill.isValid()) parents->append({AtomKind::element, m_leftOverFill});
  ElementIdSet families;
  for (const auto& baluster : m_balusters) families.insert(baluster->getBalusterFamilyId());
  for (ElementId id : families)
    if (id.isValid()) parents->append({AtomKind::element, id});
}

// -- Older documents kept the rule for corner posts here

static PostPattern* findPostsBeingRead(const ClassUpgradeContext& context) {
  auto* type = as<BaseRailingAttr>(context.outermost);
  return type ? type->getPostPattern() : warnAnd<PostPattern*>("Where is the Base Railing Attr?", nullptr);
}

void BalusterPattern::upgrade_m_cornerBalusterCondition_(const int& condition, const ClassUpgradeContext& context) {
  if (PostPattern* posts = findPostsBeingRead(context))
    posts->setCornerPostCondition(static_cast<BreakCornerCondition::Enum>(condition));
}

void BalusterPattern::upgrade_m_cornerAngle_(const double& angle, const ClassUpgradeContext& context) {
  if (PostPattern* posts = findPostsBeingRead(context)) posts->setCornerPostAngle(angle);
}
