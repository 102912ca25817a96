#include "Sorvik/FamilyInstance.h"
#include "frame/BuiltInParameters.h"
#include "frame/TypeKind.h"
#include "frame/Warn.h"
#include "railing/editing/BaseRailingSubelementHelper.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingValidation.h"
#include "railing/rail/ContinuousRail.h"

namespace {

// The supports of a rail, which are edited through it. A key without a support gives the empty answer. Only an override
// keeps what the layout would set.
class ContinuousRailSubelementHelper : public RailingSubelementHelperBase {
 public:
  using RailingSubelementHelperBase::RailingSubelementHelperBase;

  Arr<int> getSubelementKeys() const override {
    const BaseRailing* railing = rail().getRailing();
    if (!railing) return warnAnd("Empty host railing.", Arr<int>());
    Arr<int> keys;
    for (int i = 0; railing->is9XRailing() && i < rail().getSupportIds().count(); ++i)
      if (const int key = rail().getSubelementKey(i); key >= 0) keys.append(key);
    return keys;
  }
  Arr<ElementId> getSubelementCategoryIds() const override { return {getSubelementCategoryId(0)}; }
  ElementId getSubelementCategoryId(int) const override { return TypeKinds::railSupport.category; }
  bool isSubelementLockedWithItsElement(int) const override { return false; }

  void listParams(int key, Arr<ElementId>& parameters) const override {
    if (const Element* support = supportAt(key)) support->publicListParams(parameters);
  }
  void listAllParams(int key, Arr<ElementId>& parameters) const override {
    Arr<ElementId> own;
    listParams(key, own);
    for (ElementId id : own)
      if (!std::ranges::count(parameters, id)) parameters.append(id);
  }
  bool isParameterModifiable(int key, ElementId parameter) const override {
    const Element* support = supportAt(key);
    return support && support->isParameterModifiable(parameter);
  }
  Owner<ParameterValue> getParameterValue(int key, ElementId parameter) const override {
    const Element* support = supportAt(key);
    return support ? support->getParameterValue(parameter) : nullptr;
  }
  Err setParameterValue(int key, ElementId parameter, const ParameterValue& value) override {
    if (!supportAt(key)) return ErrCode::missing;
    const Owner<ParameterValue> present = getParameterValue(key, parameter);
    if (present && present->isEqual(value)) return ErrCode::ok;
    if (parameter == ElementId(RailPartParameter::supportReach)) rail().unlockSupportWhereItStands(key);
    return supportAt(key)->setParameterValue(parameter, value);
  }

  ElementId getTypeId(int key) const override {
    const Element* support = supportAt(key);
    return support ? support->getTypeId() : invalidElementId;
  }
  bool isValidTypeImpl(int key, const Element& type) const override {
    return supportAt(key) && RailingValidation::isARailSupportAllowNone(&rail(), type.getId());
  }
  Err changeTypeIdImpl(int key, ElementId typeId, ElementId* newElementId) override {
    if (!supportAt(key)) return ErrCode::missing;
    if (typeId != getTypeId(key)) rail().unlockSupportWhereItStands(key);
    return supportAt(key)->changeTypeId(typeId, newElementId);
  }

  bool canDeleteSubelement(int key) const override { return key != -1; }
  bool deleteSubelement(int key) override {
    if (!supportAt(key)) return false;
    rail().unlockSupportWhereItStands(key);
    rail().removeSupportAtSubelementKey(key);
    return true;
  }
  bool canCopySubelement(int key) const override { return key != -1 || warnAnd("Not a valid subelement key", false); }
  int copySubelement(int key) override {
    if (!supportAt(key) || rail().copySupportAtSubelementKey(key)) return -1;
    const Arr<int> keys = getSubelementKeys();
    return keys.empty() ? -1 : keys.back();
  }

 private:
  ContinuousRail& rail() const { return static_cast<ContinuousRail&>(*getElement()); }
  Element* supportAt(int key) const { return key == -1 ? nullptr : rail().getSupportAtSubelementKey(key); }
};

const HelperImpl::HelperFactory<ContinuousRailSubelementHelper, SubelementHelper::FactorySlot> railSubelements(
    ContinuousRail::s_GetARunTimeClass());

}  // namespace
