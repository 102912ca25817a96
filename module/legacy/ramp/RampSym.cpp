/*
 * Turns the sketched risers of a ramp into alternating runs and landings, and answers for their
 * slope, heights, material and face ids. prepareRunInfo starts the layout: layOutPieces makes one
 * piece from each pair of neighbouring risers, RampPieces::climb gives the pieces their slope and
 * heights, and the outcome goes into m_actualSlope, m_runParams and m_landingParams. getRunHeight
 * and getPointHeight read these fields, so they need a symbol that is laid out or loaded.
 * doesNotReachTopConstraint and getRiserPlanFaceGeomTag make pieces of their own and leave the
 * fields alone.
 */
#include "legacy/ramp/RampSym.h"

#include "Lumora/Pick.h"
#include "Tarvek/DataDictionary.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/Sketch.h"
#include "curves/GeneratedIds.h"
#include "frame/AscendraFailures.h"
#include "frame/Warn.h"
#include "legacy/ramp/Ramp.h"
#include "legacy/ramp/RampAttributes.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/symbol/SketchBoundaries.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_LegacyPatternHelper.h"
#include "legacy/symbol/SymbolKeys.h"

// All of a ramp is of one material.
class RampSymPatternHelper : public StairsSym_LegacyPatternHelper {
  RUNTIME_CLASS(RampSymPatternHelper, StairsSym_LegacyPatternHelper)
 public:
  void getMaterials(ElementIdSet& materials, bool painted) const override {
    if (const ElementId material = findMaterial(); material.isValid()) materials.insert(material);
    StairsSym_LegacyPatternHelper::getMaterials(materials, painted);
  }
  // The base class is asked under the ramp's own tread material id, even when that id is invalid
  // and `material` is the one found through the category. Other materials have no volume here.
  double calculateMaterialVolume(ElementId material) const override {
    return getRamp() && material == findMaterial()
               ? PatternHelper::calculateMaterialVolume(getRamp()->getTreadMaterialId())
               : 0;
  }

 private:
  const Ramp* getRamp() const {
    const auto* symbol = as<RampSym>(getElement_());
    return symbol ? symbol->getRamp() : nullptr;
  }
  // That of the category for a type without one.
  ElementId findMaterial() const {
    const Ramp* ramp = getRamp();
    if (!ramp || !ramp->getRampAttributes()) return invalidElementId;
    const ElementId own = ramp->getTreadMaterialId();
    return own.isValid()
               ? own
               : ramp->getDocument()->getStyleSettings().getCategoryTable().getMaterialId(ramp->getCategoryId());
  }
};

// The landings have no entry, so a loaded symbol has its runs but no landings until prepareRunInfo
// lays them out again.
RUNTIME_CLASS_IMPL(RampSym, 7, makeADDEntry("m_runParams", &Self::m_runParams),
                   makeADDEntry("m_actualSlope", &Self::m_actualSlope, Measure::Quantity),
                   makeADDEntry("m_usePre4_5Tags", &Self::m_usePre4_5Tags), step(1, &Self::upgrade_1_))
RUNTIME_CLASS_IMPL(RampSymBaseGStep, 0)
RUNTIME_CLASS_IMPL(RampSymPatternHelper, 0)

