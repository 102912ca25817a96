/*
 * Adds to the common stairs code what is special to a ramp: its creation and type, its heights,
 * the run length left to draw and its categories. Riser lines are read in pairs, an even number
 * starting a sloping run and the next odd number ending it, with a level landing up to the next
 * pair. The slope from the type links the two main tasks, giving heights from lengths and needed
 * length from the total height. Ramps whose symbol holds runs ask that symbol for heights; others
 * work from riser lines and run records.
 */
#include "legacy/ramp/Ramp.h"

#include "Lumora/GInstance.h"
#include "Lumora/GRep.h"
#include "TolvaneDB/FormatLength.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "curves/DrawnCurves.h"
#include "frame/BuiltInParameters.h"
#include "frame/Categories.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/DocumentTypes.h"
#include "layout/RiserCurves.h"
#include "legacy/ramp/RampAttributes.h"
#include "legacy/ramp/RampHelpers.h"
#include "legacy/ramp/RampSym.h"
#include "legacy/stairs/StairsGSteps.h"

RUNTIME_CLASS_IMPL(Ramp, 1, makeADDEntry("m_rampAttrId", &Self::m_rampAttrId))

static const ParamTableInit rampParameters([](ParamTable& table) {
  // Both sides offer the same two choices, stored as 0 and 3.
  for (std::int64_t id : {RampParameter::leftBalusters, RampParameter::rightBalusters}) {
    auto definition = makeOwner<ParamDefComboStatic>(ElementId(id));
    definition->addImpl(0, {"String_Ascendra_StairsNoBaluster", 6019});
    definition->addImpl(3, {"String_Ascendra_StairsBalusterAttachTread", 6013});
    table.addParam(std::move(definition));
  }
});

// -- Creation and type

Ramp::Ramp(ADocument* document, ElementId rampAttrId, ElementId sketchId, ElementId baseLevelId)
    : Stairs_Legacy(document, invalidElementId, sketchId, baseLevelId, true) {
  // The base class gets no stairs type, because a ramp keeps its type in a field of its own.
  // Without a valid type the ramp still exists, but its slope is 0.
  if (rampAttrId.isValid()) setRampAttrId(rampAttrId);
  getGeomStepsForWrite().addGStep(makeOwner<RampBaseGStep>());
  // The base class brings parameters that mean nothing without treads.
  for (std::int64_t ofStairs : {OlderRailingValues::balustersPerTread, OlderRailingValues::balusterSpacingType,
                                LegacyTypeParameter::treadThickness})
    removeParam(ElementId(ofStairs));
}

Ramp* createRamp(ADocument* document, ElementId typeId, ElementId sketchId, ElementId baseLevelId) {
  // Adding hands the ramp over to the document. If that gives no ramp, no symbol is created and
  // the caller gets null.
  Ramp* ramp = as<Ramp>(addAsUserOfItsSketch(*document, makeOwner<Ramp>(document, typeId, sketchId, baseLevelId)));
  if (ramp) createRampSymbol(document, ramp->getId());
  return ramp;
}

void Ramp::addDefaultRampType(ADocument* document) {
  const AUnits& units = document->getAUnits_();
  auto* type =
      createType<RampAttributes>(document, {"String_Ascendra_RampXxx", 6014}, units.getUniversalUnits_(30, 10), 12.,
                                 RampAttributes::Slab, units.getUniversalUnits_(0.25, 0.15), invalidElementId);
  // If the type cannot be created, the default stays as it was.
  if (!type) return;
  getSymbolIdMgrForWrite(document)->setDefaultElementTypeId(TypeKinds::ramp.group, type->getId());
  type->postDocAdd();
}

void DLLAccess_AscendraDBImpl::addDefaultRampType(ADocument* document) { Ramp::addDefaultRampType(document); }
bool DLLAccess_AscendraDBImpl::isRamp(const Element* element) const { return as<Ramp>(element); }

RampAttributes* Ramp::getRampAttributes() const { return getOther<RampAttributes>(m_rampAttrId); }
const RampSym* Ramp::getRampSym() const { return getOther<RampSym>(getStairsSymbolId()); }
bool Ramp::isValidTypeImpl(const ARuntimeClass* record) const { return rampSymbolTest(record); }

Err Ramp::changeTypeIdImpl(ElementId typeId, ElementId*, bool) {
  setRampAttrId(typeId);
  return ErrCode::ok;
}

// -- Heights

