#include "Velkin/LinkInstance.h"

#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/TransformMoveHelper.h"
#include "Velkin/DBViewPlan.h"

static bool placesUpright(const Trf& trf) {
  return trf.isConformal() && trf.determinant() > 0 && vecAlmostEqual(trf.z, zAxis) &&
         std::isfinite(vecLength(trf.origin));
}

RUNTIME_CLASS_IMPL(LinkType, 1)
RUNTIME_CLASS_IMPL(LinkInstance, 1, makeADDEntry("m_typeId", &Self::m_typeId), makeADDEntry("m_trf", &Self::m_trf),
                   afterLoad(+[](Self& link) {
                     if (!placesUpright(link.m_trf)) throwCorruptData("a link that is scaled, mirrored or tilted");
                   }))

namespace {

const LinkInstance* findLinkOf(const ControlledConstDocAccess& access, const HostOrLinkElementId& id) {
  return id.isLinked() ? as<LinkInstance>(access.getElement(id.id)) : nullptr;
}

// A view of the linking document, in the coordinates of the linked one.
template <class View>
class ViewIntoLink : public View {
 public:
  ViewIntoLink(const DBView& view, ADocument* linked, const Trf& back)
      : m_origin(back.transformPoint(view.getProjectionPlane().getOrigin())) {
    this->setDocAccess(linked);
    this->lookAs(view, back);
  }

 private:
  XYZ getOrigin() const override { return m_origin; }
  XYZ m_origin;
};

// The regions stay in the linking document, and are asked there.
class PlanIntoLink : public ViewIntoLink<DBViewPlan> {
 public:
  PlanIntoLink(const DBViewPlan& plan, const LinkInstance& link, const Trf& back)
      : ViewIntoLink(plan, link.getLinkedDocument(), back), m_plan(plan), m_placement(link.getTrf()) {
    setViewRange(plan.getViewRange());
  }

  Arr<PlanViewRange> getRangesOfRegionsOver(const Outline& box) const override {
    Outline placed;
    for (int i = 0; i < 4; ++i) placed.grow(m_placement.transformPoint(box.getCorner(i)));
    return m_plan.getRangesOfRegionsOver(placed);
  }

 private:
  const DBViewPlan& m_plan;
  Trf m_placement;
};

}  // namespace

LinkType::LinkType() = default;
LinkType::LinkType(const ControlledDocAccess& access) : ElementType(access) {}
LinkType::~LinkType() = default;

void LinkType::load(std::unique_ptr<ADocument> document) {
  m_linked = std::move(document);
  if (m_linked) m_linked->m_isLinked = m_linked->m_isReadOnly = true;
  markAtomTouched(AtomKind::element);
}

LinkInstance::LinkInstance(const ControlledDocAccess& access, ElementId typeId, const Trf& trf)
    : Element(access), m_typeId(typeId), m_trf(trf) {
  checks(FUNCTION_ID).that(placesUpright(trf), "trf", "trf scales, mirrors or tilts the linked document.");
}

ADocument* LinkInstance::getLinkedDocument() const {
  const auto* type = getOther<LinkType>(m_typeId);
  return type ? type->getLinkedDocument() : nullptr;
}

Err LinkInstance::transform(const Trf& trf) {
  if (!placesUpright(trf)) return ErrCode::failed;
  setField(m_trf, Trf::concatTrf(trf, m_trf), AtomKind::element);
  return ErrCode::ok;
}

MoveHelper* LinkInstance::getMoveHelper() { return keepHelper<TransformMoveHelper<LinkInstance, AtomKind::element>>(); }

Err LinkInstance::finishOrGetParents(Arr<Atom>* parents) {
  if (parents) parents->append(Atom(AtomKind::element, m_typeId));
  return Element::finishOrGetParents(parents);
}

const Element* getElementFromCorrectDocument(const ControlledConstDocAccess& access, const HostOrLinkElementId& id) {
  if (!id.isLinked()) return access.getElement(id.id);
  const LinkInstance* link = findLinkOf(access, id);
  return link ? ControlledConstDocAccess(link->getLinkedDocument()).getElement(id.getForeignId()) : nullptr;
}

Trf getLinkTransform(const ControlledConstDocAccess& access, const HostOrLinkElementId& id) {
  const LinkInstance* link = findLinkOf(access, id);
  return link ? link->getTrf() : Trf();
}

std::shared_ptr<const DBView> getDBViewForElement(const HostOrLinkElementId& id, const DBView& view) {
  if (!id.isLinked()) return {std::shared_ptr<void>(), &view};  // owns nothing
  const LinkInstance* link = findLinkOf(view.getDocAccess(), id);
  Trf back = link ? link->getTrf() : Trf();
  if (!link || !link->getLinkedDocument() || !back.invert()) return nullptr;
  if (const auto* plan = as<DBViewPlan>(&view)) return std::make_shared<PlanIntoLink>(*plan, *link, back);
  return std::make_shared<ViewIntoLink<DBView>>(view, link->getLinkedDocument(), back);
}
