// The repairs of sketched stairs and ramps that the host asks for while it upgrades the oldest documents.
#include "Orbisk/Relations.h"
#include "TolvaneDB/GeomStep.h"
#include "Velkin/Alignment.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/Warn.h"
#include "legacy/ramp/Ramp.h"
#include "legacy/ramp/RampAttributes.h"
#include "legacy/ramp/RampSym.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_LegacySketchHelper.h"
#include "railing/element/BaseRailing.h"
#include "stairs/component/StairsCurveData.h"
#include "upgrade/Upgraders.h"

// -- The stairs itself

void Stairs_Legacy::upgradeRunInfoLength() {
  // A run whose line is no longer in the sketch keeps the length it had.
  for (RunBoundaryInfo& run : getRunArrForWrite())
    if (const GCurve* line = findSketchCurve(*this, run.m_runId)) run.m_runLength = line->approxLength();
}

// The sides are taken out of the stairs, so a second call finds none and registers nothing. Sides
// and railings belong together by index, and where one list is longer its surplus is ignored. True
// becomes 0 and false 1, as when convertStairsRailingParamsToRailings makes the railings.
void Stairs_Legacy::upgradeMoveRailingRegistrationToRailingsElement(ADocument* document) {
  const Arr<ElementId> railings = m_registeredRailings;
  const Arr<bool> sides = std::exchange(getRegisteredRailingsLocForWriteForUpgradeOnly(), {});
  for (int i = 0; i < std::min(railings.count(), sides.count()); ++i)
    if (auto* railing = document->get<BaseRailing>(railings[i])) railing->makeRegistered(sides[i] ? 0 : 1);
}

// Two flags said that the sketch is mirrored or runs downwards; now its lines are turned.
Err Stairs_Legacy::upgradeOldStairCurves() {
  // The sketch is read while m_mirror still holds its old value, which both this call and the
  // comparison below depend on.
  const SketchUpdate update = updateStairsFromSketch(*this, {.flipLead = m_mirror, .simpleLeadTestFirst = true});
  preTouchElement();
  m_pADoc = getDocument();
  if (m_railingsCreated && update.lastBoundaryIsOffLead != m_mirror) {
    // For a stairs m_flippedForPlan alone decides; for a ramp it must differ from m_mirror. With
    // both flags set, the railings of a stairs are flipped and those of a ramp are not. The sides
    // below are swapped in either case.
    if (m_flippedForPlan != (isARamp() && m_mirror))
      for (ElementId id : m_registeredRailings)
        if (auto* railing = getOther<BaseRailing>(id)) railing->flipWithoutSymbol();
    for (int i = 0; i < m_registeredRailingsLoc.count(); ++i) m_registeredRailingsLoc[i] = !m_registeredRailingsLoc[i];
  }
  // The turn has to precede the clearing of the flags. They are cleared even when the sketch
  // update failed, so another call will not turn the stairs again.
  if (m_flippedForPlan) flipStairsOrientation();
  m_flippedForPlan = m_mirror = false;
  return update.failure.isValid() ? ErrCode::failed : ErrCode::ok;
}

// The boundaries and risers are moved, not copied, so that afterwards the symbol alone holds them
// and the stairs is left with empty lists. The geometry step moves only if both sides have a base
// step; in any case the symbol is marked to redo its geometry.
void Stairs_Legacy::moveOlderResultsTo(StairsSym_Legacy& symbol) {
  preTouchElement();
  symbol.setSavedHeight(m_savedHeight);
  symbol.setStairsIncomplete(m_stairsIncomplete);
  symbol.getLeftBdryForWrite() = std::exchange(m_leftBdry, {});
  symbol.getRightBdryForWrite() = std::exchange(m_rightBdry, {});
  symbol.getOrderedStairsForWrite() = std::exchange(m_orderedRisers, {});
  symbol.getTopRiserSegIdArrForWrite() = std::exchange(m_topRiserSegIds, {});
  symbol.getBotRiserSegIdArrForWrite() = std::exchange(m_botRiserSegIds, {});
  const auto *own = as<GeomStep>(getBaseGStep()), *ofSymbol = symbol.getBaseGStep();
  if (own && ofSymbol)
    handOverGeometryStep(*this, own->getNumber(), symbol.getGeomStepsForWrite().findGStep(ofSymbol->getNumber()));
  symbol.markAtomTouched(AtomKind::redoGeometry);
}

// This may run just once on a table, because nothing in a key tells an index from an element id.
void StairsSym_Legacy::upgradeCurveTableFromElmtIdToIdx() { convertCurveKeys({1, 16, 23, 25, 39, 40, 43, 44, 45, 46}); }

