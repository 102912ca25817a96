#include "railing/rail/HandRail.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "frame/AtomKinds.h"
#include "railing/rail/support/RailSupportSteps.h"
#include "railing/type/HandRailType.h"

RUNTIME_CLASS_IMPL(HandRail, 1)

HandRail* HandRail::create(ADocument* pADoc, ElementId railingId, ElementId typeId, bool dummy, bool transient,
                           RailIndex::Enum railNum) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc").inEnum<RailIndex>(railNum, "railNum");
  return static_cast<HandRail*>(
      addToDocument(makeOwner<HandRail>(pADoc, railingId, typeId, railNum), dummy, transient));
}

HandRail* HandRail::create(ADocument* pADoc, ElementId railingId, RailIndex::Enum railNum, bool dummy) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc").inEnum<RailIndex>(railNum, "railNum");
  const ElementId typeId = getOrAddDefaultType(*pADoc, TypeKinds::handRail, HandRailType::addDefaultHandRailType);
  return typeId.isValid() ? create(pADoc, railingId, typeId, dummy, false, railNum) : nullptr;
}

bool HandRail::isValidTypeImpl(const ARuntimeClass* type) const { return HandRailType::symbolTest(type); }

void HandRail::dumpElem(ADumpContext& context) const {
  dumpSeparator(context);
  ContinuousRail::dumpElem(context);
}

void HandRail::getAllAtoms(Arr<Atom>& atoms) const {
  for (int kind : {RailAtom::multistorySupports, RailAtom::multistoryFinish, RailAtom::supportPlacement})
    atoms.append(Atom(kind, getId()));
  ContinuousRail::getAllAtoms(atoms);
}

void HandRail::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  ContinuousRail::getDetermRegenSteps(steps);
  appendRailSupportSteps(*this, steps);
}
