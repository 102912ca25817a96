#include "railing/symbol/BaseRailingSym.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/GeomStep.h"
#include "frame/AtomKinds.h"
#include "frame/NotBuiltYet.h"
#include "railing/element/BaseRailing.h"
#include "railing/type/BaseRailingAttr.h"

RUNTIME_CLASS_IMPL(BaseRailingSym, 1, makeADDEntry("m_approxLength", &Self::m_approxLength),
                   makeADDEntry("m_baseRailingId", &Self::m_baseRailingId),
                   makeADDEntry("m_railYDir", &Self::m_railYDir), makeADDEntry("m_flipped", &Self::m_flipped))

BaseRailingSym::BaseRailingSym(const ControlledDocAccess& access, ElementId railingId, bool flipped)
    : ElementType(access), m_baseRailingId(railingId), m_flipped(flipped) {}

ElementId createBaseRailingSymbol(ADocument* doc, ElementId railingId, bool flipped) {
  auto symbol = makeOwner<BaseRailingSym>(doc, railingId, flipped);
  auto* railing = doc->get<BaseRailing>(railingId);
  if (railing && railing->isTransient()) symbol->setTransientBeforeAddingToDocument();
  const ElementId id = doc->addElement(std::move(symbol));
  if (railing) railing->setBaseRailingSymbolId(id);
  return id;
}

const BaseRailing* BaseRailingSym::getBaseRailing() const { return getOther<BaseRailing>(m_baseRailingId); }

bool BaseRailingSym::shouldUse51code() const {
  const BaseRailing* railing = getBaseRailing();
  const BaseRailingAttr* type = railing ? railing->getBaseRailingAttr() : nullptr;
  if (!type || type->getAttrVersion() < 1) return true;
  return railing->getBaseRailingVersion() < 4 && type->getMinSymbolVersion() < 4;
}

void BaseRailingSym::flipOrientation() {
  setField(m_flipped, !m_flipped, RailingSymbolAtom::flipped);
  markAtomTouched(AtomKind::redoGeometry);
}

void BaseRailingSym::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                        ElementIdSet* weak) const {
  if (strong) strong->insert(m_baseRailingId);
  ElementType::addDeletionParents(args, strong, sets, weak);
}

const GeomStep* BaseRailingSym::getBaseGStep() const {
  const auto steps = getGeomSteps().getGList(GeomStepType::SolidBase);
  return steps.empty() ? nullptr : steps.front();
}

Atom BaseRailingSym::getBaseGStepAtom() const {
  notBuiltYet("BaseRailingSymBaseGStep");
  return {};
}

bool BaseRailingSym::hasNonEmptyGeometry() const {
  notBuiltYet("hasNonEmptyGeometry");
  return false;
}

int BaseRailingSym::getCurveTag(int, int, int) const {
  notBuiltYet("getCurveTag");
  return -1;
}

int BaseRailingSym::retrieveCurveTag(int, int, int) const {
  notBuiltYet("retrieveCurveTag");
  return -1;
}
