#include "railing/editing/BaseRailingSubelementHelper.h"

#include "Lumora/Pick.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"

namespace {
const HelperImpl::HelperFactory<BaseRailingSubelementHelper, SubelementHelper::FactorySlot> railingSubelements(
    BaseRailing::s_GetARunTimeClass());
}

Owner<Pick> RailingSubelementHelperBase::getPickForSubelementKey(int key) const {
  if (!hasSubelement(key)) return nullptr;
  auto pick = makeOwner<Pick>(getElement()->getId());
  pick->pushTag(key + 1);
  pick->setSubelement(key);
  return pick;
}

int RailingSubelementHelperBase::getSubelementKeyFromPick(const Pick* pick) const {
  if (!pick || pick->getSubelement() == -1 || !pick->last() || pick->last()->getTags().empty()) return -1;
  const int tag = pick->last()->getTags().back();
  return hasSubelementWithTag(tag) ? tag - 1 : -1;
}

BaseRailing& BaseRailingSubelementHelper::railing() const { return static_cast<BaseRailing&>(*getElement()); }

Arr<int> BaseRailingSubelementHelper::getSubelementKeys() const {
  const StairsElement* stairs = railing().getHostingStairsElement();
  if (!stairs || !railing().is9XRailing()) return {};
  Arr<int> keys = FactorySlot::createHelper(stairs)->getSubelementKeys();
  if (const Arr<int> own = railing().getStairsSubelementKeys(); !own.empty())
    std::erase_if(keys, [&](int key) { return !std::ranges::count(own, key); });
  return keys;
}

Arr<ElementId> BaseRailingSubelementHelper::getSubelementCategoryIds() const { return {railing().getCategoryId()}; }

void BaseRailingSubelementHelper::listParams(int, Arr<ElementId>& parameters) const {
  railing().publicListParams(parameters);
}
void BaseRailingSubelementHelper::listAllParams(int, Arr<ElementId>& parameters) const {
  parameters = railing().listAllParams();
}

Owner<ParameterValue> BaseRailingSubelementHelper::getParameterValue(int key, ElementId parameter) const {
  Owner<ParameterValue> own = SubelementHelper::getParameterValue(key, parameter);
  if (!getErrFromParameterValue(own) || shouldHaveParameter(key, parameter)) return own;
  return railing().getParameterValue(parameter);
}

bool BaseRailingSubelementHelper::isValidTypeImpl(int, const Element& type) const { return as<BaseRailingAttr>(&type); }

Err BaseRailingSubelementHelper::changeTypeIdImpl(int key, ElementId typeId, ElementId* newElementId) {
  if (typeId == railing().getTypeId()) return ErrCode::ok;
  BaseRailing* alone = splitOff(key);
  if (!alone) return ErrCode::failed;
  if (alone != &railing()) assignOutput(newElementId, alone->getId());
  return alone->changeTypeId(typeId);
}

ElementId BaseRailingSubelementHelper::getOrCreateSketchId(int key) {
  const BaseRailing* alone = isSketchEditEnabled(key) ? splitOff(key) : nullptr;
  return alone ? alone->getSketchId() : invalidElementId;
}

bool BaseRailingSubelementHelper::deleteSubelement(int key) {
  Arr<int> keys = getSubelementKeys();
  if (!std::erase(keys, key)) return false;
  ADocument& document = *railing().getDocument();
  if (keys.empty()) {
    document.deleteElementAndChildren(railing().getId());
  } else {
    railing().setStairsSubelementKeys(keys);
    document.markAtomTouched(RailingSymbolAtom::sweepPath, railing().getBaseRailingSymbolId());
  }
  return true;
}

BaseRailing* BaseRailingSubelementHelper::splitOff(int key) {
  if (key == -1) return warnAnd("Not a valid subelement key", nullptr);
  if (getSubelementKeys().count() <= 1) return &railing();
  BaseRailing* copy = railing().getBaseRailingCopy();
  if (!copy) return warnAnd("New railing was not created", nullptr);
  copy->setStairsSubelementKeys({key});
  if (railing().isRegisteredRailing()) copy->makeRegistered(railing().getRegisteredLocation());
  StairsUtils::remapIndependentTag(railing().getDocument(), railing().getId(), copy->getId(), key, key);
  deleteSubelement(key);
  return copy;
}
