/*
 * Sets up a railing type with its rails and baluster placement, builds the default patterns from
 * the classic spacing and family parameters, and judges whether the present patterns still equal
 * them. Whole patterns come in through the assign and acquire methods, which end in
 * onPatternAssigned() to compare again. Edits in place are reported to onPatternEdited(), which
 * drops the default flag without comparing. The writing getters touch the element first, whereas
 * forEachBaluster() reaches the patterns without doing so.
 */
#include "railing/type/BaseRailingAttr.h"

#include "Sorvik/FamilySymbol.h"
#include "frame/AtomKinds.h"
#include "frame/DocumentTypes.h"
#include "railing/type/BalusterPlacement.h"
#include "railing/type/NonContinuousRailStructure.h"

// The three detached names have no member in the class; each is paired with the upgrade method
// that takes its stored value.
RUNTIME_CLASS_IMPL(BaseRailingAttr, 7, propertyTable().storedFields(),
                   makeADDEntry("m_oBalusterPlacement", &Self::m_oBalusterPlacement, Slots::Filled),
                   makeADDEntry("m_pRailStructure", &Self::m_pRailStructure, Slots::Filled),
                   makeADDEntry("m_formerTopRailTypeId", &Self::m_formerTopRailTypeId),
                   detached("m_use40Type", &Self::upgrade_m_use40Type_),
                   detached("m_pCornerBalusterData", &Self::upgrade_m_pCornerBalusterData_),
                   detached("m_pBalusterPattern", &Self::upgrade_m_pBalusterPattern_), step(1, &Self::upgrade_1_),
                   step(2, &Self::upgrade_2_), step(4, &Self::upgrade_4_))

// -- Creation

BaseRailingAttr::BaseRailingAttr() {
  // Both owned objects must exist from the start, because the pattern getters follow the placement
  // without a null test.
  initNonContinuousRailStructure();
  putBalusterPlacement(makeOwner<BalusterPlacement>());
}

BaseRailingAttr::BaseRailingAttr(const ControlledDocAccess& access, double railingHeight, double balusterSpacing,
                                 double balusterOffset, bool isRailingSystem)
    : TypeWithProperties(access),
      m_topRailHeight(railingHeight),
      m_baseRailingAttrVersion(railingSystemVersion),
      m_minSymVer(firstSymbolVersionWithPatterns) {
  // The order matters: createDefaultCornerBalusterData() at the end reads the spacing parameter,
  // asks for the top that balusters refer to and writes into the placement, so parameters, rails
  // and placement have to be there first.
  addKeptParameters();
  addParamDouble(ElementId(RailingTypeParameter::railingHeight), railingHeight);
  addParamDouble(ElementId(RailingTypeParameter::balusterSpacing), balusterSpacing);
  addParamDouble(ElementId(RailingTypeParameter::balusterOffset), balusterOffset);
  initNonContinuousRailStructure();
  putBalusterPlacement(makeOwner<BalusterPlacement>());
  if (isRailingSystem)
    setTopRailTypeId(findOldestTopRailType());
  else
    setRails({railingHeight}, {0.0}, {invalidElementId}, {invalidElementId},
             NonContinuousRailStructure::createDefaultNames(1));
  createDefaultCornerBalusterData(isRailingSystem);
}

BaseRailingAttr::~BaseRailingAttr() = default;

void BaseRailingAttr::fieldsReplaced() {
  TypeWithProperties::fieldsReplaced();
  // Replaced fields can bring in new owned objects, which need a token that leads back to this
  // type. BalusterPlacement, for one, finds its document through it.
  handOutDataAccessTokens<BalusterPlacement, BalusterPattern, PostPattern, BalusterInfo, NonContinuousRailStructure,
                          NonContinuousRailInfo>(*this);
}

Owner<ElementType> BaseRailingAttr::createIdenticalSymbol() const {
  Owner<ElementType> copy = TypeWithProperties::createIdenticalSymbol();
  // The cast is unchecked, so the base class must hand back a BaseRailingAttr. The copy gets the
  // railing system version whatever version this type has.
  auto& type = static_cast<BaseRailingAttr&>(*copy);
  type.m_baseRailingAttrVersion = railingSystemVersion;
  type.m_minSymVer = firstSymbolVersionWithPatterns;
  return copy;
}

