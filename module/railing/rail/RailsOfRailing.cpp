#include "railing/rail/RailsOfRailing.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/ElemDepFunctions.h"
#include "TolvaneDB/HeightHelper.h"
#include "Velkin/Sketch.h"
#include "frame/AtomKinds.h"
#include "frame/PartSettings.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingErrorHandling.h"
#include "railing/element/RailingSwitches.h"
#include "railing/element/RailingUtils.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/rail/HandRail.h"
#include "railing/rail/RailPathBuilding.h"
#include "railing/rail/RailPathOfRailing.h"
#include "railing/rail/RailPathProvider.h"
#include "railing/rail/RailStep.h"
#include "railing/rail/TopRail.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/ContinuousRailType.h"
#include "railing/type/PostPattern.h"

namespace {

// An unlocked rail may have another type, with another offset and height. It has it again when it comes back.
const ContinuousRailType* getRailType(const BaseRailing& railing, RailIndex::Enum index) {
  const auto* unlocked = railing.getLockedByRailing(index)
                             ? nullptr
                             : railing.getOther<ContinuousRail>(railing.getContinuousRailId(index));
  if (unlocked) return unlocked->getType();
  const PartSettings* settings = PartSettingsCell::find(railing, index);
  if (const auto* own = settings ? railing.getOther<ContinuousRailType>(settings->m_typeId) : nullptr) return own;
  const BaseRailingAttr* type = railing.getBaseRailingAttr();
  return type ? railing.getOther<ContinuousRailType>(type->getContinousRailTypeId(index)) : nullptr;
}

// Gives a rail its path. Without the id of a rail it makes the rail first.
class ContinuousRailPathCallback : public AfterExecutionCallback {
 public:
  ContinuousRailPathCallback(ElementId railingId, RailIndex::Enum index, ElementId railId, RailPathLoops path)
      : m_railingId(railingId), m_railIndex(index), m_railId(railId), m_path(std::move(path)) {}

  Err run(ADocument* document) override {
    auto* railing = document->get<BaseRailing>(m_railingId);
    if (!railing) return warnAnd("Invalid Railing System");
    // An earlier callback may have made the rail since this one was posted.
    const ElementId railId = m_railId.isValid() ? m_railId : railing->getContinuousRailId(m_railIndex);
    if (!railId.isValid()) return create(*railing);
    auto* rail = document->get<ContinuousRail>(railId);
    return rail ? update(*railing, *rail) : warnAnd("Invalid System Rail");
  }

 private:
  Err create(BaseRailing& railing) {
    ContinuousRail* rail = createContinuousRailAt(railing);
    if (!rail) return warnAnd("cannot create the hand rail/top rail");
    if (!buildPath(*rail)) return ErrCode::ok;
    ContinuousRailJoinInfoCell::resetCell(rail);
    railing.setContinuousRailId(m_railIndex, rail->getId());
    const auto settings = PartSettingsCell::take(railing, m_railIndex);
    const bool locked = railing.getLockedByRailing(m_railIndex) && !(settings && settings->m_typeId.isValid());
    railing.setLockedByRailing(m_railIndex, locked);
    rail->setLocked_(locked);
    if (settings) settings->giveTo(*rail);
    return ErrCode::ok;
  }

  Err update(const BaseRailing& railing, ContinuousRail& rail) {
    if (rail.isMoribund()) return ErrCode::ok;
    const bool locked = railing.getLockedByRailing(m_railIndex);
    if (locked) rail.takeTypeFromRailing();
    rail.setLocked_(locked);
    if (!as<Path3dRailPathProvider>(rail.getPathProvider())) return warnAnd("Invalid Path Provider", ErrCode::ok);
    buildPath(rail);
    return ErrCode::ok;
  }

  ContinuousRail* createContinuousRailAt(const BaseRailing& railing) const {
    const ContinuousRailType* type = getRailType(railing, m_railIndex);
    if (!type) return warnAnd("cannot get the def rail type", nullptr);
    if (RailingUtils::isTopRail(m_railIndex)) return TopRail::create(railing.getDocument(), m_railingId, type->getId());
    return HandRail::create(railing.getDocument(), m_railingId, type->getId(), m_railIndex);
  }

  bool buildPath(ContinuousRail& rail) {
    if (updateContinuousRailPath(rail, std::move(m_path)) == ErrCode::ok) return true;
    RailingErrorHandling::postFailureForElement(rail.getDocAccess(), rail.getId(),
                                                RailingFailureKind::GeometryCreation);
    return false;
  }

