// What the host's commands ask of a rail.
#include "Lumora/Pick.h"
#include "Orbisk/CurveLoop.h"
#include "Sorvik/FamilyInstance.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FamilyHelper.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/RegenHelper.h"
#include "TolvaneDB/SketchHelper.h"
#include "TolvaneDB/SubelementHelper.h"
#include "TolvaneDBCore/HostFailures.h"
#include "Velkin/CurveElem.h"
#include "Velkin/MultiSketchElemEditMgr.h"
#include "Velkin/Path3d.h"
#include "Velkin/RefPlane.h"
#include "frame/AtomKinds.h"
#include "frame/PartitionOfOwner.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathProvider.h"
#include "railing/rail/support/RailSupportPath.h"

namespace {

template <class Helper>
class HelperOfRail : public Helper {
 public:
  using Helper::Helper;

 protected:
  ContinuousRail& rail() const { return static_cast<ContinuousRail&>(*this->getElement()); }
};

// The rail moves with its railing only. A pick of a support slides that along the rail.
class ContinuousRailMoveHelper : public HelperOfRail<MoveHelper> {
 public:
  using HelperOfRail::HelperOfRail;
  bool showLockControlForUnlocked() const override { return true; }
  int getElementLockFlavor() const override { return 1; }

  void notifyOnLock(ADocument*, bool locked) override {
    BaseRailing* railing = rail().getRailing();
    if (!railing) return;
    railing->setLockedByRailing(rail().getRailPos(), locked);
    if (locked) rail().reset();
    rail().markAtomTouched(RailAtom::lock);
  }

  bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved) const override {
    return moved.isPicked(rail().getRailSystemId());
  }

  Err genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) override {
    if (!rail().getRailing()) return ErrCode::failed;
    if (atoms || moved.isPicked(rail().getRailSystemId()) || !pick || !pick->isSubPick() || !info.getTrf())
      return ErrCode::ok;
    const auto subelements = SubelementHelper::createHelper(&rail());
    const int position = subelements ? subelements->getSubelementKeyFromPick(pick) : -1;
    if (FamilyInstance* support = rail().getSupportAtSubelementKey(position))
      moveSupport(*support, position, Trf::concatTrf(*info.getTrf(), support->getTrf()));
    return ErrCode::ok;
  }

 private:
  void moveSupport(FamilyInstance& support, int position, const Trf& place) const {
    if (place.isEqual(support.getTrf(), almostZero)) return;
    placeRailSupport(support, place);
    computeSupportPositionOnRail(support, rail());
    rail().unlockSupportWhereItStands(position);
    rail().changeAppearance();
  }
};

// A rail is copied with its railing, which has one at each of its places.
class ContinuousRailPasteHelper : public HelperOfRail<PasteHelper> {
 public:
  using HelperOfRail::HelperOfRail;
  bool canCopyInternal(const PickPredicate& copied, ResourceId* reason, CanCopyArgs* args) const override {
    if (!rail().getRailing() || copied.isPicked(rail().getRailSystemId()))
      return PasteHelper::canCopyInternal(copied, reason, args);
    if (args) args->isCopyable = false;
    return false;
  }

  void addDummyParents(ElementIdSet* ids) const override {
    if (ids && rail().getRailSystemId().isValid()) ids->insert(rail().getRailSystemId());
  }

  // The keys hold their ids as plain numbers, which copying does not map.
  Err updateAfterPasteInto(ADocument*, const ElementIdSet&, const ElementIdSet&,
                           const UpdateAfterPasteArgs& args) override {
    const auto identifier = [](int tag, std::int64_t id) {
      return tag != -1 ? ContinuousRailPathHis::Identifier(tag) : ElementId(id);
    };
    RailPathIdxesMap indexes;
    for (const auto& [key, index] : rail().getRailPathIdxesMap()) {
      const ElementId* copy = args.newIds.lookup(ElementId(key.m_additionalIdxAsId_t));
      indexes[!copy ? key
                    : ContinuousRailPathHis(
                          key.m_pathType, identifier(key.m_firstRailingPathTag, key.m_firstRailingPathTagAsId_t),
                          identifier(key.m_secondRailingPathTag, key.m_secondRailingPathTagAsId_t), *copy)] = index;
    }
    rail().getRailPathIdxesMapFW() = std::move(indexes);
    return ErrCode::ok;
  }
};

using ContinuousRailPartitionHelper = PartitionOfOwner<ContinuousRail, &ContinuousRail::getRailSystemId>;

class ContinuousRailFamilyHelper : public HelperOfRail<FamilyHelper> {
 public:
  using HelperOfRail::HelperOfRail;
  bool allowsTypeChange() const override {
    return !rail().isLocked() &&
           (rail().getSystemGenerated() || getMultiSketchElemEditMgr(rail().getDocument())->inEditMode());
  }
};

