#include "railing/symbol/BaseRailingSym.h"

#include "Lumora/GInstance.h"
#include "Orbisk/Face.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/FailureResolution.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/PatternHelper.h"
#include "TolvaneDB/PostedWarning.h"
#include "TolvaneDB/PurgeUnusedTest.h"
#include "TolvaneDB/RegenHelper.h"
#include "Velkin/Sketch.h"
#include "frame/AtomKinds.h"
#include "frame/Categories.h"
#include "frame/PartitionOfOwner.h"
#include "frame/StairsRailsWarningsTable.h"
#include "frame/Warn.h"
#include "railing/baluster/BalusterMaker.h"
#include "railing/drawing/RailingCurveLoopData.h"
#include "railing/element/BaseRailing.h"
#include "railing/path/RailingSweepPath.h"
#include "railing/symbol/RailingSymbolSteps.h"
#include "railing/type/StairsRailingAttr.h"

// -- Helpers

namespace {
BaseRailingSym& railingSymbolOf(const ElementHelper& helper) {
  return static_cast<BaseRailingSym&>(*helper.getElement());
}

// Everything else follows from the railing's sketch.
class BaseRailingSymMoveHelper : public MoveHelper {
 public:
  using MoveHelper::MoveHelper;
  bool classAndAllSubclassesConvertedToGenTrf() const override { return false; }
  Err mirror(const Plane& plane, const MovePickPredicate& moved, Arr<Atom>* atoms) override {
    if (atoms) return MoveHelper::mirror(plane, moved, atoms);
    railingSymbolOf(*this).flipOrientation();
    return ErrCode::ok;
  }
};

using BaseRailingSymPartitionHelper = PartitionOfOwner<BaseRailingSym, &BaseRailingSym::getBaseRailingId, true>;

// A copy makes its variants anew.
class BaseRailingSymPasteHelper : public PasteHelper {
 public:
  using PasteHelper::PasteHelper;
  bool retainAsParentInCuttingImpl() const override { return false; }
  Err updateAfterPasteInto(ADocument*, const ElementIdSet&, const ElementIdSet&, const UpdateAfterPasteArgs&) override {
    for (paramsAndId& record : railingSymbolOf(*this).getBalusterParamsAndIdsForWrite())
      record.m_symId = invalidElementId;
    return ErrCode::ok;
  }
};
}  // namespace

class BaseRailingSymRegenHelper : public RegenHelper {
 public:
  using RegenHelper::RegenHelper;
  Err postRegenUpdate(ADocument* document, const ElementIdSet&) override {
    for (paramsAndId& record : railingSymbolOf(*this).m_paramsAndIds)
      record.isSymbolChecked = document->get<FamilySymbol>(record.m_symId);
    return ErrCode::ok;
  }
};

class BaseRailingSymPatternHelper : public PatternHelper {
  RUNTIME_CLASS(BaseRailingSymPatternHelper, PatternHelper)
 public:
  FaceMaterial getFaceMaterial(int faceTag) const override {
    const auto* face = as<Face>(getElement_()->getGeometryFromId(faceTag));
    return face && face->getMaterialId().isValid() ? FaceMaterial{true, face->getMaterialId(), true} : FaceMaterial();
  }

  Err getPatternPlacement(int, XYZ& origin, XYZ& x, XYZ& y) const override {
    const Sketch* sketch = railing() ? railing()->getSketch() : nullptr;
    if (!sketch) return ErrCode::failed;
    const Trf plane = sketch->getTrf();
    origin = plane.origin;
    x = plane.x;
    y = plane.y;
    return ErrCode::ok;
  }

  bool elementUsesDefaultsForMaterials(Arr<ElementId>* categories) const override {
    const auto* type = railing() ? as<StairsRailingAttr>(railing()->getBaseRailingAttr()) : nullptr;
    for (int i = 0; type && i < type->getNumRails(); ++i) {
      if (type->getRailMaterialId(i).isValid()) continue;
      if (categories) categories->insert(categories->end(), {RailingCategory::rails.below, railing()->getCategoryId()});
      return true;
    }
    return false;
  }

 private:
  const BaseRailing* railing() const {
    const auto* symbol = as<BaseRailingSym>(getElement_());
    return symbol ? symbol->getBaseRailing() : nullptr;
  }
};