void StairsSym_Legacy::convertCurveKeys(std::initializer_list<int> kinds) {
  constexpr int kindWithTwoLines = 39;
  if (!getBaseGStep() || !getStairs() || shouldUse51code()) return;
  GeomStep& step = *getGeomStepsForWrite().findGStep(getBaseGStep()->getNumber());
  const CurveElemIdTable lines(getStairs()->getSketch());
  // Lines that are gone get numbers counted down from 2147483646, far from real places. Each
  // lookup takes a new one, so keys of different lost lines do not fall together.
  int nextOfLostLine = std::numeric_limits<int>::max() - 1;
  const auto indexOf = [&](int id) {
    const int index = lines.getIndexOfElementId(ElementId(id));
    return index >= 0 ? index : nextOfLostLine--;
  };
  // The new keys are gathered first and put in after the loop, so that the table does not change
  // under its iterator.
  std::vector<std::pair<CurveHist, CurveHist>> replacements;
  for (const auto& [id, key] : MatchingCurveHistTableIter(step, {})) {
    if (std::ranges::count(kinds, key.type) == 0) continue;
    const int second = key.type == kindWithTwoLines ? indexOf(key.second) : key.second;
    replacements.push_back({key, {key.type, indexOf(key.first), second}});
  }
  std::ranges::reverse(replacements);
  step.replaceCurveHists(replacements);
}

void DLLAccess_AscendraDBImpl::upgradeOldStairCurves(ADocument* document, ElementId stairsId) {
  auto* stairs = document->get<Stairs_Legacy>(stairsId);
  // The result starts as failed, so that a missing stairs, a missing sketch and an update that
  // breaks off all end in the warning.
  Err result = ErrCode::failed;
  if (stairs && stairs->getSketch()) upgradeGuarded(*stairs, [&] { result = stairs->upgradeOldStairCurves(); });
  if (result) warn("Failed to upgrade old stair curves.");
}

// References of dimensions move first, while lacksSymbol still holds for the stairs they point to.
// Two passes over the same elements then make the symbols, those of stairs before those of ramps.
// Where none can be made, the stairs keeps its older results.
void DLLAccess_AscendraDBImpl::upgradeLegacyStairsToSymbols(ADocument* document, bool) {
  const auto lacksSymbol = [](const Element* element) {
    return as<Stairs_Legacy>(element) && !element->getOtherElement(as<Stairs_Legacy>(element)->getStairsSymbolId());
  };
  for (Dimension* dimension : document->all<Dimension>()) leadReferencesIntoSymbols(*dimension, lacksSymbol);
  for (const bool ramps : {false, true})
    upgradeEach<Stairs_Legacy>(*document, [&](Stairs_Legacy& stairs) {
      if (stairs.isARamp() != ramps || !lacksSymbol(&stairs)) return;
      const ElementId id = (ramps ? createRampSymbol : createStairsSymbol)(document, stairs.getId());
      if (auto* symbol = document->get<StairsSym_Legacy>(id)) stairs.moveOlderResultsTo(*symbol);
    });
}

// One witness on an older stairs or ramp is enough. The set takes an alignment once even if
// several of its witnesses match, and deletion waits until the loop is over.
void DLLAccess_AscendraDBImpl::deleteAlignmentsToLegacyStairs(ADocument* document) {
  ElementIdSet doomed;
  for (const Alignment* alignment : document->all<Alignment>())
    for (const SegInPlaneRef& witness : alignment->getWitnesses())
      if (document->get<Stairs_Legacy>(witness.reference.getElementId())) doomed.insert(alignment->getId());
  document->deleteElementsAndChildren(doomed);
}

// -- The sketch

// Positive for a riser that leaves the inside of the boundary to its left; none when it does not end there.
static std::optional<double> sideOfRiser(const GCurve& boundary, const GCurve& riser) {
  // The curves must meet exactly once, at an end of the riser but not at an end of the boundary.
  const auto meetings = intersectCurves(boundary, riser);
  if (meetings.count() != 1) return std::nullopt;
  const double onBoundary = meetings.paramsA[0], onRiser = meetings.paramsB[0];
  const auto isAtEnd = [](const GCurve& curve, double t, int end) {
    return vecAlmostEqual(curve.evaluate(t), curve.getEnd(end));
  };
  if (isAtEnd(boundary, onBoundary, 0) || isAtEnd(boundary, onBoundary, 1)) return std::nullopt;
  // The direction runs from the touching end of the riser to its far end, whichever way the riser
  // was drawn. For a boundary going along (0, 1) and a riser reaching to (-3, 0) from it, z is 0 *
  // 0 - 1 * -3 = 3, which is the left side.
  for (int end : {0, 1})
    if (isAtEnd(riser, onRiser, end))
      return vecCross(boundary.unitTangent(onBoundary), riser.getEnd(1 - end) - riser.getEnd(end)).z;
  return std::nullopt;
}