namespace {

// The old helper has to go first: getOrCreatePatternHelper adds a RampSymPatternHelper only where
// there is no helper, and would otherwise return one of another class unchanged.
void renewPatternHelper(Element& symbol) {
  symbol.removeCell(PatternHelper::s_GetARunTimeClass());
  symbol.getOrCreatePatternHelper();
}

const DDInit rampPatternHelperUpgrade([](DD& dictionary) {
  const GUIDvalue guid("04A2834F-7D5C-4E35-8876-A206C5B0254C");
  if (dictionary.checkIncomingGuid(guid))
    dictionary.addUpgradeImpl(RampSym::s_GetARunTimeClass(), guid, [](AObject& symbol, const ClassUpgradeContext&) {
      // The cast rests on the upgrade being registered for the class of RampSym just above.
      renewPatternHelper(static_cast<RampSym&>(symbol));
    });
});

// Both outputs are optional. The reason is written before the early return, so a caller that
// passes no `failing` still learns it. One riser may add several sketch lines.
void blameRampRisers(std::initializer_list<const IntStairInfo*> risers, const FailureDefinitionId& what,
                     ElementIdSet* failing, FailureDefinitionId* failure) {
  if (failure) *failure = what;
  if (!failing) return;
  for (const IntStairInfo* riser : risers)
    for (ElementId line : getRiserLineIds(*riser)) failing->insert(line);
}

}  // namespace

RampSym::RampSym(const ControlledDocAccess& access, ElementId rampId) : StairsSym_Legacy(access, rampId, false) {
  getGeomStepsForWrite().addGStep(makeOwner<RampSymBaseGStep>());
  // In this constructor's body the virtual call already reaches RampSym's override; from the base
  // constructor it could not.
  renewPatternHelper(*this);
}

ElementId createRampSymbol(ADocument* document, ElementId rampId) {
  const ElementId id = document->addElement(makeOwner<RampSym>(document, rampId));
  // Registration waits until the symbol is in the document, and works on the element found there
  // by its id.
  if (auto* symbol = document->get<RampSym>(id)) symbol->registerSymbolWithStairs();
  return id;
}

const Ramp* RampSym::getRamp() const { return getOther<Ramp>(getStairsId()); }

AString RampSym::getName() const { return AString::formatRes(rampName); }

PatternHelper* RampSym::getOrCreatePatternHelper() {
  if (!getPatternHelper()) addCell(makeOwner<RampSymPatternHelper>());
  return getPatternHelperForWrite();
}

// -- Heights

double RampSym::getActualSlope() const {
  // Zero is a slope like others, that of a level ramp. Only a negative value, such as the initial
  // -1, falls back on the type.
  if (m_actualSlope >= 0) return m_actualSlope;
  return getRamp() ? getRamp()->getSlope() : 0;
}

// `run` counts runs without landings, so run 1 is piece 2. With a slope of 1/12, a run 24 ft long
// that starts at 2 ft ends at 2 + 24/12 = 4 ft.
double RampSym::getRunHeight(int run) const {
  const RampRunGeometryParams& params = *m_runParams.at(static_cast<std::size_t>(run));
  return params.getOrigHeight() + getActualSlope() * params.getRunLength();
}

double RampSym::getPointHeight(int run, const XYZ& point, double* angle) const {
  return m_runParams.at(static_cast<std::size_t>(run))->getHeightAtPoint(point, getActualSlope(), angle);
}

Err RampSym::prepareRunInfo(ElementIdSet* failing, FailureDefinitionId* failure, bool* reachesTop) {
  const Ramp* ramp = getRamp();
  if (!ramp) return ErrCode::failed;
  // Such a ramp gets no pieces: the fields and all outputs stay as they were, and the result is
  // still ok.
  if (!ramp->allowSpiralRamps()) return ErrCode::ok;
  if (failure) *failure = {};
  RampPieces pieces{.slope = ramp->getSlope()};
  const Err err = layOutPieces(*ramp, pieces, failing, failure);
  if (pieces.hasDoubtfulTurn) setWarning(SymbolWarning::doubtfulRampTurn, true);
  if (!err && reachesTop) *reachesTop = pieces.reachesTop;
  preTouchElement();
  // The fields are replaced on failure too and may then hold only the pieces made before the bad
  // one, so go by the returned error before using them.
  m_actualSlope = pieces.slope;
  m_runParams = std::move(pieces.runs);
  m_landingParams = std::move(pieces.landings);
  return err;
}

