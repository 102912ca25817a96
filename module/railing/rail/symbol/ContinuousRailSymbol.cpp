#include "railing/rail/symbol/ContinuousRailSymbol.h"

#include "Lumora/GRep.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/PatternHelper.h"
#include "TolvaneDB/PurgeUnusedTest.h"
#include "Velkin/Sketch.h"
#include "Velkin/SketchPlane.h"
#include "frame/PartitionOfOwner.h"
#include "frame/Warn.h"
#include "railing/drawing/PlanCurves.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingUtils.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/symbol/ContinuousRailGSteps.h"

class ContinuousRailSymbolPatternHelper : public PatternHelper {
  RUNTIME_CLASS(ContinuousRailSymbolPatternHelper, PatternHelper)
 public:
  bool elementUsesDefaultsForMaterials(Arr<ElementId>* categories) const override {
    if (!categories) return true;
    const ContinuousRail* rail = getRail();
    if (rail) categories->append(rail->getCategoryId());
    return rail;
  }

  Err getPatternPlacement(int, XYZ& origin, XYZ& x, XYZ& y) const override {
    const ContinuousRail* rail = getRail();
    const Sketch* sketch = rail && rail->getRailing() ? rail->getRailing()->getSketch() : nullptr;
    const SketchPlane* plane = sketch ? sketch->getSketchPlane() : nullptr;
    if (!plane) return ErrCode::failed;
    XYZ normal;
    plane->getSketchPlaneVectors_(x, y, normal, origin);
    return ErrCode::ok;
  }

 private:
  const ContinuousRail* getRail() const {
    const auto* symbol = as<ContinuousRailSymbol>(getElement_());
    return symbol ? symbol->getHostElement() : nullptr;
  }
};

using ContinuousRailSymbolPartitionHelper =
    PartitionOfOwner<ContinuousRailSymbol, &ContinuousRailSymbol::getHostId, true>;

RUNTIME_CLASS_IMPL(ContinuousRailSymbol, 2, makeADDEntry("m_GRepLoops", &Self::m_GRepLoops),
                   makeADDEntry("m_hostId", &Self::m_hostId))
RUNTIME_CLASS_IMPL(ContinuousRailSymbolPatternHelper, 0)
static const PurgeUnusedTestImpl<ContinuousRailSymbol> railSymbolPurgeTest;

ContinuousRailSymbol::ContinuousRailSymbol(const ControlledDocAccess& access, ElementId railId)
    : ElementType(access), m_hostId(railId) {
  getGeomStepsForWrite().addGStep(makeOwner<ContinuousRailGStep>());
  getGeomStepsForWrite().addGStep(makeOwner<ContinuousRailRefsGStep>());
  ContinuousRailSymbol::getOrCreatePatternHelper();
}

ContinuousRailSymbol* ContinuousRailSymbol::create(ADocument* document, ElementId railId, bool transient) {
  auto symbol = makeOwner<ContinuousRailSymbol>(document, railId);
  if (transient) symbol->setTransientBeforeAddingToDocument();
  return document->get<ContinuousRailSymbol>(document->addElement(std::move(symbol)));
}

ContinuousRail* ContinuousRailSymbol::getHostElement() const {
  auto* rail = getOther<ContinuousRail>(m_hostId);
  return rail ? rail : warnAnd("Host element of this triser sybmol is gone", nullptr);
}

const ContinuousRailGStep* ContinuousRailSymbol::getBaseGStep() const {
  return getGeomSteps().find<ContinuousRailGStep>();
}

AString ContinuousRailSymbol::getName() const {
  const ContinuousRail* rail = getHostElement();
  if (!rail) return warnAnd("Invalid host element.", AString());
  const ResourceId top{"String_Ascendra_TopRail", 6321}, hand{"String_Ascendra_HandRail", 6320};
  return AString::formatRes(RailingUtils::isTopRail(rail->getRailPos()) ? top : hand) +
         AString::formatRes({"String_Ascendra_InternalSym", 6323});
}

Owner<GRep> ContinuousRailSymbol::makePlanGRep() const {
  const auto* rail = getOther<ContinuousRail>(m_hostId);
  if (!rail) return warnAnd("Cannot get rail symbol host.", nullptr);
  auto graphics = makeOwner<GElement>();
  rail->styleGraphics(*graphics);
  graphics->makeItGSymbol();
  graphics->setElementId(getId());
  return graphics;
}

Err ContinuousRailSymbol::finishOrGetParents(Arr<Atom>* parents) {
  const auto* rail = getOther<ContinuousRail>(m_hostId);
  if (!rail) return warnAnd("Cannot get rail symbol host.");
  if (!parents)
    finishBaseGraphics(*rail);
  else if (rail->getMaterialId().isValid())
    parents->append(Atom(AtomKind::element, rail->getMaterialId()));
  return Element::finishOrGetParents(parents);
}

void ContinuousRailSymbol::finishBaseGraphics(const ContinuousRail& rail) {
  GRep& graphics = *getOrCreateAndAddBaseGRep();
  rail.styleGraphics(graphics);
  // The group after the solid is there already when only the finish runs again.
  if (graphics.numSubNodes() == 0 || !as<GGroup>(graphics.getSubNode(graphics.numSubNodes() - 1)))
    graphics.attachSubNode(makeOwner<GGroup>());
  GGroup& references = *as<GGroup>(graphics.getSubNode(graphics.numSubNodes() - 1));
  references.deleteSubNodes();
  if (const auto* step = getGeomSteps().find<ContinuousRailRefsGStep>())
    for (const Owner<Face>& face : step->getRefFaces())
      attachGFaceEnvelope(references, *face, VisibleType::ReferenceOnly);
  for (const Owner<RailingCurveLoopData>& outline : m_GRepLoops)
    if (outline->m_loop)
      StairsRailingGRepConstructionUtils::addCurveLoopToGGroup(
          references, *outline->m_loop, std::nullopt, {.style = graphics.getGStyleId(), .keepVisibility = false});
}

void ContinuousRailSymbol::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong,
                                              DependencySets* sets, ElementIdSet* weak) const {
  ElementType::addDeletionParents(args, strong, sets, weak);
  if (strong) strong->insert(m_hostId);
}

PatternHelper* ContinuousRailSymbol::getOrCreatePatternHelper() {
  if (!getPatternHelper()) addCell(makeOwner<ContinuousRailSymbolPatternHelper>());
  return getPatternHelperForWrite();
}

PartitionHelper* ContinuousRailSymbol::getPartitionHelper() {
  return keepHelper<ContinuousRailSymbolPartitionHelper>();
}
