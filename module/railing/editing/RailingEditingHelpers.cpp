#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Lumora/Pick.h"
#include "Orbisk/CurveLoop.h"
#include "Terbin/SiteSurface.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/LeaderHelper.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/RegenHelper.h"
#include "TolvaneDB/SubelementHelper.h"
#include "Velkin/DBView.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingValidation.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/symbol/BaseRailingSym.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/multistory/MultistoryStairs.h"

// The helpers that a railing keeps for moves, pastes, leaders and regeneration.

namespace {

BaseRailing& railingOf(const ElementHelper& helper) { return static_cast<BaseRailing&>(*helper.getElement()); }

// Moves the sketch. A railing that leaves its stairs loses its place there.
class BaseRailingMoveHelper : public MoveHelper {
 public:
  using MoveHelper::MoveHelper;

  bool canRotatePick(const Pick& pick, const PickPredicate&, AString*, const ADocument*) const override {
    return getElement()->isElemPick(pick) ||
           SubelementHelper::createHelper(getElement())->getSubelementKeyFromPick(&pick) != -1;
  }

  void preMoveUpdate(ADocument*, const ElementIdSet& moved, const Pick*) override {
    BaseRailing& railing = railingOf(*this);
    if (!railing.isRegisteredRailing() || movesWithHost(MovePickPredicate(moved))) return;
    // That of an older stairs comes back to its side, but a copy goes where it is put.
    if (railing.is9XRailing() || sharesItsSide(railing)) railing.unregisterRailing();
  }

  Err genericTrfImpl(const Pick*, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) override {
    BaseRailing& railing = railingOf(*this);
    if (!railing.getSketch()) return warnAnd("Sketch element is invalid. This situation should not happen");
    const bool withHost = movesWithHost(moved);
    Trf trf = info.getTrf() ? *info.getTrf() : Trf();
    // A stairs stays at its height, and so does what follows its paths.
    if (withHost && railing.isRegisteredRailing() && isStairsOrRampHost(*RailingHostHelper::create(&railing)))
      trf.origin.z = 0;
    if (const Err err = genericTrfSketchBasedElem(railing, moved, TrfInfo(trf), atoms)) return err;
    const bool mirrors = trf.determinant() < 0;
    if (atoms) {
      appendMovedAtoms(mirrors, *atoms);
      return ErrCode::ok;
    }
    if (withHost) railing.noteMoveWithHost(trf);
    if (mirrors) changeSides(withHost, moved);
    return trf.z.z > 0 ? raiseBy(trf.origin.z) : ErrCode::ok;
  }

  bool implementsElementPosition(const Pick*) const override { return true; }
  std::optional<ElementPosition> getCurrentPosition(const Pick*) const override {
    const BaseRailing& railing = railingOf(*this);
    if (!railing.usesRegenStepBasedTransformations()) return ElementPosition();
    return ElementPosition{railing.getHostCoordinateSystem().value_or(Trf())};
  }

 private:
  static bool sharesItsSide(const BaseRailing& railing) {
    const Element* host = railing.getHost();
    return host && std::ranges::any_of(RailingUtils::getHostedRailings(*host), [&](ElementId id) {
             const auto* other = railing.getOther<BaseRailing>(id);
             return other != &railing && other->getRegisteredLocation() == railing.getRegisteredLocation();
           });
  }
  bool movesWithHost(const MovePickPredicate& moved) const {
    const BaseRailing& railing = railingOf(*this);
    const StairsElement* stairs = railing.getHostingStairsElement();
    return moved.isPicked(railing.getHostId()) || (stairs && moved.isPicked(stairs->getId()));
  }

  void appendMovedAtoms(bool mirrors, Arr<Atom>& atoms) const {
    const BaseRailing& railing = railingOf(*this);
    atoms.append(HeightHelper::createHelper(getElement())->getOffsetAtom(true));
    if (!mirrors || !railing.isRegisteredRailing()) return;
    atoms.append(Atom(RailingAtom::registration, railing.getId()));
    if (isComponentStairsHost(*RailingHostHelper::create(&railing)))
      atoms.append(Atom(RailingAtom::locationInDoubt, railing.getId()));
  }

  // The sketch stays on its level; a railing with a host keeps its offset.
  Err raiseBy(double height) {
    if (std::abs(height) <= almostZero) return ErrCode::ok;
    auto heights = HeightHelper::createHelper(getElement());
    return heights->setOffset(true, heights->getOffset(true) + height);
  }