Err RampSym::layOutPieces(const Ramp& ramp, RampPieces& pieces, ElementIdSet* failing,
                          FailureDefinitionId* failure) const {
  // Four risers give three pieces: run, landing, run. Fewer than two give none, and climb then
  // fails for want of run length.
  for (int i = 0; i + 1 < getOrderedStairs().count(); ++i) {
    const bool isLanding = i % 2 == 1;
    bool isDoubtful = false;
    auto piece =
        makeRunGeometryParams(*getRiserByNum(i), *getRiserByNum(i + 1), isLanding, failing, failure, &isDoubtful);
    // makeRunGeometryParams has already told the reason and the risers to blame.
    if (!piece) return ErrCode::failed;
    (isLanding ? pieces.landings : pieces.runs).append(std::move(piece));
    pieces.hasDoubtfulTurn |= isDoubtful;
  }
  // The type's slope is only the upper limit. Runs of 48 ft in all that have to rise 3 ft get 3/48
  // = 1/16, even if the type allows 1/12.
  if (pieces.climb(ramp.getMinHeight(), ramp.getMaxHeight(), ramp.getSlope())) return ErrCode::ok;
  if (failure) *failure = AscendraFailures::NoRunsRampError;
  return ErrCode::failed;
}

// Lays the pieces out afresh, without reporting failures, so it also answers before prepareRunInfo
// has run. When the layout fails or spiral ramps are not allowed, the riser deficit of the stairs
// decides.
bool RampSym::doesNotReachTopConstraint() const {
  const Ramp* ramp = getRamp();
  RampPieces pieces;
  if (ramp && ramp->allowSpiralRamps() && layOutPieces(*ramp, pieces, nullptr, nullptr) == ErrCode::ok)
    return !pieces.reachesTop;
  return getStairs() && getStairs()->getRiserDeficit() != 0;
}

// -- Risers

bool RampSym::riserIsValid(const IntStairInfo& riser, ElementIdSet* failing, FailureDefinitionId* failure) const {
  using namespace AscendraFailures;
  // The order matters: the single curve is asked for only when the riser is not a chain of
  // segments.
  if (!riser.m_pMultiSegRiser && as<GLine>(riser.getSingleRiserCurve(getDocAccess()))) return true;
  blameRampRisers({&riser}, riser.m_pMultiSegRiser ? MultusegmentRampRiserError : NotALineRiserRampError, failing,
                  failure);
  return false;
}

// Looks at the lines of the sketch itself, not at the ordered risers. The first line that is not
// straight ends the search with one reference; chains are looked at only when all lines are
// straight, and then the segments of every chain are listed.
bool RampSym::hasMultiSegementOrCurveRiser(Arr<GeomRef>* references, FailureDefinitionId* failure) const {
  if (!getStairs()) return false;
  Arr<CurveElem*> lines = findSketchChains(*getStairs(), SketchFailureSet::whileSketching()).risers;
  Arr<MultiSegmentCurve> chains;
  buildMultiSegmentRisers(getDocAccess(), lines, chains);
  for (const CurveElem* line : lines) {
    if (as<GLine>(line->getGeomCurve())) continue;
    if (references) references->append(GeomRef(line->getId()));
    if (failure) *failure = AscendraFailures::NotALineRiserRamp;
    return true;
  }
  for (const MultiSegmentCurve& chain : chains) {
    for (const SegmentCurve& segment : chain.m_segmentCurve)
      if (references) references->append(GeomRef(segment.m_segId));
    if (failure) *failure = AscendraFailures::MultusegmentRampRiser;
  }
  return !chains.empty();
}

