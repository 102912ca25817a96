#include "frame/StairsParamDefTypeCombo.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "frame/DocumentTypes.h"
#include "frame/Warn.h"

RUNTIME_CLASS_IMPL(StairsParamDefTypeCombo, 0)

StairsParamDefTypeCombo::StairsParamDefTypeCombo(ElementId id, ElementId category, bool hasNoneChoice)
    : ParamDefBrowseEdit(id), m_categoryId(category), m_hasNoneChoice(hasNoneChoice) {
  setAllowEdit(false);
}

AString StairsParamDefTypeCombo::getNameOfInvalidType() {
  return AString::formatRes({"IDS_NONE_CAPITAL_ANGLE_BRACKETS", 11746});
}

ElementId StairsParamDefTypeCombo::getTypeIdFromName(const ControlledConstDocAccess& access, ElementId category,
                                                     const AString& name, Err* error) {
  assignOutput(error, ErrCode::ok);
  if (name.compareNoCase(getNameOfInvalidType()) == 0) return invalidElementId;
  for (ElementId id : getTrackedTypes(access.getDocument(), category))
    if (const auto* type = as<ElementType>(access.getElement(id)); type && type->getName().compareNoCase(name) == 0)
      return id;
  assignOutput(error, ErrCode::failed);
  return invalidElementId;
}

bool StairsParamDefTypeCombo::offers(const Element& element) const {
  return as<ElementType>(&element) && element.getCategoryId() == m_categoryId;
}

void StairsParamDefTypeCombo::formatStringImpl(const ControlledConstDocAccess& access, ElementId value,
                                               AString* text) const {
  if (!value.isValid())
    *text = getNameOfInvalidType();
  else if (const auto* type = as<ElementType>(access.getElement(value)))
    *text = type->getName();
}

static std::optional<ResourceId> findRefusalOfTypeName(ElementId category) {
  if (category == TypeKinds::run.category) return ResourceId{"String_Ascendra_EnterValidRunTypeName", 6173};
  if (category == TypeKinds::landing.category) return ResourceId{"String_Ascendra_EnterValidLandingTypeName", 6174};
  if (category == TypeKinds::support.category) return ResourceId{"String_Ascendra_EnterValidSupportTypeName", 6176};
  if (category == TypeKinds::cutMark.category) return ResourceId{"String_Ascendra_EnterValidCutMarkTypeName", 6187};
  return std::nullopt;
}

bool StairsParamDefTypeCombo::scanStringImpl(const ControlledConstDocAccess& access, const AString& text,
                                             ElementId* value, AString* message) const {
  Err error = ErrCode::ok;
  const ElementId id = getTypeIdFromName(access, m_categoryId, text, &error);
  if (error == ErrCode::ok) {
    *value = id;
    return true;
  }
  if (!message) return false;
  if (const auto refusal = findRefusalOfTypeName(m_categoryId))
    message->loadString(*refusal);
  else if (!m_hasNoneChoice)
    warn("invalid category");
  return false;
}