RUNTIME_CLASS_IMPL(BaseRailingSymPatternHelper, 0)
RUNTIME_CLASS_IMPL(BaseRailingSym, 6, makeADDEntry("m_GRepLoops", &Self::m_GRepLoops),
                   makeADDEntry("m_balusterInstances", &Self::m_balusterInstances),
                   makeADDEntry("m_paramsAndIds", &Self::m_paramsAndIds),
                   makeADDEntry("m_oRailingSweepPath", &Self::m_oRailingSweepPath),
                   makeADDEntry("m_usedBalusterSymIds", &Self::m_usedBalusterSymIds),
                   makeADDEntry("m_approxLength", &Self::m_approxLength, Measure::Place),
                   makeADDEntry("m_baseRailingId", &Self::m_baseRailingId),
                   makeADDEntry("m_maxOffset", &Self::m_maxOffset), makeADDEntry("m_railYDir", &Self::m_railYDir),
                   makeADDEntry("m_displayBalustersInGRep", &Self::m_displayBalustersInGRep),
                   makeADDEntry("m_flipped", &Self::m_flipped),
                   makeADDEntry("m_useIndexForStairsRailingTags", &Self::m_useIndexForStairsRailingTags),
                   step(1, &Self::upgrade_1_))
static const PurgeUnusedTestImpl<BaseRailingSym> railingSymbolPurgeTest;

// Stored and restored variants are those that a regeneration left.
void BaseRailingSym::fieldsReplaced() {
  ElementType::fieldsReplaced();
  for (paramsAndId& record : m_paramsAndIds) record.isSymbolChecked = record.m_symId.isValid();
}

// -- Creation and railing

BaseRailingSym::BaseRailingSym() = default;
BaseRailingSym::~BaseRailingSym() = default;

BaseRailingSym::BaseRailingSym(const ControlledDocAccess& access, ElementId railingId, bool flipped)
    : ElementType(access),
      m_approxLength(-1),
      m_baseRailingId(railingId),
      m_displayBalustersInGRep(true),
      m_flipped(flipped) {
  getGeomStepsForWrite().addGStep(makeOwner<BaseRailingSymBaseGStep>());
  BaseRailingSym::getOrCreatePatternHelper();
}

ElementId createBaseRailingSymbol(ADocument* doc, ElementId railingId, bool flipped) {
  auto symbol = makeOwner<BaseRailingSym>(doc, railingId, flipped);
  if (const Element* railing = doc->getElement(railingId); railing && railing->isTransient())
    symbol->setTransientBeforeAddingToDocument();
  const ElementId id = doc->addElement(std::move(symbol));
  if (const auto* added = doc->get<BaseRailingSym>(id)) added->registerSymbolWithBaseRailing();
  return id;
}

void BaseRailingSym::registerSymbolWithBaseRailing() const {
  if (auto* railing = getOther<BaseRailing>(m_baseRailingId)) railing->setBaseRailingSymbolId(getId());
}

const BaseRailing* BaseRailingSym::getBaseRailing() const { return getOther<BaseRailing>(m_baseRailingId); }

const BaseRailingAttr* BaseRailingSym::getBaseRailingAttr() const {
  const BaseRailing* railing = getBaseRailing();
  return railing ? railing->getBaseRailingAttr() : nullptr;
}

bool BaseRailingSym::shouldUse51code() const {
  const BaseRailingAttr* type = getBaseRailingAttr();
  if (!type || type->getAttrVersion() < 1) return true;
  return getBaseRailing()->getBaseRailingVersion() < 4 && type->getMinSymbolVersion() < 4;
}

// -- Side

void BaseRailingSym::flipOrientation() {
  setField(m_flipped, !m_flipped, RailingSymbolAtom::flipped);
  markAtomTouched(AtomKind::redoGeometry);
}

double BaseRailingSym::getRailOffset(int railIndex) const {
  return (getBaseRailing()->getPlacementOffset() + getBaseRailingAttr()->getRailOffset(railIndex)) * getSideSign();
}

double BaseRailingSym::getBalusterOffset() const {
  return (getBaseRailing()->getPlacementOffset() + getBaseRailingAttr()->getBalusterOffset()) * getSideSign();
}

void BaseRailingSym::setRailYDir(const CurveLoop& loop, double side) {
  if (!loop.first()) return;
  const XYZ aside =
      vecCross(zAxis, loop.first()->unitTangent(0, true)) * (getBaseRailingAttr()->getRailingWidth() * side);
  if (!vecAlmostEqual(aside, m_railYDir)) changeField(m_railYDir, aside);
}

// -- What is generated

void BaseRailingSym::acquireRailingSweepPath(Owner<RailingSweepPath> path) {
  if (!path) return;
  preTouchElement();
  m_oRailingSweepPath = std::move(path);
}

void BaseRailingSym::dropRailingSweepPath() {
  preTouchElement();
  m_oRailingSweepPath = nullptr;
  BasicWarning(m_baseRailingId, BasicWarningType::RailingOffHost).updateWarning(getDocAccess(), false);
}

void BaseRailingSym::beginGeneration() {
  preTouchElement();
  m_GRepLoops.clear();
  m_balusterInstances.clear();
  m_maxOffset = 0;
  cleanUsedMarkInParams();
  m_warnings = makeOwner<StairsRailsWarningsTable>(getDocAccess(), m_baseRailingId);
}

void BaseRailingSym::addBalusterInstance(Owner<GInstance> instance) {
  preTouchElement();
  m_balusterInstances.append(std::move(instance));
}