  void changeSides(bool withHost, const MovePickPredicate& moved) {
    BaseRailing& railing = railingOf(*this);
    if (BaseRailingSym* symbol = railing.getBaseRailingSym(); symbol && !moved.isPicked(symbol->getId()))
      symbol->flipOrientation();
    if (!railing.isRegisteredRailing()) return;
    if (!withHost) return railing.makeRegistered(-1);
    const auto host = RailingHostHelper::create(&railing);
    if (isComponentStairsHost(*host)) return railing.markAtomTouched(RailingAtom::locationInDoubt);
    if (!isOldStairsOrRampHost(*host)) return;
    if (railing.getRegisteredLocation() > 1) return warn("Invalid railing registered location for old stairs.");
    railing.makeRegistered(1 - railing.getRegisteredLocation());
  }
};

// A copy whose host stayed behind looks for one that it fits.
class BaseRailingPasteHelper : public PasteHelper {
 public:
  using PasteHelper::PasteHelper;

  Err updateAfterPasteInto(ADocument*, const ElementIdSet&, const ElementIdSet&,
                           const UpdateAfterPasteArgs& args) override {
    BaseRailing& railing = railingOf(*this);
    if (args.crossDocPaste) railing.markAtomTouched(AtomKind::type);
    if (auto* site = as<SiteSurface>(railing.getHost())) site->addHostedRailing_(railing.getId());
    if (const auto* stairs = as<StairsElement>(railing.getHost()); stairs && stairs->getMultistoryStairs())
      railing.setDesignOptionId(stairs->getMultistoryStairs()->getDesignOptionId());
    return ErrCode::ok;
  }

  void addDummyParents(ElementIdSet* parents) const override {
    const BaseRailing& railing = railingOf(*this);
    if (railing.railingHasHost()) parents->insert(railing.getHostId());
    const auto* site = as<SiteSurface>(railing.getHost());
    if (site && site->getTopographyLinkId_().isValid()) parents->insert(site->getTopographyLinkId_());
  }

  Err replaceDummyParents(ADocument* document, const ElementIdSet& dummies, const FindNewHostArgs* args) override {
    BaseRailing& railing = railingOf(*this);
    const bool stayedBehind = dummies.contains(railing.getHostId());
    if (!stayedBehind && !ElementCutting::isDummyParent(document, railing.getHostId())) return ErrCode::ok;
    const ElementId hostId = stayedBehind && args ? findNewHost(*args) : invalidElementId;
    // A run or landing that repeats on storeys takes no new railing, but keeps those that stand on it.
    const bool stays = hostId == railing.getHostId() && railing.getHost();
    if (stays || railing.railingCanBeHostedByElement(hostId)) {
      if (!stays) railing.setHostId(hostId);
      if (args) takeToLevels(args->newIds);
      if (railing.isRegisteredRailing()) railing.makeRegistered(railing.getRegisteredLocation(), true);
    } else {
      railing.unregisterRailing();
      if (const Level* there = args ? findOtherStorey(*args).there : nullptr;
          there && !railing.getAssocLevelId().isValid())
        railing.setAssocLevelId(there->getId());
      railing.removeHost();
    }
    return ErrCode::ok;
  }

 private:
  struct Storeys {
    const Level *here = nullptr, *there = nullptr;
  };
  // Of the host and of the copy, when that is pasted to another storey than the one on which the host stays behind.
  Storeys findOtherStorey(const FindNewHostArgs& args) const {
    const BaseRailing& railing = railingOf(*this);
    const auto* here = railing.getOther<Level>(RailingHostHelper::create(&railing)->getHostLevelId(&railing));
    const ElementId* other = here ? args.newIds.lookup(here->getId()) : nullptr;
    const auto* there = other ? railing.getOther<Level>(*other) : nullptr;
    const StairsElement* stairs = railing.getHostingStairsElement();
    const bool isRepeatedThere =
        stairs && there && std::ranges::count(stairs->getSortedLevelsOfInstances(true), there->getId());
    return there && there != here && !isRepeatedThere ? Storeys{here, there} : Storeys();
  }

