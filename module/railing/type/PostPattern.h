#pragma once
#include "frame/RailingEnumerations.h"
#include "railing/type/BalusterInfo.h"

// The posts of a railing type, at the start, at corners and at the end, and the rule that says which corners get one.
// Each post may be absent.
class PostPattern : public BalusterData {
  RUNTIME_RECORD(PostPattern, NoBase)
 public:
  explicit PostPattern(double cornerPostAngle = 0,
                       BreakCornerCondition::Enum cornerPostCondition = BreakCornerCondition::EachSegmentEnd);
  PostPattern(const PostPattern& other);
  Owner<PostPattern> copy() const { return makeOwner<PostPattern>(*this); }
  PostPattern& operator=(const PostPattern& other);
  bool operator==(const PostPattern& other) const;

  const BalusterInfo* getStartPost() const { return m_oStartPost.get(); }
  const BalusterInfo* getCornerPost() const { return m_oCornerPost.get(); }
  const BalusterInfo* getEndPost() const { return m_oEndPost.get(); }
  BalusterInfo* getStartPost() { return m_oStartPost.get(); }
  BalusterInfo* getCornerPost() { return m_oCornerPost.get(); }
  BalusterInfo* getEndPost() { return m_oEndPost.get(); }
  // Null removes the post.
  void acquireStartPost(Owner<BalusterInfo> post) { acquirePost(m_oStartPost, std::move(post)); }
  void acquireCornerPost(Owner<BalusterInfo> post) { acquirePost(m_oCornerPost, std::move(post)); }
  void acquireEndPost(Owner<BalusterInfo> post) { acquirePost(m_oEndPost, std::move(post)); }

  // The angle, in radians, counts for AnglesGreaterThan.
  BreakCornerCondition::Enum getCornerPostCondition() const { return m_cornerPostCondition; }
  double getCornerPostAngle() const { return m_cornerPostAngle; }
  void setCornerPostCondition(BreakCornerCondition::Enum cornerPostCondition);
  void setCornerPostAngle(double cornerPostAngle);

  bool isIdReferenced(int referenceId) const;
  void addPatternParents(Arr<Atom>* parents) const;

 private:
  std::array<const BalusterInfo*, 3> posts() const { return {getStartPost(), getCornerPost(), getEndPost()}; }
  void acquirePost(Owner<BalusterInfo>& place, Owner<BalusterInfo> post);
  void setPostsOf(const PostPattern& other);

  double m_cornerPostAngle;
  BreakCornerCondition::Enum m_cornerPostCondition;
  Owner<BalusterInfo> m_oCornerPost, m_oEndPost, m_oStartPost;
};