Arr<paramsAndId>& BaseRailingSym::getBalusterParamsAndIdsForWrite() {
  preTouchElement();
  return m_paramsAndIds;
}

Arr<ElementId>& BaseRailingSym::getUsedBalusterInstIdsForWrite() {
  preTouchElement();
  return m_usedBalusterSymIds;
}

// -- Failures and warnings

bool BaseRailingSym::shouldRailingSymReportError() const {
  const BaseRailing* railing = getBaseRailing();
  if (!railing) return warnAnd("Where is the railing element?", true);
  if (!railing->getSketch()) return true;
  const auto host = RailingHostHelper::create(railing);
  return !railing->isSketchBeingEdited() && !railing->hasLostItsPath() &&
         !(isStairsOrRampHost(*host) && host->isHostInEditMode());
}

void BaseRailingSym::reportError(Err err) const {
  if (!getDocument()) return;
  const ElementId failing = getBaseRailing() ? m_baseRailingId : getId();
  auto message = makeOwner<FailureMessage>(BaseRailing::getFailureId(err), failing);
  message->addResolution(FailureResolutionType::DeleteElements, makeOwner<DeleteElements>(failing));
  getDocument()->postFailure(std::move(message));
}

int BaseRailingSym::getWarningType(Err err) {
  return err == BalusterMaker::noHeight ? RailingWarning::balusterHeight : RailingWarning::baluster;
}

bool BaseRailingSym::hasWarning(int type) const { return m_warnings && m_warnings->getWarning(type); }

void BaseRailingSym::setWarning(int type, bool on) {
  if (m_warnings) m_warnings->setWarning(type, on);
}

void BaseRailingSym::clearAllWarnings() {
  if (m_warnings) m_warnings->clearWarnings();
}

void BaseRailingSym::processWarnings() const {
  if (m_warnings) m_warnings->postWarnings();
}

// -- What the host asks

AString BaseRailingSym::getName() const { return AString::formatRes({"IDS_STAIRS_RAILING", 38613}); }

void BaseRailingSym::getAllAtoms(Arr<Atom>& atoms) const {
  for (int kind : {RailingSymbolAtom::balustersRestored, RailingSymbolAtom::flipped, RailingSymbolAtom::sweepPath})
    atoms.append(Atom(kind, getId()));
  ElementType::getAllAtoms(atoms);
}

Err BaseRailingSym::finishOrGetParents(Arr<Atom>* parents) {
  if (parents)
    parents->append(getBaseGStepAtom());
  else if (const Err err = regenBaseRailingSymGrep())
    return err;
  return Element::finishOrGetParents(parents);
}

void BaseRailingSym::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                        ElementIdSet* weak) const {
  if (strong) strong->insert(m_baseRailingId);
  if (weak) {
    for (ElementId id : m_usedBalusterSymIds) weak->insert(id);
    for (const paramsAndId& record : m_paramsAndIds)
      for (ElementId id : {record.m_symId, record.m_famSymId, record.m_instId})
        if (id.isValid()) weak->insert(id);
    for (const Owner<GInstance>& instance : m_balusterInstances)
      weak->insert(instance->getGSymbolGRepId().getSymbolId());
  }
  ElementType::addDeletionParents(args, strong, sets, weak);
}

void BaseRailingSym::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                       ADocument* document) {
  bool changed = std::erase_if(getUsedBalusterInstIdsForWrite(), isDeleted) > 0;
  for (paramsAndId& record : m_paramsAndIds) {
    if (isDeleted(record.m_symId) && !record.isSymbolChecked) record.m_deleted = true;
    for (ElementId* id : {&record.m_symId, &record.m_famSymId, &record.m_instId})
      if (isDeleted(*id)) {
        *id = invalidElementId;
        changed = true;
      }
  }
  if (changed) markAtomTouched(AtomKind::appearance);
  std::erase_if(m_balusterInstances, [&](const Owner<GInstance>& instance) {
    return isDeleted(instance->getGSymbolGRepId().getSymbolId());
  });
  ElementType::updateForDeletion(args, isDeleted, document);
}

MoveHelper* BaseRailingSym::getMoveHelper() { return keepHelper<BaseRailingSymMoveHelper>(); }
PasteHelper* BaseRailingSym::getPasteHelper() { return keepHelper<BaseRailingSymPasteHelper>(); }
PartitionHelper* BaseRailingSym::getPartitionHelper() { return keepHelper<BaseRailingSymPartitionHelper>(); }
RegenHelper* BaseRailingSym::getRegenHelper() { return keepHelper<BaseRailingSymRegenHelper>(); }

PatternHelper* BaseRailingSym::getOrCreatePatternHelper() {
  if (!getPatternHelper()) addCell(makeOwner<BaseRailingSymPatternHelper>());
  return getPatternHelperForWrite();
}
