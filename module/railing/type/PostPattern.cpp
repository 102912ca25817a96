/*
 * Replaces, compares and searches the three optional posts and keeps the corner rule beside them.
 * A new post goes through acquirePost(), which pre-touches the element, adopts the post and then
 * reports the edit. Copying goes through setPostsOf(), which clones the posts, so that each
 * pattern owns its own. Questions about the posts run over posts(), whose entries can be null.
 */
#include "railing/type/PostPattern.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "frame/AtomKinds.h"

RUNTIME_CLASS_IMPL(PostPattern, 1, makeADDEntry("m_cornerPostAngle", &Self::m_cornerPostAngle),
                   makeADDEntry("m_cornerPostCondition", &Self::m_cornerPostCondition),
                   makeADDEntry("m_oCornerPost", &Self::m_oCornerPost), makeADDEntry("m_oEndPost", &Self::m_oEndPost),
                   makeADDEntry("m_oStartPost", &Self::m_oStartPost))

static bool isSamePost(const BalusterInfo* a, const BalusterInfo* b) { return a == b || (a && b && *a == *b); }

PostPattern::PostPattern(double cornerPostAngle, BreakCornerCondition::Enum cornerPostCondition)
    : m_cornerPostAngle(cornerPostAngle), m_cornerPostCondition(cornerPostCondition) {
  checks(FUNCTION_ID).inEnum<BreakCornerCondition>(cornerPostCondition, "cornerPostCondition");
}

PostPattern::PostPattern(const PostPattern& other)
    : BalusterData(other),
      m_cornerPostAngle(other.m_cornerPostAngle),
      m_cornerPostCondition(other.m_cornerPostCondition) {
  // The posts are owned, so they cannot be copied in the initializer list like the two values. The
  // places are still null here, so only posts that the other pattern has are acquired.
  setPostsOf(other);
}

PostPattern& PostPattern::operator=(const PostPattern& other) {
  setPostsOf(other);
  setCornerPostCondition(other.m_cornerPostCondition);
  setCornerPostAngle(other.m_cornerPostAngle);
  return *this;
}

bool PostPattern::operator==(const PostPattern& other) const {
  return std::ranges::equal(posts(), other.posts(), isSamePost) &&
         m_cornerPostCondition == other.m_cornerPostCondition && m_cornerPostAngle == other.m_cornerPostAngle;
}

void PostPattern::acquirePost(Owner<BalusterInfo>& place, Owner<BalusterInfo> post) {
  // Null in place of null is no change and must not touch the element.
  if (!place && !post) return;
  token().preTouchElement();
  place = adopted(std::move(post));
  onEdited();
}

void PostPattern::setPostsOf(const PostPattern& other) {
  // Equal posts are left in place, which spares the element a touch and keeps pointers to them
  // valid. A null in the other pattern removes the post here.
  for (const auto place : {&PostPattern::m_oStartPost, &PostPattern::m_oCornerPost, &PostPattern::m_oEndPost})
    if (const BalusterInfo* post = (other.*place).get(); !isSamePost((this->*place).get(), post))
      acquirePost(this->*place, post ? post->copy() : nullptr);
}

void PostPattern::setCornerPostCondition(BreakCornerCondition::Enum cornerPostCondition) {
  checks(FUNCTION_ID).inEnum<BreakCornerCondition>(cornerPostCondition, "cornerPostCondition");
  edit(m_cornerPostCondition, cornerPostCondition);
}

void PostPattern::setCornerPostAngle(double cornerPostAngle) {
  // A NaN would make the pattern unequal to itself in operator==().
  checks(FUNCTION_ID).finite(cornerPostAngle, "cornerPostAngle");
  edit(m_cornerPostAngle, cornerPostAngle);
}

bool PostPattern::isIdReferenced(int referenceId) const {
  return std::ranges::any_of(posts(),
                             [=](const BalusterInfo* post) { return post && post->isIdReferenced(referenceId); });
}

void PostPattern::addPatternParents(Arr<Atom>* parents) const {
  checks(FUNCTION_ID).notNull(parents, "parents");
  // Two posts of one family append it twice.
  for (const BalusterInfo* post : posts())
    if (post && post->getBalusterFamilyId().isValid())
      parents->append({AtomKind::element, post->getBalusterFamilyId()});
}
