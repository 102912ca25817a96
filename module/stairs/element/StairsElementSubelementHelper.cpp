#include "stairs/element/StairsElementSubelementHelper.h"

#include "Lumora/Pick.h"
#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/ParamBindings.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/Storeys.h"

namespace {

class StairsElementScheduleHelper : public ScheduleHelper {
 public:
  using ScheduleHelper::ScheduleHelper;
  bool hasNoSubelements() const override {
    return static_cast<const StairsElement*>(getElement())->getLevelsOfInstances().empty();
  }
};

const HelperImpl::HelperFactory<StairsElementSubelementHelper, SubelementHelper::FactorySlot> stairsSubelements(
    StairsElement::s_GetARunTimeClass());
const HelperImpl::HelperFactory<StairsElementScheduleHelper, ScheduleHelper::FactorySlot> stairsSchedules(
    StairsElement::s_GetARunTimeClass());

}  // namespace

StairsElement& StairsElementSubelementHelper::stairs() const { return static_cast<StairsElement&>(*getElement()); }

Arr<int> StairsElementSubelementHelper::getSubelementKeys() const {
  ElementIdSet levels = stairs().getLevelsOfInstances();
  if (levels.empty()) return {};
  levels.insert(stairs().getBaseLevelId());
  Arr<int> keys;
  for (ElementId level : levels) keys.append(stairs().getGTagOfInstanceOnLevel(level));
  return keys;
}

Owner<Pick> StairsElementSubelementHelper::getPickForSubelementKey(int key) const {
  if (!isSubelementKey(key)) return nullptr;
  auto pick = makeOwner<Pick>(stairs().getId());
  pick->pushTag(key);
  pick->setSubelement(key);
  return pick;
}

int StairsElementSubelementHelper::getSubelementKeyFromPick(const Pick* pick) const {
  if (!pick || pick->getEntries().count() != 1 || pick->first()->getTags().count() != 1) return -1;
  return isSubelementKey(pick->first()->getTag()) ? pick->first()->getTag() : -1;
}

Arr<ElementId> StairsElementSubelementHelper::getSubelementCategoryIds() const { return {stairs().getCategoryId()}; }

Err StairsElementSubelementHelper::getIndependentTagRegenStepParents(Arr<Atom>& parents) const {
  parents.append(Atom(StairsAtom::multistoryData, stairs().getId()));
  return ErrCode::ok;
}

// -- Parameters

bool StairsElementSubelementHelper::shouldHaveParameter(int, ElementId parameter) const {
  return std::ranges::count(getParamBindings(*stairs().getDocument(), stairs().getCategoryId()), parameter);
}

void StairsElementSubelementHelper::appendOwnParams(int key, Arr<ElementId>& parameters) const {
  Arr<ElementId> own;
  SubelementHelper::listParams(key, own);
  for (ElementId id : own)
    if (!std::ranges::count(parameters, id)) parameters.append(id);
}

void StairsElementSubelementHelper::listParams(int key, Arr<ElementId>& parameters) const {
  if (key == -1) return warn("Not a valid subelement key");
  stairs().publicListParams(parameters);
  appendOwnParams(key, parameters);
}

void StairsElementSubelementHelper::listAllParams(int key, Arr<ElementId>& parameters) const {
  if (key == -1) return warn("Not a valid subelement key");
  parameters = stairs().listAllParams();
  appendOwnParams(key, parameters);
}

Owner<ParameterValue> StairsElementSubelementHelper::getParameterValue(int key, ElementId parameter) const {
  if (!isSubelementKey(key)) return nullptr;
  Owner<ParameterValue> own = SubelementHelper::getParameterValue(key, parameter);
  if (!getErrFromParameterValue(own) || shouldHaveParameter(key, parameter)) return own;
  const ElementId level = stairs().getLevelIdFromGTagOfInstance(key);
  if (!level.isValid()) return warnAnd("No level corresponding to current subelement key.", std::move(own));
  if (parameter == ElementId(StairsParameter::baseLevel)) return makeOwner<ElementIdParameterValue>(level);
  if (parameter != ElementId(StairsParameter::topLevel)) return stairs().getParameterValue(parameter);
  const auto* multistory = stairs().getOther<MultistoryStairs>(stairs().getMultistoryStairsId());
  if (!multistory) return warnAnd("Invalid multistory stairs!", std::move(own));
  return makeOwner<ElementIdParameterValue>(
      Storeys::findLevelAbove(*stairs().getDocument(), multistory->getConnectedAndExcludedLevels(), level));
}

Err StairsElementSubelementHelper::setParameterValue(int key, ElementId parameter, const ParameterValue& value) {
  if (shouldHaveParameter(key, parameter)) return SubelementHelper::setParameterValue(key, parameter, value);
  if (key != 0) return warnAnd("Unexpected subelementKey to set the parameter!");
  return stairs().setParameterValue(parameter, value);
}

Owner<ParameterValue> StairsElementSubelementHelper::getSubelementsParameterValue(ElementId parameter) const {
  const Arr<int> keys = getSubelementKeys();
  if (keys.empty()) {
    warn("No subelements!");
  } else if (Owner<ParameterValue> first = getParameterValue(keys.front(), parameter);
             std::ranges::all_of(keys, [&](int key) {
               return isParameterValueEqual(first.get(), getParameterValue(key, parameter).get());
             })) {
    return first;
  }
  return makeOwner<SpecialParameterValue>(ErrCode::missing);
}

bool StairsElementSubelementHelper::shouldSubelementsHaveParameter(ElementId parameter) const {
  const Arr<int> keys = getSubelementKeys();
  return keys.empty() ? warnAnd("No subelements!", false) : shouldHaveParameter(keys.front(), parameter);
}