// Whether risers leave one of its boundaries to both sides.
bool DLLAccess_AscendraDBImpl::checkStairsBoundary(ADocument* document, ElementId stairsId) {
  // True means that the boundary is faulty, so a missing stairs gives a warning and the same false
  // as a proper boundary.
  const auto* stairs = document->get<Stairs_Legacy>(stairsId);
  if (!stairs) return warnAnd("Failed to check Stair Boundary.", false);
  const Arr<CurveElem*> risers = stairs->getSketchLines(StairsCurveData::Riser);
  for (const CurveElem* boundary : stairs->getSketchLines(StairsCurveData::Boundary)) {
    // The side is found anew for each boundary, as risers may well lie to the left of one and to
    // the right of another. 0 means that no riser has counted yet.
    int firstSide = 0;
    for (const CurveElem* riser : risers) {
      const std::optional<double> side = sideOfRiser(*boundary->getGeomCurve(), *riser->getGeomCurve());
      if (!side) continue;
      if (firstSide == 0) firstSide = *side > -almostZero ? 1 : -1;
      // The product is negative when the riser lies opposite the first one: after a first side of
      // 3, firstSide is 1, and a riser at -3 gives -3. Values within almostZero count for neither
      // side.
      if (*side * firstSide < -almostZero) return true;
    }
  }
  return false;
}

// Run lines without length go; what belonged to their runs stays.
void DLLAccess_AscendraDBImpl::upgradeLegacyStairsCurveRunIds(ADocument* document) {
  upgradeEach<Stairs_Legacy>(*document, [&](const Stairs_Legacy& stairs) {
    // The lines must let go of the empty runs before these are deleted, or they would keep ids of
    // elements that are gone.
    ElementIdSet emptyRuns;
    for (const CurveElem* runLine : stairs.getSketchLines(StairsCurveData::Run))
      if (runLine->getGeomCurve()->approxLength() <= almostZero) emptyRuns.insert(runLine->getId());
    if (emptyRuns.empty()) return;
    for (CurveElem* line : stairs.getSketchLines()) {
      StairsCurveData* data = getStairsCurveDataForWrite(line);
      if (!data) warn("Where is the StairsCurveData?");
      // A line can belong to two runs, and only the slot with the empty one is reset.
      for (int i : {0, 1})
        if (data && emptyRuns.contains(data->getRunId(i))) data->setRunId(i, invalidElementId);
    }
    document->deleteElementsAndChildren(emptyRuns);
  });
}

// -- Types

void DLLAccess_AscendraDBImpl::fixStairsTypeMinimumDimensions(ADocument* document) {
  using Type = StairsAttributes;
  upgradeEach<Type>(*document, [](Type& type) {
    // Stringers without thickness or height are switched off first. Once the sizes are raised
    // below, their zero could no longer be seen.
    if (type.getAllStringersPosition() != 0 &&
        (std::abs(type.getStringerThickness()) <= almostZero || std::abs(type.getStringerHeight()) <= almostZero))
      type.setParameterValue(ElementId(Type::AllStringersPosition), IntegerParameterValue(0));
    for (std::int64_t size : {Type::StringerThickness, Type::StringerHeight, Type::MinTreadDepth})
      raiseToShortestCurve(type, size);
  });
}

// The values of the railings and the given ones. Where the type lacks one, the stairs keeps its own.
template <class Type>
static void moveTypeValuesToInstances(ADocument& document, std::vector<std::int64_t> parameters,
                                      std::int64_t staysOnType = 0) {
  parameters.insert(parameters.end(), std::begin(OlderRailingValues::all), std::end(OlderRailingValues::all));
  // All stairs get their copies before any type loses a value. Stairs share types, and removing
  // values in the same loop would leave nothing for the second stairs of a type.
  for (Stairs_Legacy* stairs : document.all<Stairs_Legacy>()) {
    const Type* type = document.get<Type>(stairs->getTypeId());
    if (!type) continue;
    for (std::int64_t parameter : parameters) {
      // A parameter is stored as an integer or as a double, so both readings are tried and the
      // copy keeps the kind of storage.
      if (const auto number = storedInteger(*type, parameter)) stairs->addParamInt(ElementId(parameter), *number);
      if (const auto length = storedDouble(*type, parameter)) stairs->addParamDouble(ElementId(parameter), *length);
    }
  }
  // Types that no stairs uses lose these parameters too, except the one named by staysOnType.
  for (Type* type : document.all<Type>())
    for (std::int64_t parameter : parameters)
      if (parameter != staysOnType) type->removeParam(ElementId(parameter));
}

// Tread thickness goes to the stairs here, and moveTreadThicknessToStairsType later brings it back
// to the types.
void DLLAccess_AscendraDBImpl::moveStairsTypeParamsToInstances(ADocument* document) {
  moveTypeValuesToInstances<StairsAttributes>(*document,
                                              {LegacyStairsParameter::width, StairsAttributes::TreadThickness});
}

// balustersPerTread is copied to the ramps like the other values, but it also remains on their
// types.
void DLLAccess_AscendraDBImpl::moveRampTypeParamsToInstances(ADocument* document) {
  moveTypeValuesToInstances<RampAttributes>(*document, {OlderRailingValues::ofRampsOnly},
                                            OlderRailingValues::balustersPerTread);
}
