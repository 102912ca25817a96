#include "Orbisk/Geometry.h"
#include "frame/Warn.h"
#include "railing/host/KBZ_StairsRailingHostHelper.h"
#include "railing/host/SketchOnStairs.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

// The helpers of runs and landings. They are known by their factory slots alone.

namespace {

// Lays a sketch onto the stairs from its own component on, and passes most other questions to the helper of the stairs.
class StairsRunAndLandingRailingHostHelper : public StairsRailingHostHelper {
  using Whole = KBZ_StairsRailingHostHelper;

  Whole* getStairsHostHelper() const {
    const StairsElement* stairs = getStairsElement();
    if (!stairs) return warnAnd("Where are the stairs?", nullptr);
    if (!m_whole) m_whole = create(stairs);
    return static_cast<Whole*>(m_whole.get());
  }
  // Without a stairs the answer is false, 0 or empty.
  template <class Question, class... Arguments>
  auto forward(Question question, Arguments&&... arguments) const
      -> std::invoke_result_t<Question, Whole&, Arguments...> {
    if (Whole* whole = getStairsHostHelper()) return (whole->*question)(std::forward<Arguments>(arguments)...);
    warn("Invalid railing host helper on the stairs");
    return std::invoke_result_t<Question, Whole&, Arguments...>();
  }
  // The same where 0 would mean success.
  template <class Question, class... Arguments>
  int forwardOr(int refusal, Question question, Arguments&&... arguments) const {
    return getStairsHostHelper() ? forward(question, std::forward<Arguments>(arguments)...) : refusal;
  }

 public:
  explicit StairsRunAndLandingRailingHostHelper(const Element& host) : StairsRailingHostHelper(&host) {}

  StairsElement* getStairsElement() const override {
    const auto* component = as<StairsRunAndLanding>(getHost());
    return component ? component->getOther<StairsElement>(component->getStairsId())
                     : warnAnd("Where is my stairs component?", nullptr);
  }
  bool isRailingVisible() const override { return !isHostInEditMode(); }
  bool hasTreads() const override { return true; }
  double getClosureTolerance() const override { return 3 * getRiserHeight(); }

  bool isCurveWithinComponent(const GCurve& curve) const override {
    const StairsElement* stairs = getStairsElement();
    return stairs && SketchOnStairs(*stairs).carries(getHost()->getId(), curve);
  }
  Err projectCurveLoopOnHost(const CurveLoop& sketch, RailingSweepPath& path) const override {
    return projectCurveLoopOnComponent(sketch, path, nullptr);
  }
  Err projectCurveLoopOnComponent(const CurveLoop& sketch, RailingSweepPath& path,
                                  Arr<ElementId>* visited) const override {
    const Whole* whole = getStairsHostHelper();
    return whole ? whole->layOnStairs(sketch, *this, path, visited) : warnAnd("Where is the stairs component host?");
  }

  bool isHostInEditMode() const override { return forward(&Whole::isHostInEditMode); }
  void addHostParents(Arr<Atom>& parents, const BaseRailing& railing) const override {
    forward(&Whole::addHostParents, parents, railing);
  }
  void registerRailing(const BaseRailing& railing) override { forward(&Whole::registerRailing, railing); }
  void unregisterRailing(const BaseRailing& railing) override { forward(&Whole::unregisterRailing, railing); }
  double getHostHeight() const override { return forward(&Whole::getHostHeight); }
  std::optional<SurfaceHeight> getStairsHeightAtPoint(const XYZ& point, const Interval& bounds) const override {
    return forward(&Whole::getStairsHeightAtPoint, point, bounds);
  }
  Owner<Geometry> getHostGeometry() const override { return forward(&Whole::getHostGeometry); }
  Err getCuttingParams(const DBViewPlan& view, const BaseRailing& railing, double maxRailOffset,
                       Owner<RailingCuttingParams>& params) const override {
    return forwardOr(ErrCode::failed, &Whole::getCuttingParams, view, railing, maxRailOffset, params);
  }
  int getRailingPaths(Arr<bool>* flags, bool) const override {
    return forwardOr(-1, &Whole::getRailingPaths, flags, false);
  }
  OwnerArr<GCurve> getBoundaryCurveInfos(int location, OwnerArr<BdryCurveInfo>* infos, bool) const override {
    return forward(&Whole::getBoundaryCurveInfos, location, infos, false);
  }
  Err getNumFlights(int& count) const override { return forwardOr(ErrCode::failed, &Whole::getNumFlights, count); }
  Err getNumInstances(int& count) const override { return forwardOr(ErrCode::failed, &Whole::getNumInstances, count); }
  Trf getFlightTransform(int flightIndex) const override { return forward(&Whole::getFlightTransform, flightIndex); }
  crs::Map<int, Trf> getInstanceTransforms() const override { return forward(&Whole::getInstanceTransforms); }

 private:
  mutable Owner<RailingHostHelper> m_whole;
};

class StairsRunRailingHostHelper : public StairsRunAndLandingRailingHostHelper {
 public:
  using StairsRunAndLandingRailingHostHelper::StairsRunAndLandingRailingHostHelper;
  HostType getHostType() const override { return {HostKind::Run}; }
};

class StairsLandingRailingHostHelper : public StairsRunAndLandingRailingHostHelper {
 public:
  using StairsRunAndLandingRailingHostHelper::StairsRunAndLandingRailingHostHelper;
  HostType getHostType() const override {
    return {as<StairsLanding>(getHost()) ? HostKind::Landing
                                         : warnAnd("StairsLandingHostHelper has invalid HostType.", HostKind::None)};
  }
};

const HelperImpl::HelperFactory<StairsRunRailingHostHelper, RailingHostHelper::FactorySlot> runAsHost(
    StairsRun::s_GetARunTimeClass());
const HelperImpl::HelperFactory<StairsLandingRailingHostHelper, RailingHostHelper::FactorySlot> landingAsHost(
    StairsLanding::s_GetARunTimeClass());

}  // namespace