class ContinuousRailRegenHelper : public HelperOfRail<RegenHelper> {
 public:
  using HelperOfRail::HelperOfRail;
  void addAppearanceParents(Arr<Atom>& parents) const override {
    if (rail().isUnplaced_()) return;
    parents.append(Atom(AtomKind::element, rail().getTypeId()));
    if (const Path3d* path = rail().getPath3d()) parents.append(Atom(AtomKind::appearance, path->getId()));
    if (const BaseRailing* railing = rail().getRailing(); railing && !railing->isUnplaced_())
      parents.append(Atom(AtomKind::appearance, railing->getId()));
  }
};

// The rail has no sketch of its own; that of its profile is edited as one.
class ContinuousRailSketchHelper : public HelperOfRail<SketchHelper> {
  RUNTIME_CLASS(ContinuousRailSketchHelper, SketchHelper)
 public:
  using HelperOfRail::HelperOfRail;
  ResourceId getSketchBasedElementNameIDS() const override { return {"String_Ascendra_EditContinuousRail", 6166}; }
  void getSketchPlanePatchInfoImpl(int, SketchPlanePatchInfo& info) const override { info = {}; }
  bool canFinishSketch() const override { return !rail().getProfileLoop()->isEmpty(); }

  void endEditingUpdate(ADocument*, bool) override {
    rail().setSystemGenerated(false);
    for (int end : {0, 1})
      if (auto* plane = rail().getOther<RefPlane>(rail().getExtensionRefPlaneId(end))) plane->setText("");
  }

  Err updateForChangedSketch(ADocument*, Sketch*, Arr<GeomRef>*, FailureDefinitionId* failure) override {
    const auto* profile = rail().getOther<Sketch>(rail().getProfileData().profileSketchId);
    const Err err = profile && profile->isBeingEdited() ? validateProfile(*profile) : ErrCode::ok;
    if (err && failure) *failure = failureOf(err);
    return err;
  }

 private:
  static Err validateProfile(const Sketch& sketch) {
    OwnerArr<CurveLoop> loops;
    if (const Err err = sketch.getCurveLoops(loops)) return err;
    if (loops.count() != 1) return loops.empty() ? ErrCode::noLoops : ErrCode::notOneLoop;
    return checkAndFlipCurveLoops(loops, sketch.getTrf().z);
  }

  static FailureDefinitionId failureOf(Err err) {
    switch (err) {
      case ErrCode::loopsCross:
        return SketchFailures::LoopIntersect;
      case ErrCode::loopsOverlap:
        return SketchFailures::LinesOverlap;
      case ErrCode::notOneLoop:
        return SketchFailures::NotOneLoop;
      case ErrCode::noLoops:
        return SketchFailures::NoLoops;
      case ErrCode::openLoop:
        return SketchFailures::OpenLoop;
      default:
        return SketchFailures::InvalidSketch;
    }
  }
};

class ContinuousRailSweepHelper : public HelperOfRail<SweepHelper> {
 public:
  using HelperOfRail::HelperOfRail;
  ElementId getPathId() const override {
    const auto* provider = as<Path3dRailPathProvider>(rail().getPathProvider());
    return provider ? provider->getPath3dElemId() : warnAnd("No Path 3d", invalidElementId);
  }
  const ProfileData* getProfileData() const override { return &rail().getProfileData(); }
  ProfileData* getProfileDataForWrite() override { return &rail().getProfileDataFW(); }
  ResourceId getProfileLabel() const override { return {"IDS_PROFILE", 39345}; }

  Err getProfileUpDirection(const CurveElem* element, double param, XYZ& up) const override {
    if (!element) return warnAnd("Bad arguments");
    if (!element->getGeomCurve()) return warnAnd("No GCurve from Curve Element");
    const XYZ tangent = element->getGeomCurve()->unitTangent(param, true);
    up = vecCross(tangent, vecCross(vecsAreParallel(tangent, zAxis) ? vecBasis(0) : zAxis, tangent));
    return ErrCode::ok;
  }

  Err getSweepInputCodes(Arr<int>& codes) const override {
    codes.insert(codes.end(), {2411, 2412, 2413, 2414, 2008, 2793, 2794, 2795});
    return ErrCode::ok;
  }
};

const HelperImpl::HelperFactory<ContinuousRailSweepHelper, SweepHelper::FactorySlot> railSweeps(
    ContinuousRail::s_GetARunTimeClass());

}  // namespace

RUNTIME_CLASS_TEST_ONLY(ContinuousRailSketchHelper)

MoveHelper* ContinuousRail::getMoveHelper() { return keepHelper<ContinuousRailMoveHelper>(); }
PasteHelper* ContinuousRail::getPasteHelper() { return keepHelper<ContinuousRailPasteHelper>(); }
PartitionHelper* ContinuousRail::getPartitionHelper() { return keepHelper<ContinuousRailPartitionHelper>(); }
FamilyHelper* ContinuousRail::getFamilyHelper() { return keepHelper<ContinuousRailFamilyHelper>(); }
RegenHelper* ContinuousRail::getRegenHelper() { return keepHelper<ContinuousRailRegenHelper>(); }
SketchHelper* ContinuousRail::getSketchHelper() { return keepHelper<ContinuousRailSketchHelper>(); }
