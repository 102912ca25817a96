#include "frame/Keepsakes.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElemDepFunctions.h"
#include "TolvaneDB/ElementGroup.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/ParamBindings.h"
#include "Velkin/DBView.h"
#include "Velkin/IndependentTag.h"

RUNTIME_CLASS_IMPL(LookInView, 1, makeADDEntry("m_viewId", &Self::m_viewId),
                   makeADDEntry("m_isHidden", &Self::m_isHidden), makeADDEntry("m_styleId", &Self::m_styleId))
RUNTIME_CLASS_IMPL(NamedByKeepsake, 1, makeADDEntry("m_looks", &Self::m_looks),
                   makeADDEntry("m_groupId", &Self::m_groupId))

ParamSet collectEnteredValues(const Element& element) {
  ParamSet values;
  for (ElementId id : getParamBindings(*element.getDocument(), element.getCategoryId()))
    if (const ParameterValue* value = element.getParamStore().get(id)) values.add(id, *value);
  return values;
}

void enterValues(const ParamSet& values, Element& element) {
  for (ElementId id : values.getIds()) element.setParameterValue(id, *values.get(id));
}

Arr<IndependentTag*> findTags(const Element& element) {
  ADocument& document = *element.getDocument();
  Arr<IndependentTag*> tags;
  for (const ElementId child : ElemDepFunctions::getChildren(document, element.getId()))
    if (auto* tag = document.get<IndependentTag>(child); tag && tag->getTaggedElementId() == element.getId())
      tags.append(tag);
  return tags;
}

void moveTag(IndependentTag& tag, Element& to, bool isSeen) {
  to.changeAppearance();
  tag.setNewHost_(to.getId(), tag.getSubelementKey());
  tag.setInvisible(!isSeen);
}

void NamedByKeepsake::takeFrom(Element& element) {
  const ElementId id = element.getId();
  for (DBView* view : element.getDocument()->all<DBView>()) {
    LookInView look{view->getId(), view->isElementHidden(id), view->getStyleOverride(id)};
    if (!look.m_isHidden && !look.m_styleId.isValid()) continue;
    m_looks.append(std::move(look));
    view->setElementHidden(id, false);
    view->setStyleOverride(id, invalidElementId);
  }
  if (ElementGroup* group = element.getElementGroup()) {
    m_groupId = group->getId();
    group->getGroupHelperForWrite()->removeMembers(element.getDocument(), {id});
  }
}

void NamedByKeepsake::giveTo(Element& element) const {
  ADocument& document = *element.getDocument();
  for (const LookInView& look : m_looks)
    if (auto* view = document.get<DBView>(look.m_viewId)) {
      view->setElementHidden(element.getId(), look.m_isHidden);
      view->setStyleOverride(element.getId(), look.m_styleId);
    }
  if (auto* group = document.get<ElementGroup>(m_groupId))
    group->getGroupHelperForWrite()->addMembers(&document, {element.getId()});
}

bool NamedByKeepsake::leaveToOriginal(const ADocument& document) {
  const bool hasGroup = document.getElement(m_groupId);
  if (hasGroup) m_groupId = invalidElementId;
  return std::erase_if(m_looks, [&](const LookInView& look) { return document.getElement(look.m_viewId); }) || hasGroup;
}
