// What a sketched stairs tells its user: that it misses its top, and that its steps break the rules of its type.
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/PostedWarning.h"
#include "TolvaneDB/RegenStep.h"
#include "frame/StairsRailsWarningsTable.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/SymbolKeys.h"

namespace {

// The regeneration step, the list of atoms and the symbol's id must agree on this kind, as
// together they name the result of the check.
constexpr int riserAndTreadChecked = 60;  // kind of atom

bool hasTopOffset(Stairs_Legacy& stairs) {
  return std::abs(HeightHelper::createHelper(&stairs)->getOffset(false)) > almostZero;
}

// The rule is a weighted sum that must stay within two bounds, both allowed. With multipliers 1
// for the tread and 2 for the riser and bounds 24 and 25, a tread of 11 and a riser of 7 give 25
// and pass, while a riser of 7.5 gives 26 and breaks it. A tread multiplier of zero switches the
// rule off.
bool breaksCalculatorRule(const StairsAttributes& type, double riser, double tread) {
  if (!type.getUseStairsCalculator() || type.getCalcRuleTreadMultiplier() == 0) return false;
  const double result = type.getCalcRuleTreadMultiplier() * tread + type.getCalcRuleRiserMultiplier() * riser;
  return result < type.getCalcRuleMinResult() - almostZero || result > type.getCalcRuleMaxResult() + almostZero;
}

}  // namespace

class WarnRiserHeightTreadDepthRegenStep : public RegenStep {
  RUNTIME_CLASS(WarnRiserHeightTreadDepthRegenStep, RegenStep)
 public:
  using RegenStep::RegenStep;
  // Serves two calls: with a list it only names the atoms that the check depends on, and without
  // one it runs the check. A symbol without stairs has nothing to check and still succeeds.
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    auto* symbol = as<StairsSym_Legacy>(access.getElement(getAtom().id));
    const Stairs_Legacy* stairs = symbol ? symbol->getStairs() : nullptr;
    if (!stairs) return ErrCode::ok;
    if (!parents) {
      symbol->setBadRiserTreadWarnings(true, nullptr);
      return ErrCode::ok;
    }
    // These cover what the check reads: riser height, tread depth and the limits of the type. A
    // value that the check newly reads needs its atom here too, or a change to it would not run
    // the check again.
    parents->insert(parents->end(), {Stairs_Legacy::getRiserHeightAtom(stairs->getId()), stairs->getTreadDepthAtom(),
                                     Atom(AtomKind::type, stairs->getId())});
    appendTypeParameterAtoms(*symbol, *parents);
    return ErrCode::ok;
  }
};
RUNTIME_CLASS_TEST_ONLY(WarnRiserHeightTreadDepthRegenStep)

void StairsSym_Legacy::getAllAtoms(Arr<Atom>& atoms) const {
  // Must be the same atom as the one given to the step in getDetermRegenSteps.
  atoms.append(Atom(riserAndTreadChecked, getId()));
  ElementType::getAllAtoms(atoms);
}

void StairsSym_Legacy::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  steps.append(makeOwner<WarnRiserHeightTreadDepthRegenStep>(Atom(riserAndTreadChecked, getId())));
  Element::getDetermRegenSteps(steps);
}

// Without a warnings table the call does nothing, and the same goes for processWarnings.
void StairsSym_Legacy::setWarning(int type, bool on) {
  if (m_warnings) m_warnings->setWarning(type, on);
}

void StairsSym_Legacy::processWarnings() const {
  if (m_warnings) m_warnings->postWarnings();
}

// With post set, every rule is reported with its present state, broken or not, and the list is
// ignored. Otherwise only broken rules go to the list. Both ways refresh the flag that
// noteWhetherIncomplete reads. Values on a limit pass, as the tolerance is added in favour of the
// stairs. Without a type the flag keeps its old value.
void StairsSym_Legacy::setBadRiserTreadWarnings(bool post, ADocWarnings* list) {
  const StairsAttributes* type = getStairsAttributes();
  if (!type) return;
  const double riser = getStairs()->getRiserHeight(), tread = getStairs()->getTreadDepth();
  bool isAnyBroken = false;
  for (const auto& [number, isBroken] :
       {std::pair(BasicWarningType::RiserTooHigh, riser > type->getMaxRiserHeight() + almostZero),
        {BasicWarningType::TreadTooShort, tread < type->getMinTreadDepth() - almostZero},
        {BasicWarningType::CalculatorRuleBroken, breaksCalculatorRule(*type, riser, tread)}}) {
    const BasicWarning warning(m_stairsId, number);
    if (post)
      warning.updateWarning(getDocAccess(), isBroken);
    else if (list && isBroken)
      list->addWarning(warning);
    isAnyBroken |= isBroken;
  }
  setStairsBadRiserTread(isAnyBroken);
}

// The comparison has no tolerance, and a deficit of either sign counts.
bool StairsSym_Legacy::doesNotReachTopConstraint() const { return getStairs()->getRiserDeficit() != 0; }

// Expects the check of riser and tread to have run, since it reuses its flag. Stairs that reach
// their top but break a rule are thus incomplete as well, without a warning from here.
void StairsSym_Legacy::noteWhetherIncomplete(ElementIdSet& failing) {
  Stairs_Legacy& stairs = *getStairs();
  const bool isShort = doesNotReachTopConstraint();
  if (isShort)
    setWarning(!stairs.isARamp()      ? SymbolWarning::stairsIncomplete
               : hasTopOffset(stairs) ? SymbolWarning::rampWithOffsetIncomplete
                                      : SymbolWarning::rampIncomplete,
               true);
  setStairsIncomplete(isShort || m_stairsBadRiserTread);
  if (m_stairsIncomplete) failing.insert(m_stairsId);
}

// Writes the warnings of stairs already flagged as incomplete straight into the document's list
// instead of posting them.
void StairsSym_Legacy::upgradeSetIncompleteWarnings(ADocument* document) {
  ADocWarnings& list = ADocWarnings::getForWrite(*document);
  Stairs_Legacy* stairs = getStairs();
  if (!stairs || (!m_stairsIncomplete && !m_stairsBadRiserTread)) return;
  if (stairs->getRiserDeficit() != 0)
    list.addWarning(BasicWarning(m_stairsId, !stairs->isARamp()      ? BasicWarningType::StairsMissTop
                                             : hasTopOffset(*stairs) ? BasicWarningType::RampMissesTopWithOffset
                                                                     : BasicWarningType::RampMissesTop));
  if (m_stairsBadRiserTread) setBadRiserTreadWarnings(false, &list);
  // The check of riser and tread names this atom among its parents, so it depends on the touch.
  stairs->markAtomTouched(AtomKind::type);
}
