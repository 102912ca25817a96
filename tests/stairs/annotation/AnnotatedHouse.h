#pragma once
#include "Lumora/Annotations.h"
#include "Velkin/DBViewPlan.h"
#include "fixtures/Drawings.h"
#include "fixtures/House.h"
#include "stairs/annotation/StairsPathElement.h"

// A U of two flights that turns left, with a plan of each level; finishing it gave both their path.
struct AnnotatedHouse : House {
  AnnotatedHouse() : House({"", {FlightPlan::BackOnTheLeft}}) { EXPECT_EQ(scope->commit(), ErrCode::ok); }
  Arr<StairsPathElement*> paths() const {
    return StairsPathElement::findPathsOfStairs(document, HostOrLinkElementId(stairsId));
  }
  DBViewPlan &lowerPlan = addPlan(document, ground), &upperPlan = addPlan(document, upper);
};

// What the element draws into its own view; an empty tree for nothing.
inline std::shared_ptr<GRep> graphicsOf(const Element& annotation) {
  const auto graphics = annotation.getOther<DBView>(annotation.getOwnerDBViewId())->getGRep_Impl(annotation.getId());
  return graphics ? graphics : std::make_shared<GRep>();
}

// Copies of the nodes of that class, in the order of drawing.
template <class Node>
OwnerArr<Node> nodesOf(const GNode& root) {
  OwnerArr<Node> nodes;
  if (as<Node>(&root)) nodes.append(Owner<Node>(static_cast<Node*>(root.copyObject().relinquish())));
  for (int i = 0; i < root.numSubNodes(); ++i)
    for (Owner<Node>& node : nodesOf<Node>(*root.getSubNode(i))) nodes.append(std::move(node));
  return nodes;
}

inline std::string textsOf(const Element& annotation) {
  std::string texts;
  for (const auto& text : nodesOf<GText>(*graphicsOf(annotation)))
    texts += (texts.empty() ? "" : " ") + text->text.utf8();
  return texts;
}

inline double planDistance(const XYZ& a, const XYZ& b) { return std::hypot(a.x - b.x, a.y - b.y); }