double Ramp::getSlope() const {
  const RampAttributes* type = getRampAttributes();
  // The type stores run per rise, so 12 gives a slope of 1/12. A missing type or a value near 0
  // gives 0, which callers must treat as no slope rather than divide by it.
  const double runPerRise = type ? type->getRunPerRise() : 0;
  return runPerRise > almostZero ? 1 / runPerRise : 0;
}

// Null for the oldest ramps, whose heights follow from the sketch alone.
const RampSym* Ramp::findSymbolWithRuns() const {
  const RampSym* symbol = allowSpiralRamps() ? getRampSym() : nullptr;
  return symbol && symbol->getNumGeomRuns() > 0 ? symbol : nullptr;
}

Owner<GLine> Ramp::makeRiserChord(int riser) const {
  const StairsSym_Legacy* symbol = getStairsSym_Legacy();
  // Null without a symbol or a record for that number, so callers have to check the chord.
  const IntStairInfo* record = symbol ? symbol->getRiserByNum(riser) : nullptr;
  return record ? StairsRailingGRepConstructionUtils::makeRiserChordLine(getDocAccess(), record) : nullptr;
}

static double distanceBehindRiser(const GLine& chord, const XYZ& point) {
  // Signed, square to the chord and to its left seen from above. For a chord from (0, 0) to (4, 0)
  // the point (1, 3) is at 3, and (1, -3) at -3.
  return vecDot(point - chord.getEnd(0), asUnitOrZero(vecCross(zAxis, chord.getDirVec())));
}

double Ramp::getHeightAtRiserNew(int riser) const {
  double height = getMinHeight();
  // Riser 0 starts the first run and lies at the base.
  if (riser < 1) return height;
  if (const RampSym* symbol = findSymbolWithRuns())
    return symbol->getRunHeight(std::min((riser - 1) / 2, symbol->getNumGeomRuns() - 1));
  // Without run records the riser lines give the heights from version 4 on; before that the ramp
  // counts as flat.
  if (getNumRuns() == 0) return getStairsVersion() < 4 ? height : height + getRiseOverRiserLines(riser);
  // Adds up the rises of the runs that end at or before this riser: riser 3 takes runs 0 and 1.
  for (int i = 0; i <= (riser - 1) / 2 && i < getNumRuns(); ++i) height += getRiseOfOldestRun(i);
  return height;
}

// As its run line was drawn, but no steeper between its riser lines than the type allows.
double Ramp::getRiseOfOldestRun(int run) const {
  const double drawn = getRunInfo(run)->m_runLength * getRunInfo(run)->m_actualTreadLength;
  const std::optional<double> length = getLengthBehindRiser(2 * run);
  // With 24 between the riser lines and a slope of 1/12, a drawn rise of 3 is cut to 2. The inner
  // max keeps the upper bound from falling below 0 when the lines are in reverse order, as
  // std::clamp needs ordered bounds. Without both lines the drawn rise stands.
  return length ? std::clamp(drawn, 0., std::max(*length * getSlope(), 0.)) : drawn;
}

// To the next riser line; none where a line is missing.
std::optional<double> Ramp::getLengthBehindRiser(int riser) const {
  const Owner<GLine> start = makeRiserChord(riser), end = makeRiserChord(riser + 1);
  // Measured to one end of the next line, and below 0 if that end lies on the other side of the
  // first.
  return start && end ? std::optional(distanceBehindRiser(*start, end->getEnd(0))) : std::nullopt;
}

double Ramp::getRiseOverRiserLines(int riser) const {
  double length = 0;
  // Steps by two to take the sloping runs and leave out the landings. For riser 3 it adds the
  // lengths behind risers 0 and 2. A missing line ends the sum with what has been found so far.
  for (int i = 0; i < riser; i += 2) {
    const std::optional<double> piece = getLengthBehindRiser(i);
    if (!piece) break;
    length += *piece;
  }
  return length * getSlope();
}

const IntStairInfo* Ramp::getRiserAtHeight(double elevation) const {
  const StairsSym_Legacy* symbol = getStairsSym_Legacy();
  // Looks for the first riser that reaches the elevation and returns the one before it, where that
  // run starts. An elevation equal to the top of the first run gives riser 0. Null if no riser
  // reaches that high.
  for (int riser = 1; symbol && riser < symbol->getOrderedStairs().count(); ++riser)
    if (getHeightAtRiser(riser) > elevation - almostZero) return symbol->getRiserByNum(riser - 1);
  return nullptr;
}