  // What stands there as the host does here.
  ElementId findTwinOfHost(const Storeys& storeys) const {
    const Element& host = *railingOf(*this).getHost();
    const auto outlineOf = [](const Element& element) {
      return element.getGRep() ? GOutliner::computeOutline(*element.getGRep()) : std::nullopt;
    };
    const std::optional<Outline> own = outlineOf(host);
    const XYZ rise = zAxis * (storeys.there->getElevation() - storeys.here->getElevation());
    for (const ElementId id : host.getDocument()->idsOf(host.getRuntimeClass_()))
      if (const std::optional<Outline> other = own ? outlineOf(*host.getOtherElement(id)) : std::nullopt;
          other && vecDist(own->getMin() + rise, other->getMin()) <= drawingTolerance &&
          vecDist(own->getMax() + rise, other->getMax()) <= drawingTolerance)
        return id;
    return invalidElementId;
  }

  // Pasted to another level, it stands on the storeys there of a stairs that repeats.
  void takeToLevels(const crs::Map<ElementId, ElementId>& newIds) {
    BaseRailing& railing = railingOf(*this);
    if (!railing.isHostedByStairsInMultistoryStairs()) return;
    ElementIdSet levels;
    for (ElementId level : railing.getMultistoryStairsPlacementLevels())
      if (const ElementId* other = newIds.lookup(level)) levels.insert(*other);
    Arr<int> keys;
    for (ElementId level : levels)
      if (const int key = railing.getHostingStairsElement()->getGTagOfInstanceOnLevel(level); key != -1)
        keys.append(key);
    if (!keys.empty()) railing.setStairsSubelementKeys(keys);
  }

  ElementId findNewHost(const FindNewHostArgs& args) const {
    const BaseRailing& railing = railingOf(*this);
    if (const Storeys storeys = findOtherStorey(args); storeys.there && railing.getHost())
      return findTwinOfHost(storeys);
    const auto fits = [&](ElementId id) {
      const auto heights = HeightHelper::createHelper(railing.getOtherElement(id));
      return heights && heights->isSameHostForRailings(railing.getHost());
    };
    if (const ElementId same = args.getSameDocOriginalParentId(railing.getHostId()); fits(same)) return same;
    if (const auto other = std::ranges::find_if(args.parents, fits); other != args.parents.end()) return *other;
    return args.canKeepDummyHost ? railing.getHostId() : invalidElementId;
  }
};

// In plans a leader ends on the nearest curve of the path, extended curves counting too; of those in line on the one
// beside its tag.
class BaseRailingLeaderHelper : public LeaderHelper {
 public:
  using LeaderHelper::LeaderHelper;
  void getLeaderAnchor(const DBView& view, Owner<GCurve>& curve, const XYZ& point) const override {
    OwnerArr<CurveLoop> loops;
    if (!vecsAreParallel(view.getLookingDirection(), zAxis) || railingOf(*this).getCurveLoopsFromSketch(loops) ||
        loops.count() != 1)
      return;
    auto curves = pointersTo(loops.front()->getCurveArray());
    const GCurve* nearest = findNearestCurve(curves, point, false);
    if (!nearest) return;
    std::erase_if(curves,
                  [&](const GCurve* each) { return each != nearest && !lieOnOneDrawnCarrier(*each, *nearest); });
    curve = findNearestCurve(curves, point, true)->copy();
  }
};

class BaseRailingRegenHelper : public RegenHelper {
 public:
  using RegenHelper::RegenHelper;
  void addAppearanceParents(Arr<Atom>& parents) const override {
    const BaseRailing& railing = railingOf(*this);
    parents.append(Atom(AtomKind::element, railing.getTypeId()));
    if (railing.railingHasHost()) parents.append(Atom(AtomKind::appearance, railing.getHostId()));
  }
  bool keepsNonGeomTableTags() const override { return true; }
};

}  // namespace

MoveHelper* BaseRailing::getMoveHelper() { return keepHelper<BaseRailingMoveHelper>(); }
PasteHelper* BaseRailing::getPasteHelper() { return keepHelper<BaseRailingPasteHelper>(); }
LeaderHelper* BaseRailing::getLeaderHelper() { return keepHelper<BaseRailingLeaderHelper>(); }
RegenHelper* BaseRailing::getRegenHelper() { return keepHelper<BaseRailingRegenHelper>(); }

// Without a host it may also leave the plane of its sketch.
Err BaseRailing::getPreferredMoveNormVector(const Pick& pick, XYZ& normal, bool* isBinding) const {
  const Sketch* sketch = getSketch();
  if (!sketch || !isElemPick(pick)) return Element::getPreferredMoveNormVector(pick, normal, isBinding);
  const Err err = sketch->getPreferredMoveNormVector(pick, normal, isBinding);
  if (!err && isBinding && !railingHasHost()) *isBinding = false;
  return err;
}
