#include "frame/Keepsakes.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElemDepFunctions.h"
#include "TolvaneDB/ParamBindings.h"
#include "Velkin/IndependentTag.h"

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
