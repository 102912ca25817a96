/*
 * Draws a tag as text at its head, with a leader line where the tagged element offers an anchor.
 * The tagged element is stored as the owner of the tag, and drawing looks it up afresh, so a
 * changed name or type shows in the next graphics. The move helper asks the tag whether its head
 * should follow that owner.
 */
#include "Velkin/IndependentTag.h"

#include "Lumora/Annotations.h"
#include "Pintal/TextElementAttributes.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/LeaderHelper.h"
#include "TolvaneDB/TransformMoveHelper.h"
#include "Velkin/DBView.h"

RUNTIME_CLASS_IMPL(IndependentTag, 1, makeADDEntry("m_subelementKey", &Self::m_subelementKey),
                   makeADDEntry("m_head", &Self::m_head), makeADDEntry("m_isRelPosValid", &Self::m_isRelPosValid))

namespace {
class TagMoveHelper : public TransformMoveHelper<IndependentTag, AtomKind::element> {
 public:
  using TransformMoveHelper::TransformMoveHelper;
  // The cast holds because this helper is made only in IndependentTag::getMoveHelper.
  bool followsOwner() const override { return static_cast<const IndependentTag*>(getElement())->isRelPosValid(); }
};
}  // namespace

MoveHelper* IndependentTag::getMoveHelper() { return keepHelper<TagMoveHelper>(); }

IndependentTag::IndependentTag(const ControlledDocAccess& access, ElementId viewId, ElementId taggedId,
                               int subelementKey, const XYZ& head)
    : Element(access), m_head(head) {
  setOwnerDBView(viewId);
  // Shares the path of a later change of host, so owner and key are set together.
  setNewHost_(taggedId, subelementKey);
}

void IndependentTag::setNewHost_(ElementId taggedId, int subelementKey) {
  setOwnerElemId(taggedId);
  changeField(m_subelementKey, subelementKey);
}

Arr<XYZ> IndependentTag::getLeaderPoints(const DBView& view) const {
  Element* tagged = getOtherElement(getTaggedElementId());
  const LeaderHelper* helper = tagged ? tagged->getLeaderHelper() : nullptr;
  Owner<GCurve> anchor;
  // The helper answers through the anchor argument. If it leaves it null, the result is empty,
  // just as for a missing element or helper.
  if (helper) helper->getLeaderAnchor(view, anchor, m_head);
  if (!anchor) return {};
  // The leader starts at the point of the anchor nearest to the head, so it shifts along the
  // anchor as the head moves.
  return {anchor->closestPoint(m_head, false).point, m_head};
}

Owner<GRep> IndependentTag::generateGRep(const DBView& view, bool*) const {
  const Element* tagged = getOtherElement(getTaggedElementId());
  // A tag gives no graphics when its element is gone or hidden in this view.
  if (!tagged || !view.isElementVisible(tagged->getId())) return {};
  const Element* type = getOtherElement(tagged->getTypeId());
  XYZ right, up, towardsEye;
  view.getViewDirections(right, up, towardsEye);
  // Dividing by the scale turns a size on paper into one in the model: 0.01 feet at a scale of
  // 1/50 becomes 0.5 feet.
  const double size = annotationSetting(AnnotationSetting::text, getDocument()->getAUnits_()) / view.getViewScale_();
  auto text = makeOwner<GText>((type ? type : tagged)->getName(), size, view.getViewScale_(), right, up);
  text->position = m_head;

  auto graphics = makeOwner<GRep>();
  graphics->attachSubNode(std::move(text));
  if (const Arr<XYZ> leader = getLeaderPoints(view); !leader.empty())
    graphics->attachSubNode(makeOwner<GLine>(leader.front(), leader.back()));
  return graphics;
}