  ElementId m_railingId;
  RailIndex::Enum m_railIndex;
  ElementId m_railId;
  RailPathLoops m_path;
};

// False when the railing has no loops for such a rail.
bool postRailPath(const BaseRailing& railing, RailIndex::Enum index, ElementId railId, const ContinuousRailType& type) {
  const bool side = !RailingUtils::isLeftRail(index);
  RailPathLoops path;
  const Err err = generateRailPath(railing, type, side, path);
  if (err || path.loops.empty()) return false;
  railing.getDocument()->postAfterExecutionCallback(
      makeOwner<ContinuousRailPathCallback>(railing.getId(), index, railId, std::move(path)));
  return true;
}

void appendSymbolOrder(const BaseRailing* railing, Arr<Atom>& parents) {
  if (railing && railing->hasValidRailingSym())
    parents.append(Atom(AtomKind::allOfElement, railing->getBaseRailingSymbolId(), 2));
  else
    warn(railing ? "Cannot get parent railing symbol" : "Cannot get parent railing system");
}

class AddOrUpdateRailingContinuousRailsRegenStep : public RegenStep {
  RUNTIME_CLASS(AddOrUpdateRailingContinuousRailsRegenStep, RegenStep)
 public:
  explicit AddOrUpdateRailingContinuousRailsRegenStep(ElementId railingId)
      : RegenStep(Atom(RailingAtom::continuousRails, railingId)) {}

  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    const BaseRailing* railing = getRailing(access);
    if (!railing) return ErrCode::failed;
    if (parents) return addParents(*railing, *parents);
    const BaseRailingAttr* type = railing->getBaseRailingAttr();
    if (!type) return warnAnd("Cannot get railing attr.", ErrCode::ok);
    deleteStrayRails(*railing);
    for (RailIndex::Enum index : RailingUtils::getAllRailIndices())
      if (!addOrUpdate(*railing, *type, index)) {
        setDidNothing(true);
        break;
      }
    return ErrCode::ok;
  }

  void getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& parents) const override {
    appendSymbolOrder(getRailing(access), parents);
  }

  bool isAboutToDoNothing(const ControlledDocAccess& access) const override {
    const BaseRailing* railing = getRailing(access);
    if (!railing || railing->isTransient()) return true;
    const bool isDrawn = railing->getSketch() && !railing->isSketchBeingEdited();
    if (!isDrawn && !RailingCreationOptions::displayRailingSystemOnCreation()) return true;
    const BaseRailingSym* symbol = railing->getBaseRailingSym();
    if (!symbol) return warnAnd("Cannot get parent railing symbol", true);
    return railing->is9XRailing() && !symbol->getRailingSweepPath();
  }

 private:
  const BaseRailing* getRailing(const ControlledDocAccess& access) const {
    const auto* railing = as<BaseRailing>(access.getElement(getAtom().id));
    return railing ? railing : warnAnd("cannot get railing system for regeneration", nullptr);
  }

  static Err addParents(const BaseRailing& railing, Arr<Atom>& parents) {
    using namespace RailingTypeParameter;
    const ElementId id = railing.getId(), symbolId = railing.getBaseRailingSymbolId();
    parents.append(Atom(AtomKind::editedByUser, id));
    parents.append(Atom(AtomKind::type, id));
    parents.append(Atom(AtomKind::parameter, id, RailingParameter::placementOffset));
    parents.append(Atom(RailingSymbolAtom::flipped, symbolId));
    for (std::int64_t parameter : {balusterOffset, heightAdjustmentType, heightShift, topRailType, primaryHandRailType,
                                   secondaryHandRailType, primaryHandRailPosition, secondaryHandRailPosition,
                                   topRailHeight, railsConnection, tangentSmoothing, angledSmoothing, hasTopRail})
      parents.append(Atom(AtomKind::parameter, railing.getTypeId(), parameter));
    if (!railing.is9XRailing()) return addParentsV8X(railing, parents);
    if (!railing.hasValidRailingSym()) return warnAnd("Cannot get parent railing symbol");
    parents.append(Atom(RailingSymbolAtom::sweepPath, symbolId));
    return ErrCode::ok;
  }

  // An older railing has no sweep path that would stand for all these.
  static Err addParentsV8X(const BaseRailing& railing, Arr<Atom>& parents) {
    parents.append(Atom(AtomKind::parameter, railing.getId(), RailingParameter::baseLevel));
    if (const auto heights = HeightHelper::FactorySlot::createHelper(&railing))
      parents.append(heights->getOffsetAtom(true));
    parents.append(Atom(RailingAtom::host, railing.getId()));
    RailingHostHelper::create(&railing)->addHostParents(parents, railing);
    parents.append(Atom(RailingTypeAtom::balusters, railing.getTypeId()));
    BaseRailingSym::getRailingSymbolBaseParents(railing.getBaseRailingSym(), &parents);
    const Sketch* sketch = railing.getSketch();
    if (sketch) parents.append(sketch->getAtom());
    if (sketch && RailingCreationOptions::displayRailingSystemOnCreation())
      for (ElementId id : sketch->getAllElements()) parents.append(Atom(AtomKind::element, id));
    return ErrCode::ok;
  }

  // A rail whose first path could not be built is not registered; the next try makes a new one.
  static void deleteStrayRails(const BaseRailing& railing) {
    ADocument& document = *railing.getDocument();
    for (ElementId id : ElemDepFunctions::getChildren(document, railing.getId()))
      if (const auto* rail = document.get<ContinuousRail>(id);
          rail && rail->getPathProvider() && railing.getContinuousRailId(rail->getRailPos()) != id)
        document.deleteElementDeferred(id);
  }

  // False when a rail belongs there and has no loops.
  static bool addOrUpdate(const BaseRailing& railing, const BaseRailingAttr& type, RailIndex::Enum index) {
    const ElementId railId = railing.getContinuousRailId(index);
    const std::optional<ContinuousRailOverride> byUser = railing.getContinuousRailOverride(index);
    if (!type.shouldContinousRailExistAt(index) || (byUser && byUser->m_bDeleted)) {
      if (railId.isValid()) railing.getDocument()->deleteElementDeferred(railId);
      return true;
    }
    const ContinuousRailType* railType = getRailType(railing, index);
    return railType && postRailPath(railing, index, railId, *railType);
  }
};

