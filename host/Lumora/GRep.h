#pragma once
#include "Lumora/GNode.h"
#include "Tarvek/Arr.h"

class Face;

// Owns nodes in the order in which they are drawn.
class GGroup : public GNode {
  RUNTIME_CLASS(GGroup, GNode)
 public:
  int kindNumber() const override { return 9; }
  // Before that position, -1 at the end. None adds nothing.
  void attachSubNode(Owner<GNode> node, int position = -1);
  void deleteSubNodes() { m_subNodes.clear(); }
  int numSubNodes() const override { return m_subNodes.count(); }
  using GNode::getSubNode;
  const GNode* getSubNode(int i) const override { return m_subNodes[static_cast<std::size_t>(i)].get(); }
  Err transform(const Trf& trf) override;

 private:
  OwnerArr<GNode> m_subNodes;
};

// The root of what an element shows.
class GRep : public GGroup {
  RUNTIME_CLASS(GRep, GGroup)
 public:
  int getObjectType() const { return m_objectType; }
  void setObjectType(int type) { m_objectType = type; }
  // A symbol is drawn by instances only.
  void makeItGSymbol() { m_isSymbol = true; }
  const Outline& getBBox() const { return m_box; }
  void setBBox_(const Outline& box) { m_box = box; }

 private:
  int m_objectType = 0;
  bool m_isSymbol = false;
  Outline m_box;
};
using GElement = GRep;

// Adds a copy of the face by which the element can be picked, shown as that type says.
void attachGFaceEnvelope(GGroup& group, const Face& face, VisibleType type);