Owner<RampRunGeometryParams> RampSym::makeRunGeometryParams(const IntStairInfo& lower, const IntStairInfo& upper,
                                                            bool isLanding, ElementIdSet* failing,
                                                            FailureDefinitionId* failure, bool* isDoubtful) const {
  // Set at once, so that landings and failures leave a definite value behind.
  if (isDoubtful) *isDoubtful = false;
  // Both risers must pass before their curves are dereferenced below. The test stops at the first
  // bad riser, so at most one is blamed here.
  if (!riserIsValid(lower, failing, failure) || !riserIsValid(upper, failing, failure)) return nullptr;
  const GLine& from = *as<GLine>(lower.getSingleRiserCurve(getDocAccess()));
  const GLine& to = *as<GLine>(upper.getSingleRiserCurve(getDocAccess()));
  if (isLanding) return makeOwner<RampLandingRunGeometryParams>(from, to);
  Owner<RampRunGeometryParams> run = makeRampRun(from, to, isDoubtful);
  // Here neither riser is wrong by itself, so the lines of both are blamed.
  if (!run) blameRampRisers({&lower, &upper}, AscendraFailures::AntiparallelRampRisersError, failing, failure);
  return run;
}

// -- Ids

const GeomStep* RampSym::getBaseGStep() const { return getGeomSteps().find<RampSymBaseGStep>(); }

// Piece 2 is the run between risers 2 and 3; odd pieces are landings and keep the base class's
// tag.
int RampSym::getPlanFaceTag(int piece) const {
  if (piece % 2 == 1) return StairsSym_Legacy::getPlanFaceTag(piece);
  return getRiserPlanFaceGeomTag(*getRiserByNum(piece), *getRiserByNum(piece + 1), piece);
}

// The run is made only to learn its kind. `index` must be the index of the piece, since the keys
// of its faces and curves carry it.
int RampSym::getRiserPlanFaceGeomTag(const IntStairInfo& lower, const IntStairInfo& upper, int index) const {
  const Owner<RampRunGeometryParams> run = makeRunGeometryParams(lower, upper, false);
  const GeomStep* step = getBaseGStep();
  if (!run || !step || !getRamp()) return warnAnd("Unexpected ramp configuration", noGeomId);
  // For a straight piece 2 the key is {53, 2}. A turning run is swept instead, so its top has to
  // be found through the curve that made it.
  if (as<RampPlanarRunGeometryParams>(run.get()) || !getRamp()->allowSpiralRamps())
    return step->getFaceId({RampHist::topFace, index});

  // The side that the upper edge of the profile sweeps.
  CurveHist edge;
  StairsRailingGRepConstructionUtils::makeCurveTagKey(RampHist::profileCurve, 0, static_cast<unsigned>(index), &edge);
  const int edgeId = step->getCurveId(edge);
  if (edgeId == noGeomId) return noGeomId;
  const auto sides = MatchingFaceHistTableIter(*step, {FaceHistType::side, edgeId});
  return sides.empty() ? noGeomId : sides.front().id;
}

void RampSym::upgradeCurveTableFromElmtIdToIdx() { convertCurveKeys({16, 23, 25, 43, 44, 45}); }

// -- Regeneration

void RampSym::addFinshParents(Arr<Atom>& parents) const {
  // A type without a material adds no parent here, although findMaterial then turns to the
  // category.
  if (const Ramp* ramp = getRamp(); ramp && ramp->getTreadMaterialId().isValid())
    parents.append({AtomKind::element, ramp->getTreadMaterialId()});
}

void RampSymBaseGStep::getParents(Arr<Atom>& parents) const {
  const auto* symbol = as<RampSym>(getElement());
  const Ramp* ramp = symbol ? symbol->getRamp() : nullptr;
  if (!ramp) return;
  using Type = RampAttributes;
  // Even without a type, the sketch and the levels are still added below.
  if (const Type* type = ramp->getRampAttributes())
    for (std::int64_t id : {Type::Shape, Type::MaterialId, Type::MaxInclineLength, Type::Thickness, Type::RunPerRise})
      parents.append(type->getParameterAtom(id));
  appendSketchAndLevelParents(*symbol, parents);
}

Err RampSymBaseGStep::regen(Element* element) {
  auto* symbol = as<RampSym>(element);
  return symbol ? regenerateSymbol(*this, *symbol, nullptr) : ErrCode::failed;
}