// The classic baluster and the pattern of the type that was copied become this type's own.
void BaseRailingAttr::postDocAdd() {
  PostPattern& posts = *getPostPattern();
  // A family id that names a railing type, not a family symbol, marks the classic baluster. Ids of
  // real family symbols fail this lookup and stay as they are.
  for (BalusterInfo* post : {posts.getStartPost(), posts.getEndPost()})
    if (post && getOther<BaseRailingAttr>(post->getBalusterFamilyId())) post->setBalusterFamilyId_(getId());
  BalusterPattern& pattern = *getBalusterPattern();
  if (getOther<BaseRailingAttr>(pattern.getExcessLengthFillBalusterId()))
    pattern.setExcessLengthFillBalusterId(getId());
}

// -- Patterns

void BaseRailingAttr::putBalusterPlacement(Owner<BalusterPlacement> balusterPlacement) {
  // The placement must not be null, as it is given its token right after the move. The default
  // flag is left alone here; acquireBalusterPlacement() sees to that afterwards.
  preTouchElement();
  m_oBalusterPlacement = std::move(balusterPlacement);
  m_oBalusterPlacement->_setDataAccessToken(DataAccessToken(this));
}

void BaseRailingAttr::acquireBalusterPlacement(Owner<BalusterPlacement> balusterPlacement) {
  checks(FUNCTION_ID).notNull(balusterPlacement.get(), "balusterPlacement");
  putBalusterPlacement(std::move(balusterPlacement));
  onPatternAssigned(RailingTypeAtom::balusters);
}

const BalusterPattern* BaseRailingAttr::getBalusterPattern() const {
  return m_oBalusterPlacement->getBalusterPattern();
}
const PostPattern* BaseRailingAttr::getPostPattern() const { return m_oBalusterPlacement->getPostPattern(); }

// Overload resolution picks this version on a non-const type even for mere reading, so go through
// a const reference to look without touching the element.
BalusterPattern* BaseRailingAttr::getBalusterPattern() {
  preTouchElement();
  return m_oBalusterPlacement->getBalusterPattern();
}

PostPattern* BaseRailingAttr::getPostPattern() {
  preTouchElement();
  return m_oBalusterPlacement->getPostPattern();
}

Owner<BalusterPattern> BaseRailingAttr::getBalusterPatternCopy(const BaseRailingSym*) const {
  return getBalusterPattern()->copy();
}

void BaseRailingAttr::assignBalusterPattern(const BalusterPattern* pattern) {
  // The contents are assigned into the pattern already held, so pointers to that pattern object
  // stay valid.
  checks(FUNCTION_ID).notNull(pattern, "pattern");
  *getBalusterPattern() = *pattern;
  onPatternAssigned(RailingTypeAtom::balusters);
}

void BaseRailingAttr::assignPostPattern(const PostPattern* pattern) {
  checks(FUNCTION_ID).notNull(pattern, "pattern");
  *getPostPattern() = *pattern;
  onPatternAssigned(RailingTypeAtom::posts);
}

void BaseRailingAttr::onPatternAssigned(int atomKind) {
  // Compares the patterns as they now stand, so the new one must already be in place. The minimum
  // symbol version is only raised here; a matching pattern leaves it unchanged.
  changeField(m_balusterPatternIsDefault, balusterPatternIs51compatible());
  if (!m_balusterPatternIsDefault) changeField(m_minSymVer, firstSymbolVersionWithPatterns);
  markAtomTouched(atomKind);
}

// Older documents bring their patterns while they load, and say themselves whether these are the default ones.
void BaseRailingAttr::onPatternEdited() {
  if (const ADocument* document = getDocAccess().getDocument(); !document || !document->isLoading())
    changeField(m_balusterPatternIsDefault, false);
}

void BaseRailingAttr::forEachBaluster(Posts posts, const std::function<void(BalusterInfo&)>& visit) {
  // Taken from the placement directly, since getBalusterPattern() would touch the element. A
  // caller whose visit changes something has to announce it.
  BalusterPattern& pattern = *m_oBalusterPlacement->getBalusterPattern();
  for (int i = 0; i < pattern.getBalusterCount(); ++i) visit(*pattern.getBalusterForWrite(i));
  if (posts == Posts::Without) return;
  PostPattern& postPattern = *m_oBalusterPlacement->getPostPattern();
  for (BalusterInfo* post : {postPattern.getStartPost(), postPattern.getCornerPost(), postPattern.getEndPost()})
    if (post) visit(*post);
}

// -- The default patterns

double BaseRailingAttr::getFamilyBalusterLength(ElementId symbolId) const {
  const auto* symbol = getOther<FamilySymbol>(symbolId);
  XYZ minimum, maximum;
  return symbol && symbol->getBBox(minimum, maximum) ? maximum.y - minimum.y : 0;
}

