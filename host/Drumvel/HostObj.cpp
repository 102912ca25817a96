/*
 * Carries what hosts have in common: a height given by level and offset, layers, a placement and
 * one geometry step. That step waits for the level's height and for the parents that the derived
 * class adds, then has buildBody fill the geometry. Setters and moves announce a change before
 * they write and touch redoGeometry afterwards, which is what brings the body up to date.
 */
#include "Drumvel/HostObj.h"

#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Geometry.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/GeomStep.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/RegenStep.h"
#include "TolvaneDB/StyleSettings.h"
#include "TolvaneDB/TransformMoveHelper.h"
#include "Velkin/Level.h"

class HostObjGStep : public GeomStep {
  RUNTIME_CLASS(HostObjGStep, GeomStep)
 public:
  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  void getParents(Arr<Atom>& parents) const override {
    const auto* host = as<HostObj>(getElement());
    if (!host) return;
    // A change of the level's elevation rebuilds the body, since the reference elevation is part
    // of it.
    if (host->getAssocLevelId().isValid()) parents.append(Atom(AtomKind::levelHeight, host->getAssocLevelId()));
    host->addBodyParents(parents);
  }
  Err regen(Element* element) override {
    auto* host = as<HostObj>(element);
    return host ? host->buildBody(*host->getGeometryForWrite()) : ErrCode::failed;
  }
};

// Pasted to another storey, it belongs to the level there.
class HostObjPasteHelper : public PasteHelper {
 public:
  using PasteHelper::PasteHelper;
  Err replaceDummyParents(ADocument*, const ElementIdSet&, const FindNewHostArgs* args) override {
    auto& host = static_cast<HostObj&>(*getElement());
    // The map leads from the old level to its counterpart at the new place. Without arguments or a
    // counterpart the host stays on its level, which is no error.
    const ElementId* other = args ? args->newIds.lookup(host.getAssocLevelId()) : nullptr;
    if (const auto* level = other ? host.getOther<Level>(*other) : nullptr) host.setLevel(*level);
    return ErrCode::ok;
  }
};

RUNTIME_CLASS_IMPL(HostObjGStep, 1)
RUNTIME_CLASS_IMPL(CompoundStructureLayer, 1, makeADDEntry("width", &Self::width),
                   makeADDEntry("function", &Self::function), makeADDEntry("materialId", &Self::materialId))
RUNTIME_CLASS_IMPL(CompoundStructure, 1, makeADDEntry("m_layers", &Self::m_layers))
RUNTIME_CLASS_IMPL(HostObj, 1, makeADDEntry("m_offset", &Self::m_offset),
                   makeADDEntry("m_structure", &Self::m_structure), makeADDEntry("m_placement", &Self::m_placement))

double CompoundStructure::getWidth() const {
  double width = 0;
  for (const CompoundStructureLayer& layer : m_layers) width += layer.width;
  return width;
}

ElementId CompoundStructure::getStructuralMaterialId() const {
  // The first match wins; if no layer has function 1, the material is invalid.
  const auto bearing = std::ranges::find(m_layers, 1, &CompoundStructureLayer::function);
  return bearing == m_layers.end() ? invalidElementId : bearing->materialId;
}

HostObj::HostObj(const ControlledDocAccess& access, ElementId levelId) : Element(access) {
  setAssocLevelId_Internal(levelId);
  // Without this step nothing would call buildBody.
  getGeomStepsForWrite().addGStep(makeOwner<HostObjGStep>());
}

double HostObj::getReferenceElevation() const {
  const auto* level = getOther<Level>(getAssocLevelId());
  // Without a level the offset counts from zero.
  return (level ? level->getElevation() : 0) + m_offset;
}

void HostObj::setLevel(const Level& level) {
  // Has to be read before the level changes. A host at offset 3 on a level at 0 goes to a level at
  // 10 with offset -7 and so stays at 3.
  const double height = getReferenceElevation();
  setAssocLevelId_Internal(level.getId());
  setOffset(height - level.getElevation());
}

void HostObj::setCompoundStructure(const CompoundStructure& structure) {
  preTouchElement();
  m_structure = structure;
  markAtomTouched(AtomKind::redoGeometry);
}

Trf HostObj::getPlacement() const {
  Trf placement = m_placement;
  // The stored placement keeps to height 0; the height is put in here, so a moved level or a new
  // offset needs no update of it.
  placement.origin.z = getReferenceElevation();
  return placement;
}

Err HostObj::transform(const Trf& trf, const MovePickPredicate& moved) {
  // Refused before anything is touched, so a failed tilt leaves the host as it was.
  if (vecsAreParallel(trf.z, zAxis) != 1) return ErrCode::failed;
  Trf inPlan = trf;
  inPlan.origin.z = 0;
  preTouchElement();
  if (const Err err = transformInPlan(inPlan, moved)) return err;
  movePlacement(inPlan);
  // A level that moves along already carries the rise. If both go up by 2 feet, the elevation
  // grows by 2 and the offset stays; if the host goes alone, the offset grows by 2.
  if (!moved.isPicked(getAssocLevelId())) m_offset += trf.origin.z;
  markAtomTouched(AtomKind::redoGeometry);
  return ErrCode::ok;
}

void HostObj::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  // These steps do no work of their own; they make each shape atom follow the finished solids.
  for (const Atom& atom : getShapeAtoms())
    steps.append(makeOwner<DoNothingStep>(atom, Arr<Atom>{Atom(AtomKind::solidsDone, getId())}));
  Element::getDetermRegenSteps(steps);
}

Err HostObj::finishOrGetParents(Arr<Atom>* parents) {
  // With an array the call just collects parents; with null it finishes the graphics, which may be
  // absent.
  if (GRep* graphics = parents ? nullptr : getGRepForWrite()) {
    graphics->setGStyleId(
        getDocument()->getStyleSettings().getCategoryTable().getGStyleId(getCategoryId(), GStyleKind::Projection));
    GOutliner::computeAndSetBBox(*graphics);
  }
  return Element::finishOrGetParents(parents);
}

void HostObj::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                 ElementIdSet* weak) const {
  // Strong, so that deleting the level deletes the host as well.
  if (strong) strong->insert(getAssocLevelId());
  Element::addDeletionParents(args, strong, sets, weak);
}

MoveHelper* HostObj::getMoveHelper() { return keepHelper<TransformMoveHelper<HostObj, AtomKind::element>>(); }
PasteHelper* HostObj::getPasteHelper() { return keepHelper<HostObjPasteHelper>(); }
