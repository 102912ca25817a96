// How an older stairs follows its levels and its type, and shows its symbol.
#include "Lumora/GInstance.h"
#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/RegenHelper.h"
#include "Velkin/Sketch.h"
#include "frame/Warn.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/StairsGSteps.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/component/StairsCurveData.h"

// Keeps the number of sketched risers when the height changes, as far as the type allows.
class UpdateActualHeight : public RegenStep {
  RUNTIME_CLASS(UpdateActualHeight, RegenStep)
 public:
  explicit UpdateActualHeight(ElementId stairsId) : RegenStep(Stairs_Legacy::getRiserHeightAtom(stairsId)) {}

  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    auto* stairs = as<Stairs_Legacy>(access.getElement(getAtom().id));
    if (!stairs) return ErrCode::ok;
    if (parents) {
      for (ElementId level : {stairs->getBottomId(), stairs->getTopId()})
        if (level.isValid()) parents->append(Atom(AtomKind::levelHeight, level));
    } else if (!stairs->useUp(stairs->m_skipNextHeightUpdate) && !stairs->isSketchBeingEdited()) {
      stairs->setActualRiserHeightAndTreadDepth(stairs->getHeightOfSketchedRisers(), true);
    }
    return ErrCode::ok;
  }
};

// Until the first riser is sketched, the stairs has as few as its type allows.
class UpdateActualHeightForType : public RegenStep {
  RUNTIME_CLASS(UpdateActualHeightForType, RegenStep)
 public:
  explicit UpdateActualHeightForType(ElementId stairsId) : RegenStep({LegacyStairsAtom::heightForType, stairsId}) {}

  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    auto* stairs = as<Stairs_Legacy>(access.getElement(getAtom().id));
    if (!stairs) return ErrCode::ok;
    if (parents) {
      parents->append(Atom(AtomKind::type, stairs->getId()));
      if (const StairsAttributes* type = stairs->findType()) parents->append(type->getMaxRiserHeightAtom());
    } else if (stairs->getNumRisers() <= 1 && stairs->isSketchBeingEdited()) {
      stairs->setActualRiserHeightAndTreadDepth(stairs->getMaxRiserHeight(), true);
      stairs->useUp(stairs->m_skipNextHeightUpdate);
    }
    return ErrCode::ok;
  }
};

RUNTIME_CLASS_TEST_ONLY(UpdateActualHeight)
RUNTIME_CLASS_TEST_ONLY(UpdateActualHeightForType)

namespace {

class Stairs_LegacyRegenHelper : public RegenHelper {
 public:
  using RegenHelper::RegenHelper;

  void getConstrainedElements(Arr<ElementId>& ids) const override { stairs().getConstrainedElements(ids); }
  bool getConstraintStepsForced(const Atom& fired, RegenStepRepository& repository) override {
    return stairs().getConstraintStepsForced(fired, repository);
  }
  Err postRegenUpdate(ADocument* document, const ElementIdSet&) override {
    return stairs().updateAfterRegenerate(document);
  }
  bool keepsNonGeomTableTags() const override { return true; }

  void addAppearanceParents(Arr<Atom>& parents) const override {
    constexpr std::int64_t levelName = -1008000;
    for (ElementId level : {stairs().getBottomId(), stairs().getTopId()})
      if (level.isValid()) parents.append(Atom(AtomKind::parameter, level, levelName));
    if (const ElementId symbol = stairs().getStairsSymbolId(); symbol.isValid())
      parents.append(Atom(AtomKind::appearance, symbol));
    RegenHelper::addAppearanceParents(parents);
  }

 private:
  Stairs_Legacy& stairs() const { return static_cast<Stairs_Legacy&>(*getElement()); }
};

void touchSketchLine(CurveElem& line) {
  Arr<Atom> atoms{{AtomKind::curveDriven, line.getId()}};
  appendCurveAtoms(line.getId(), atoms);
  for (const Atom& atom : atoms) line.markAtomTouched(atom.kind, atom.third);
}

}  // namespace

RegenHelper* Stairs_Legacy::getRegenHelper() { return keepHelper<Stairs_LegacyRegenHelper>(); }

void Stairs_Legacy::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  if (!isARamp() && m_version >= 4) {
    steps.append(makeOwner<UpdateActualHeight>(getId()));
    steps.append(makeOwner<UpdateActualHeightForType>(getId()));
  }
  Element::getDetermRegenSteps(steps);
}

void Stairs_Legacy::getAllAtoms(Arr<Atom>& atoms) const {
  atoms.insert(atoms.end(), {{AtomKind::type, getId()},
                             getRiserHeightAtom(getId()),
                             {LegacyStairsAtom::stringerOverrides, getId()},
                             {LegacyStairsAtom::heightForType, getId()}});
  Element::getAllAtoms(atoms);
}

