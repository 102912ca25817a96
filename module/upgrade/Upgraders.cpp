/*
 * Runs upgrade work on a document and keeps an exception from one element from stopping the work
 * on the others. Single elements and group members go through the same guard, which turns the
 * exception into a warning and a false. A whole-document upgrade answers goOn whenever it returns,
 * even without a document. The remaining functions rewrite stored parameters, geometry references
 * and geometry steps on behalf of the upgraders.
 */
#include "upgrade/Upgraders.h"

#include "Lumora/Pick.h"
#include "Tarvek/DebugLog.h"
#include "Tarvek/Engine.h"
#include "TolvaneDB/ElementGroup.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/GroupHelper.h"
#include "frame/Warn.h"

bool upgradeGuarded(const Element& element, const std::function<void()>& work) {
  // Read before the work, which may delete the element: the catch block must not touch `element`
  // any more.
  const ElementId id = element.getId();
  try {
    work();
    return true;
  } catch (const std::exception& refusal) {
    const AString text = AString::format("The upgrade of element %I64d failed: %s", id.asInteger64(), refusal.what());
    FYI::fyiComment(text);
    return warnAnd(text, false);
  }
}

void upgradeGroupMembers(ADocument& document, const char* failure,
                         const std::function<Err(Element& member, GroupHelper& group)>& work) {
  for (ElementId typeId : document.idsOf(ElementType::s_GetARunTimeClass())) {
    Element* type = document.getElement(typeId);
    if (!type || !DLLAccess_ElementGroupDB::getInstance().isGroupType(*type) || !type->getGroupHelper()) continue;
    // The ids are collected first, since the work gets the group's helper for writing and could
    // change the membership during the loop.
    Arr<ElementId> members;
    type->getGroupHelper()->appendMemberIds(members);
    bool hasFailed = false;
    for (ElementId id : members)
      if (Element* member = document.getElement(id)) {
        Err result = ErrCode::failed;  // stays so if the work throws
        upgradeGuarded(*member, [&] { result = work(*member, *type->getGroupHelperForWrite()); });
        hasFailed |= result != ErrCode::ok;
      }
    // One warning for the group, however many of its members failed.
    if (hasFailed) warn(failure);
  }
}

int WholeDocumentUpgrader::documentUpgrade(DocumentUpgradeContext& context) {
  if (!context.getDocument()) return warnAnd("invalid document", UpgradeControl::goOn);
  upgrade(*context.getDocument());
  return UpgradeControl::goOn;
}

std::optional<double> storedDouble(const Element& element, std::int64_t parameter) {
  const ParameterValue* value = element.getParamStore().get(ElementId(parameter));
  return value && value->isDouble() ? std::optional(value->asDouble()) : std::nullopt;
}

std::optional<int> storedInteger(const Element& element, std::int64_t parameter) {
  const ParameterValue* value = element.getParamStore().get(ElementId(parameter));
  return value && value->isInteger() ? std::optional(value->asInteger()) : std::nullopt;
}

void raiseToShortestCurve(Element& type, std::int64_t parameter) {
  // A stored value of another kind also reads as absent here and is replaced by a double.
  if (storedDouble(type, parameter).value_or(0) >= shortCurveTolerance) return;
  type.addParamDouble(ElementId(parameter), shortCurveTolerance);
  type.markAtomTouched(AtomKind::parameter, parameter);
}

void leadReferencesIntoSymbols(Element& holder, const std::function<bool(const Element*)>& hasSymbolNow) {
  visitValues(holder, GeomRef::s_GetARunTimeClass(), [&](void* value) {
    auto& reference = *static_cast<GeomRef*>(value);
    if (!hasSymbolNow(holder.getOtherElement(reference.getElementId()))) return false;
    holder.preTouchElement();
    // A second pass over the same reference would add another tag, so each holder is to be led
    // down once.
    reference.insertIntermediateTag(1);
    return true;
  });
}

void handOverGeometryStep(Element& element, int stepNumber, GeomStep* stepOfSymbol) {
  const GeomStep* own = element.getGeomSteps().findGStep(stepNumber);
  if (!own || !stepOfSymbol) return;
  stepOfSymbol->getElement()->preTouchElement();
  // `own` points into the element's own steps, so its history is copied before that step is
  // removed.
  stepOfSymbol->copyHistory(*own);
  element.getGeomStepsForWrite().removeGStep(stepNumber);
}
