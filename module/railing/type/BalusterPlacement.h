#pragma once
#include "railing/type/BalusterPattern.h"
#include "railing/type/PostPattern.h"

// Where a railing type puts its balusters and posts. It always has both patterns.
class BalusterPlacement : public DataObject {
  RUNTIME_RECORD(BalusterPlacement, NoBase)
 public:
  BalusterPlacement();  // no balusters, centred, and no posts
  BalusterPlacement(const BalusterPlacement& other);
  Owner<BalusterPlacement> copy() const { return makeOwner<BalusterPlacement>(*this); }

  const BalusterPattern* getBalusterPattern() const { return m_oBalusterPattern.get(); }
  const PostPattern* getPostPattern() const { return m_oPostPattern.get(); }
  BalusterPattern* getBalusterPattern() { return m_oBalusterPattern.get(); }
  PostPattern* getPostPattern() { return m_oPostPattern.get(); }

  // No id, or a symbol of a baluster family.
  static bool isValidBalusterFamilyId(const ADocument* document, ElementId id);

  // -- Balusters per tread; these are parameters of the owning type. Without one: false, no id and -1.
  bool getUseBalusterPerTreadOnStairs() const;
  ElementId getBalusterPerTreadFamilyId() const;
  int getBalusterPerTreadNumber() const;
  void setUseBalusterPerTreadOnStairs(bool use);
  void setBalusterPerTreadFamilyId(ElementId balusterPerTreadFamilyId);
  void setBalusterPerTreadNumber(int balusterPerTreadNumber);

 private:
  BaseRailingAttr* findType() const;
  std::optional<int> getNumber(std::int64_t parameter) const;
  void setNumber(std::int64_t parameter, int value, const char* refusal);

  Owner<BalusterPattern> m_oBalusterPattern;
  Owner<PostPattern> m_oPostPattern;
};