class UpdateRailPathRegenStep : public RailStep {
  RUNTIME_CLASS(UpdateRailPathRegenStep, RegenStep)
 public:
  explicit UpdateRailPathRegenStep(ElementId railId) : RailStep(RailAtom::path, railId) {}
  void getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& parents) const override {
    if (const ContinuousRail* rail = getRail(access)) appendSymbolOrder(rail->getRailing(), parents);
  }

 private:
  static Err check(const ContinuousRail& rail) {
    if (!rail.getPathProvider()) return warnAnd("not path provider", ErrCode::badArgument);
    if (!rail.getType()) return warnAnd("Invalid Rail Type");
    return rail.getRailing() ? ErrCode::ok : warnAnd("Cannot get parent railing system");
  }

  Err addParents(const ContinuousRail& rail, Arr<Atom>& parents) const override {
    if (const Err err = check(rail)) return err;
    addRailTypeParents(rail, parents);
    for (int kind : {RailAtom::systemGenerated, AtomKind::editedByUser, RailAtom::lock, RailAtom::supportOverrides,
                     RailAtom::resetRequest, RailAtom::joinInfos})
      parents.append(Atom(kind, rail.getId()));
    const ContinuousRailType& type = *rail.getType();
    for (ElementId id : {type.getProfileId(), type.getBeginningTermination(), type.getEndTermination()})
      if (id.isValid()) parents.append(Atom(AtomKind::element, id));
    // An extension ends short of its termination.
    for (std::int64_t parameter : {RailTypeParameter::beginningTermination, RailTypeParameter::endTermination})
      parents.append(Atom(AtomKind::parameter, type.getId(), parameter));
    // Each extension is measured from the post at its end.
    if (const BaseRailingAttr* railingType = rail.getRailing()->getBaseRailingAttr()) {
      for (int kind : {RailingTypeAtom::balusters, RailingTypeAtom::posts})
        parents.append(Atom(kind, railingType->getId()));
      railingType->getPostPattern()->addPatternParents(&parents);
    }
    return ErrCode::ok;
  }

  Err work(ContinuousRail& rail) override {
    if (const Err err = check(rail)) return err;
    setDidNothing(!postRailPath(*rail.getRailing(), rail.getRailPos(), rail.getId(), *rail.getType()));
    return ErrCode::ok;
  }
};

}  // namespace

RUNTIME_CLASS_TEST_ONLY(AddOrUpdateRailingContinuousRailsRegenStep)
RUNTIME_CLASS_TEST_ONLY(UpdateRailPathRegenStep)

Owner<RegenStep> makeAddOrUpdateRailingContinuousRailsRegenStep(ElementId railingId) {
  return makeOwner<AddOrUpdateRailingContinuousRailsRegenStep>(railingId);
}

Owner<RegenStep> makeUpdateRailPathRegenStep(ElementId railId) { return makeOwner<UpdateRailPathRegenStep>(railId); }

void addRailTypeParents(const ContinuousRail& rail, Arr<Atom>& parents) {
  using namespace RailTypeParameter;
  for (std::int64_t parameter :
       {defaultJoin, filletRadius, beginningExtensionStyle, startExtensionLength, endExtensionStyle, endExtensionLength,
        profile, transition, handClearance, height, plusOneTreadDepth})
    parents.append(Atom(AtomKind::parameter, rail.getTypeId(), parameter));
  parents.append(Atom(RailTypeAtom::offset, rail.getTypeId()));
  parents.append(Atom(AtomKind::type, rail.getId()));
}