void Stairs_Legacy::addGeomStepAtom(Arr<Atom>& atoms) const {
  const StairsSym_Legacy* symbol = getStairsSym_Legacy();
  if (const GeomStep* step = symbol ? symbol->getBaseGStep() : nullptr)
    atoms.append(Atom(AtomKind::geomStep, m_stairsSymbolId, step->getNumber()));
}

const GeomGenerator* Stairs_Legacy::getBaseGStep() const { return getGeomSteps().find<StairsBaseGStep>(); }

void Stairs_Legacy::getConstrainedElements(Arr<ElementId>& ids) const {
  ids.append(getId());
  for (const RunBoundaryInfo& run : m_runBdryMap) ids.append(run.m_runId);
}

// -- The finish

Err Stairs_Legacy::finishOrGetParents(Arr<Atom>* parents) {
  if (parents) {
    addGeomStepAtom(*parents);
    if (getStairsSym_Legacy())
      for (ElementId id : {m_stairsSymbolId, m_sketchId}) parents->append(Atom(AtomKind::element, id));
    addTypeParentsOfFinish(*parents);
  } else {
    noteLinesAtRest();
    if (const Err err = isARamp() ? ErrCode::ok : regenStairsGInsts()) return err;
  }
  return Element::finishOrGetParents(parents);
}

void Stairs_Legacy::addTypeParentsOfFinish(Arr<Atom>& parents) const {
  if (const StairsAttributes* type = findType())
    parents.insert(parents.end(), {type->getMaxRiserHeightAtom(), type->getTextFontAtom(), type->getTextSizeAtom()});
}

Err Stairs_Legacy::regenStairsGInsts() {
  GRep& graphics = *getOrCreateAndAddBaseGRep();
  graphics.deleteSubNodes();
  graphics.setObjectType(3);
  graphics.setGStyleId(getStyleIdByCategoryId(getCategoryId()));
  graphics.attachSubNode(makeOwner<Geometry>());
  int flights = 0;
  bool warned = false;
  const Err err = getNumFlights(&flights, &warned, true);
  for (int flight = 0; !warned && flight < flights; ++flight) {
    Trf trf;
    trf.setToTranslation({0, 0, flight * getHeight()});
    auto instance = makeOwner<GInstance>(InstanceInfo{getDocument(), trf, m_stairsSymbolId});
    instance->setTag(flight + 1);
    graphics.attachSubNode(std::move(instance));
  }
  return err;
}

// -- After the round: the risers that runs gave up are deleted, and those that they need become sketch lines

Err Stairs_Legacy::updateAfterRegenerate(ADocument* document) {
  // What the user moved until now has its place.
  for (CurveElem* line : getSketchLines())
    if (StairsCurveData* data = getStairsCurveDataForWrite(line)) data->setPreMoveCurve(nullptr);
  ElementIdSet givenUp;
  for (const CurveElem* line : getSketchLines(StairsCurveData::None)) givenUp.insert(line->getId());
  bool changed = !givenUp.empty();
  if (changed) document->deleteElementsAndChildren_(givenUp);

  if (hasLandingsToLayOut()) {
    layOut(*this, m_atRest.landings);
    changed = true;
  }
  for (auto& [side, lines] : m_atRest.landings) lines.isDriven = false;
  if (isSketchBeingEdited()) {
    bringBackRuns();
    tieLinesInPlace();
  }
  noteLinesAtRest();  // with the lines that were tied, and the landings as a loaded document finds them
  for (RunBoundaryInfo& run : m_runBdryMap)
    for (ElementId& riser : run.m_orderedRiserIds) {
      if (riser.isValid()) continue;
      if (const Err err = realizeTempRiser(riser, run.m_runId)) return err;
      changed = true;
    }
  if (!m_tempGLines.empty() && !changed) warn("Temp GLines in Stairs created but not used.");
  if (!m_tempGLines.empty()) getTempGLinesForWrite().clear();
  if (!m_tempGLinePos.empty()) getTempGLinePosForWrite().clear();
  if (!changed) return ErrCode::ok;

  for (CurveElem* line : getSketchLines())
    if (StairsCurveData::getStairsCurveType(*line) != StairsCurveData::Unseen) touchSketchLine(*line);
  return ErrCode::ok;
}

Err Stairs_Legacy::realizeTempRiser(ElementId& riser, ElementId runLine) {
  const std::int64_t index = ~riser.asInteger64();
  if (!getSketch() || !m_tempGLines.isValidIndex(index) || !m_tempGLines[index]) return ErrCode::failed;
  CurveElem* line = getSketch()->addCurve(std::move(getTempGLinesForWrite()[index]));
  if (!line) return ErrCode::failed;
  riser = line->getId();
  line->setUserData(makeOwner<StairsCurveData>(StairsCurveData::Riser, runLine, invalidElementId));
  setCurveElemRiserNumber(*line, -1);
  for (const auto& [ofLine, number] : m_tempGLinePos)
    if (ofLine == index) setCurveElemRunIndex(*line, number);
  return ErrCode::ok;
}