double Ramp::getProjectedPointHeight(const XYZ& point, int riser, double* angle) const {
  // The point is placed on the piece from this riser to the next, so the last riser has no piece
  // and gives 0.
  if (riser < 0 || riser > getNumRisers() - 2) return 0;
  const double start = getHeightAtRiser(riser), end = getHeightAtRiser(riser + 1);
  // On a landing, and in the other early returns of this method, the angle is not written. A
  // caller should set it beforehand.
  if (doublesAlmostEqual(start, end)) return start;
  const Owner<GLine> chord = makeRiserChord(riser);
  if (!chord) return start;
  if (const RampSym* symbol = findSymbolWithRuns())
    return symbol->getPointHeight(std::min(riser / 2, symbol->getNumGeomRuns() - 1), point, angle);

  const double length = getLengthBehindRiser(riser).value_or(0);
  // The slope between the two riser heights comes first; the type's slope serves when the lines
  // are missing or coincide.
  const double slope = length > almostZero ? (end - start) / length : getSlope();
  if (angle) *angle = std::atan(slope);
  // Not limited to the piece: a point before the riser or past the next one is carried on along
  // the same slope.
  return start + slope * distanceBehindRiser(*chord, point);
}

// -- Sketching

double Ramp::getSketchedRunLength(ElementId excludedRun) const {
  double length = 0;
  // The excluded run is one being edited, whose old length must not count against its new one.
  // Lines that are gone or have no curve are passed over.
  for (const RunBoundaryInfo& run : getRunArr())
    if (const auto* line = getOther<CurveElem>(run.m_runId); line && line->getGeomCurve() && run.m_runId != excludedRun)
      length += line->getGeomCurve()->exactLengthSlowlyComputed();
  return length;
}

// Below 0 when too much is drawn. No length makes a ramp without a slope rise.
double Ramp::getMissingRunLength(ElementId excludedRun) const {
  const double slope = getSlope();
  // A height of 3 at a slope of 1/12 needs 36, so with 30 drawn 6 is missing.
  return slope > 0 ? getHeight() / slope - getSketchedRunLength(excludedRun) : 0;
}

double Ramp::getRemainingRunLength(double length, const GArc* arc, ElementId excludedRun) const {
  // For an arc the result is an angle, for a line a length. A radius of 1 lets both cases share
  // the divisions below.
  const double radius = arc ? arc->getRadius() : 1;
  if (radius < almostZero) return 0;
  // A length of 0 or less asks for what the ramp still lacks. A given length is already in the
  // unit of the result and is not divided.
  if (length <= almostZero) {
    const RampSym* symbol = getRampSym();
    // The riser lines were drawn without run lines, so no missing length is worked out from the
    // runs.
    if (getNumRuns() == 0 && symbol && !symbol->getOrderedStairs().empty()) return 0;
    length = getMissingRunLength(excludedRun) / radius;
  }
  if (const RampAttributes* type = getRampAttributes(); type && type->getMaxInclineLength() > almostZero)
    length = std::min(length, type->getMaxInclineLength() / radius);
  return arc ? limitArcRunAngle(*this, *arc, length) : length;
}

int Ramp::getRiserDeficit() const {
  // A run needs two riser lines, its start and its end, so the deficit is two or none.
  return getRemainingRunLength(-1, nullptr, invalidElementId) > drawingTolerance ? 2 : 0;
}

void Ramp::addRun(ElementId runLine, ElementId left, ElementId right, const Arr<ElementId>& risers,
                  bool continuesPrevious) {
  addRunBase(runLine, left, right, risers, continuesPrevious, getSlope());
  // The step is tied to the run line by its id, which is how removeRunGeomSteps finds it again.
  getGeomStepsForWrite().addGStep(makeOwner<RampRunLengthGStep>(runLine));
}

void Ramp::removeRunGeomSteps(ElementId runLine) {
  if (const auto* step = findRunLineGStep<RampRunLengthGStep>(getGeomSteps(), runLine))
    getGeomStepsForWrite().removeGStep(step->getNumber());
}