// The posts at the ends stand inside the path by half their length.
void BaseRailingAttr::createDefaultCornerBalusterData(bool isRailingSystem) {
  // When the document has no baluster types, the family parameter keeps its value.
  if (isRailingSystem)
    if (const ElementIdSet families = getTrackedTypes(getDocAccess().getDocument(), TypeKinds::baluster);
        !families.empty())
      setBalusterFamilySymbolId(families[0]);
  const int top = getTopBaseRefIdForBaluster();
  // Read after the choice above, because the baluster, the posts and the length below all depend
  // on this family.
  const ElementId family = getBalusterFamilySymbolId();
  const auto make = [&](const ResourceId& name, double space, bool isPost) {
    return makeOwner<BalusterInfo>(family, AString::formatRes(name), BalusterInfo::getReferenceIdForHost(), top,
                                   Arr<double>{space}, 0, 0, 0, isPost);
  };
  // With a family 0.5 long and a spacing of 1.0, the start post gets 0.25, the end post -0.25 and
  // the corner post 0, while the baluster and the end space get 0.5. A family without a bounding
  // box has length 0, which puts the end posts at 0 too.
  const double halfLength = getFamilyBalusterLength(family) / 2, halfSpacing = getBalusterSpacing() / 2;

  BalusterPattern& pattern = *getBalusterPattern();
  pattern.setEndSpace(halfSpacing);
  pattern.setDistributionJustification(PatternJustification::Center);
  // Clearing first leaves exactly one baluster however often this runs, and
  // balusterPatternIs51compatible() insists on one.
  pattern.removeAllBalusters();
  pattern.appendBaluster(make({"String_Ascendra_RegularBaluster", 6041}, halfSpacing, false));
  PostPattern& posts = *getPostPattern();
  posts.acquireStartPost(make({"String_Ascendra_StartPost", 6047}, halfLength, true));
  posts.acquireCornerPost(make({"String_Ascendra_CornerPost", 6049}, 0, true));
  posts.acquireEndPost(make({"String_Ascendra_EndPost", 6048}, -halfLength, true));
  // Set outright, not by comparison: balusterPatternIs51compatible() expects getTopRailId() as the
  // top, while these balusters use getTopBaseRefIdForBaluster().
  changeField(m_balusterPatternIsDefault, true);
}

// Whether one baluster and three posts stand as the classic parameters would place them.
bool BaseRailingAttr::balusterPatternIs51compatible() const {
  const ElementId family = getBalusterFamilySymbolId();
  const int top = getTopRailId();
  const auto isNil = [](double value) { return std::abs(value) <= almostZero; };
  // A missing baluster or post counts as a mismatch. The number of spaces is tested before the
  // first one is read.
  const auto matches = [&](const BalusterInfo* baluster, double space) {
    return baluster && baluster->getBalusterFamilyId() == family &&
           baluster->getBaseReferenceId() == BalusterInfo::getReferenceIdForHost() &&
           baluster->getTopReferenceId() == top && isNil(baluster->getBaseOffset()) &&
           isNil(baluster->getTopOffset()) && isNil(baluster->getOffset()) && baluster->getSpaces().count() == 1 &&
           isNil(baluster->getSpaces()[0] - space);
  };
  // These are the same halves that createDefaultCornerBalusterData() works with; a change to one
  // method needs the same change in the other.
  const double halfLength = getFamilyBalusterLength(family) / 2, halfSpacing = getBalusterSpacing() / 2;

  const PostPattern& posts = *getPostPattern();
  const BalusterPattern& pattern = *getBalusterPattern();
  // The count is tested before baluster 0 is fetched, so an empty pattern simply fails. Lengths
  // match within almostZero, while ids, justification and break conditions must be equal.
  return matches(posts.getStartPost(), halfLength) && matches(posts.getCornerPost(), 0) &&
         matches(posts.getEndPost(), -halfLength) && pattern.getBalusterCount() == 1 &&
         matches(pattern.getBaluster(0), halfSpacing) && isNil(pattern.getEndSpace() - halfSpacing) &&
         pattern.getDistributionJustification() == PatternJustification::Center &&
         posts.getCornerPostCondition() == BreakCornerCondition::EachSegmentEnd &&
         pattern.getBreakPattern() == BreakPatternCondition::EachSegmentEnd &&
         pattern.getExcessLengthFillBalusterId() == invalidElementId;
}
