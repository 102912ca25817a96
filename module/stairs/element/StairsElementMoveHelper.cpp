#include "Lumora/Pick.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/PatternHelper.h"
#include "TolvaneDB/SketchHelper.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/editing/Handles.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/element/StairsUtils.h"

namespace {

// A stairs moves by its runs and landings. Its height follows its levels, so that it only moves in plan.
class StairsElementMoveHelper : public MoveHelper {
 public:
  using MoveHelper::MoveHelper;

  // The members of a multistory stairs stand above each other.
  bool canBePositionallyLocked() const override { return !stairs().getMultistoryStairsId().isValid(); }

  void expandMovePick(const Pick*, ElementIdSet& ids) const override {
    for (ElementId railing : RailingUtils::getHostedRailings(stairs())) ids.insert(railing);
  }

  bool canRotatePick(const Pick& pick, const PickPredicate& selection, AString* message,
                     const ADocument* document) const override {
    if (const InnermostPick inner(stairs(), pick);
        pick.isSubPick() && inner.element && inner.element->getPatternHelper())
      if (const std::optional<bool> ofPattern = inner.element->getPatternHelper()->canRotatePick(inner.pick))
        return *ofPattern;
    return MoveHelper::canRotatePick(pick, selection, message, document);
  }

  Err genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) override {
    // But for the lines of its patterns only the whole stairs moves.
    if (pick && pick->isSubPick())
      return genericTrfPatternSubPick(stairs(), *pick, info, atoms).value_or(ErrCode::notApplicable);
    Trf inPlan;
    if (atoms) {
      atoms->append(Atom(AtomKind::groupMembers, stairs().getId()));
    } else {
      if (!info.getTrf()) return warnAnd("Bad argument: No Trf info!");
      if (!StairsUtils::ValidateTrfAndPostFailure(&stairs(), info.getTrf())) return ErrCode::failed;
      inPlan = *info.getTrf();
      inPlan.origin.z = 0;
    }
    if (const Err err = transformComponents(atoms ? nullptr : &inPlan, moved, atoms)) return err;
    return transformFreeRailings(info, moved, atoms);
  }

 private:
  StairsElement& stairs() const { return static_cast<StairsElement&>(*getElement()); }

  Err transformComponents(const Trf* trf, const MovePickPredicate& moved, Arr<Atom>* atoms) const {
    for (const ElementId id : stairs().getStairsRunsAndLandings())
      if (auto* component = stairs().getOther<StairsRunAndLanding>(id))
        if (const Err err = component->transform_(trf, moved, atoms)) return err;
    return ErrCode::ok;
  }

  // Those that are registered follow the stairs by themselves.
  Err transformFreeRailings(const TrfInfo& info, const MovePickPredicate& moved, Arr<Atom>* atoms) const {
    for (ElementId id : RailingUtils::getHostedRailings(stairs(), true)) {
      Element* railing = stairs().getOtherElement(id);
      if (moved.isPicked(id) || !railing || !railing->getSketchHelper()->getSketch()) continue;
      if (const Err err = genericTrfOneElem(*railing, info, atoms)) return err;
    }
    return ErrCode::ok;
  }
};

}  // namespace

MoveHelper* StairsElement::getMoveHelper() { return keepHelper<StairsElementMoveHelper>(); }

Err StairsElement::getPreferredMoveNormVector(const Pick& pick, XYZ& normal, bool* isBinding) const {
  if (!isElemPick(pick)) return Element::getPreferredMoveNormVector(pick, normal, isBinding);
  normal = {0, 0, 1};
  if (isBinding) *isBinding = true;
  return ErrCode::ok;
}
