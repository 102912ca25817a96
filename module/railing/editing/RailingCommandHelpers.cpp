#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/SubelementHelper.h"
#include "frame/BuiltInParameters.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/rail/ContinuousRail.h"

// The helpers that the host makes for one question about a railing.

namespace {

template <class Helper>
class HelperOfRailing : public Helper {
 public:
  using Helper::Helper;

 protected:
  BaseRailing& railing() const { return static_cast<BaseRailing&>(*this->getElement()); }
  bool hasContinuousRails() const { return !railing().getContinuousRailIds().empty(); }
};

// One level, and an offset that counts without a host.
class BaseRailingHeightHelper : public HelperOfRailing<HeightHelper> {
 public:
  using HelperOfRailing::HelperOfRailing;
  HeightParamInfo getHeightParamInfo() const override {
    return {ElementId(RailingParameter::baseLevel), ElementId(RailingParameter::baseOffset), {}, {}};
  }
  Err setOffset(bool isBase, double offset) override {
    return railing().railingHasHost() ? ErrCode::ok : HeightHelper::setOffset(isBase, offset);
  }
  int getInstanceLevelCount() const override { return 1; }
  ElementId getInstanceLevelId(int) const override { return railing().getAssocLevelId(); }
  void setInstanceLevelId(ADocument*, int, ElementId level) override { railing().setAssocLevelId(level); }
  ElementId getSketchLevelId() const override {
    const ElementId level = RailingHostHelper::create(&railing())->getHostLevelId(&railing());
    return level.isValid() ? level : railing().getAssocLevelId();
  }
  Err getHeightsAlongCurve(const GCurve&, Arr<std::pair<double, double>>&, int) const override {
    return ErrCode::failed;
  }
};

// On a stairs it is drawn as far as the stairs is, even where all of it lies above the cut plane.
class BaseRailingViewUpdateHelper : public HelperOfRailing<ViewUpdateHelper> {
 public:
  using HelperOfRailing::HelperOfRailing;
  bool alwaysUseViewSpecificPlanGRep() const override {
    const Owner<RailingHostHelper> host = RailingHostHelper::create(&railing());
    return railing().isSketchBeingEdited() || host->isHostInEditMode() || host->supportsCutMark();
  }
};

class ContinuousRailViewUpdateHelper : public ViewUpdateHelper {
 public:
  using ViewUpdateHelper::ViewUpdateHelper;
  bool alwaysUseViewSpecificPlanGRep() const override {
    const Owner<ViewUpdateHelper> ofRailing = createHelper(static_cast<ContinuousRail&>(*getElement()).getRailing());
    return ofRailing && ofRailing->alwaysUseViewSpecificPlanGRep();
  }
};

// Continuous rails are elements of their own, so the railing's geometry does not say all about it.
class BaseRailingAssemblyHelper : public HelperOfRailing<AssemblyHelper> {
 public:
  using HelperOfRailing::HelperOfRailing;
  bool canBeComponentOfAssembly_(ElementId assembly) const override {
    return !hasContinuousRails() && AssemblyHelper::canBeComponentOfAssembly_(assembly);
  }
  std::optional<AssemblyComponentDescriptor> getAssemblyComponentDescriptor_() const override {
    const GRep* graphics = railing().getGRep();
    return AssemblyComponentDescriptor{
        std::shared_ptr<const GRep>(graphics ? GCopyTrfVisitor().exec(*graphics).relinquish() : nullptr),
        railing().getCategoryId(), railing().getTypeId()};
  }
  void getAssemblyComponentDescriptorParents_(Arr<Atom>& parents) const override {
    parents.append(Atom(AtomKind::element, railing().getId()));
  }
};

class BaseRailingNumberingHelper : public HelperOfRailing<NumberingHelper> {
 public:
  using HelperOfRailing::HelperOfRailing;
  bool canMatchByGeometry_() const override { return !hasContinuousRails() && NumberingHelper::canMatchByGeometry_(); }
};

class BaseRailingScheduleHelper : public ScheduleHelper {
 public:
  using ScheduleHelper::ScheduleHelper;
  bool hasNoScheduleSubitems() const override {
    const auto subelements = SubelementHelper::createHelper(getElement());
    return !subelements || subelements->getSubelementKeys().empty();
  }
};
using ContinuousRailScheduleHelper = BaseRailingScheduleHelper;

template <class Helper>
using FactoryOf = HelperImpl::HelperFactory<Helper, typename Helper::FactorySlot>;
const FactoryOf<BaseRailingHeightHelper> railingHeights(BaseRailing::s_GetARunTimeClass());
const FactoryOf<BaseRailingViewUpdateHelper> railingViewUpdates(BaseRailing::s_GetARunTimeClass());
const FactoryOf<ContinuousRailViewUpdateHelper> railViewUpdates(ContinuousRail::s_GetARunTimeClass());
const FactoryOf<BaseRailingAssemblyHelper> railingAssemblies(BaseRailing::s_GetARunTimeClass());
const FactoryOf<BaseRailingNumberingHelper> railingNumbering(BaseRailing::s_GetARunTimeClass());
const FactoryOf<BaseRailingScheduleHelper> railingSchedules(BaseRailing::s_GetARunTimeClass());
const FactoryOf<ContinuousRailScheduleHelper> railSchedules(ContinuousRail::s_GetARunTimeClass());

}  // namespace