// Snaps a point to where a run would use up just the remaining length. The result is ok even if
// nothing was changed; the point then stays as it came.
Err Ramp::constrainedPoint(const CurveElem* runLine, XYZ& point, double tolerance, int end) const {
  const GCurve* curve = runLine ? runLine->getGeomCurve() : nullptr;
  if (!curve || curve->getEndParams().length() < almostZero) return ErrCode::ok;
  const std::optional<CurveProjection> foot = curve->projectPoint(point);
  if (!foot) return ErrCode::ok;
  // An end of 0 or 1 belongs to a run that exists, so its own length is left out of what is drawn.
  // For a higher value all the runs count.
  const double rest = getRemainingRunLength(-1, as<GArc>(curve), end < 2 ? runLine->getId() : invalidElementId);
  for (int i : {0, 1}) {
    // The first candidate is a start measured back from the curve's end, the second an end
    // measured on from its start. The rest is an angle on an arc, so it can be added to the
    // parameters directly. With an end above 1 both are tried and the first within tolerance wins.
    const XYZ candidate = curve->evaluate(i == 0 ? curve->getEndParam(1) - rest : curve->getEndParam(0) + rest);
    if ((end > 1 || i == end) && vecDist(candidate, foot->point) <= tolerance) {
      point = candidate;
      break;
    }
  }
  return ErrCode::ok;
}

AString Ramp::getSketchGRepText() const {
  const AUnits& units = getDocAccess().getDocument()->getAUnits_();
  // The missing length is shown as it is, without the limit on one incline, and goes below 0 when
  // too much is drawn.
  return formatLength(getSketchedRunLength(invalidElementId), units) + " " +
         AString::formatRes({"String_Ascendra_RampLengthCreated", 6015}) + " " +
         formatLength(getMissingRunLength(invalidElementId), units) + " " +
         AString::formatRes({"String_Ascendra_RampLengthRemaining", 6016});
}

// -- Appearance

ElementId Ramp::getCategoryId() const { return TypeKinds::ramp.category; }

ElementId Ramp::convertCategoryId(ElementId categoryId) const {
  constexpr std::pair<ElementId, ElementId> ofStairsAndRamps[] = {
      {StairsCategory::outlines.above, RampCategory::outlinesAboveCut},
      {StairsCategory::supports.below, RampCategory::supports.below},
      {StairsCategory::supports.above, RampCategory::supports.above},
      {StairsCategory::upTexts, RampCategory::upTexts},
      {StairsCategory::downTexts, RampCategory::downTexts},
      {StairsCategory::pathsGoingUp, RampCategory::pathsGoingUp},
      {StairsCategory::pathsGoingDown, RampCategory::pathsGoingDown},
      {StairsCategory::stairs, RampCategory::ramps}};
  // Shared stairs code asks with stairs categories. One that is not in the table is returned
  // unchanged.
  for (const auto& [stairs, ramps] : ofStairsAndRamps)
    if (categoryId == stairs) return ramps;
  return categoryId;
}

ElementId Ramp::getTextFontId() const {
  const RampAttributes* type = getRampAttributes();
  return type ? type->getFontId() : invalidElementId;
}

ElementId Ramp::getTreadMaterialId() const {
  const RampAttributes* type = getRampAttributes();
  return type ? type->getMaterialId() : invalidElementId;
}

// -- What the host asks

Err Ramp::finishOrGetParents(Arr<Atom>* parents) {
  // With a list the call just gathers parents; without one the instances are rebuilt first, and an
  // error there ends it.
  if (const Err err = parents ? ErrCode::ok : regenRampGInsts()) return err;
  return Stairs_Legacy::finishOrGetParents(parents);
}

// The flights, and a hidden instance without a number, which is there even when they cannot be counted.
Err Ramp::regenRampGInsts() {
  // The error is held back so that the hidden instance is attached in either case.
  const Err err = regenStairsGInsts();
  auto hidden = makeOwner<GInstance>(InstanceInfo{getDocument(), Trf(), getStairsSymbolId()});
  hidden->setVisibleType(VisibleType::Hidden);
  getOrCreateAndAddBaseGRep()->attachSubNode(std::move(hidden));
  return err;
}

void Ramp::addTypeParentsOfFinish(Arr<Atom>& parents) const {
  if (const RampAttributes* type = getRampAttributes()) {
    parents.append(type->getTextFontAtom());
    parents.append(type->getTextSizeAtom());
  }
}

const GeomGenerator* Ramp::getBaseGStep() const { return getGeomSteps().find<RampBaseGStep>(); }

bool Ramp::getConstraintStepsForced(const Atom& fired, RegenStepRepository& repository) {
  const RampAttributes* type = getRampAttributes();
  // A change of the type's shape does not force the constraint steps; other changes are left to
  // the base class.
  return !(type && fired == type->getShapeAtom()) && Stairs_Legacy::getConstraintStepsForced(fired, repository);
}

SketchHelper* Ramp::getSketchHelper() { return keepHelper<RampSketchHelper>(); }
MoveHelper* Ramp::getMoveHelper() { return keepHelper<RampMoveHelper>(); }
