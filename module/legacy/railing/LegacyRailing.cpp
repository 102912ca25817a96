/*
 * Registers the run-time classes that old documents hold, names the atoms from which a railing's
 * base solids are regenerated, and tells whether an element is the railing that derives from the
 * wall.
 */
#include "legacy/railing/LegacyRailing.h"

#include "Tarvek/ADDTable.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "railing/symbol/BaseRailingSym.h"

RUNTIME_CLASS_IMPL(StairsRailing, 2)
RUNTIME_CLASS_IMPL(FloorRailing, 0)
RUNTIME_CLASS_IMPL(Railing, 2)
RUNTIME_CLASS_IMPL(BaseRailingBaseGStep, 0)
RUNTIME_CLASS_IMPL(StairsRailingBaseGStep, 0)
RUNTIME_CLASS_INIT_FLAG(StairsRailingBaseGStep)

void BaseRailingBaseGStep::getParents(Arr<Atom>& parents) const {
  const auto* railing = as<BaseRailing>(getElement());
  if (!railing) return;
  if (const BaseRailingSym* symbol = railing->getBaseRailingSym())
    parents.insert(parents.end(), {Atom(AtomKind::element, symbol->getId()), symbol->getBaseGStepAtom()});
  // Stands outside the test for a symbol, since the base level counts for a railing without one
  // too.
  parents.append({AtomKind::parameter, railing->getId(), RailingParameter::baseLevel});
}

bool DLLAccess_AscendraDBImpl::isLegacyRailing(const Element* element) const { return as<Railing>(element); }
