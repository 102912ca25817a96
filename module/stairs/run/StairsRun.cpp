/*
 * Keeps the height, end risers, widths and lower extension of a stairs run in step with the stairs
 * it belongs to, and answers questions about its shape from its cell. A new bottom or top passes
 * through moveToRiserLine, which snaps it to a riser line, stores it and marks the change; the
 * caller then keeps the index it answers. Index and elevation thus describe the same end twice,
 * and for a common run the riser count trusts the indices first. A sketched run differs: its
 * layout gives the riser count, and its top follows from that.
 */
#include "stairs/run/StairsRun.h"

#include "Lumora/Annotations.h"
#include "Orbisk/Geometry.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/ADumpContext.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/Warn.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/reference/StairsRunLayoutGStep.h"
#include "stairs/reference/StairsRunRefGStep.h"
#include "stairs/reference/SupportPathGSteps.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/solid/StairsCompMonolithicSupportGStep.h"
#include "stairs/support/StairsSupportType.h"

using EndTypes = StairsComponentLogicJoinEndType;

// The two arrays indexed by enum are entered as MayBeEmpty because a slot stays empty until its
// face or curve loop is acquired. m_isUnderCreation has no entry here, so a new field that must be
// stored needs one of its own.
RUNTIME_CLASS_IMPL(StairsRun, 10, makeADDEntry("m_bottomElevation", &Self::m_bottomElevation),
                   makeADDEntry("m_topElevation", &Self::m_topElevation),
                   makeADDEntry("m_extendBelowBase", &Self::m_extendBelowBase),
                   makeADDEntry("m_extendBelowTreadBase", &Self::m_extendBelowTreadBase),
                   makeADDEntry("m_actualRunWidth", &Self::m_actualRunWidth),
                   makeADDEntry("m_leftStringerWidth", &Self::m_leftStringerWidth),
                   makeADDEntry("m_rightStringerWidth", &Self::m_rightStringerWidth),
                   makeADDEntry("m_topRiserIndex", &Self::m_topRiserIndex, Measure::Count),
                   makeADDEntry("m_centerMarkVisible", &Self::m_centerMarkVisible),
                   makeADDEntry("m_beginWithRiser", &Self::m_beginWithRiser),
                   makeADDEntry("m_endWithRiser", &Self::m_endWithRiser),
                   makeADDEntry("m_leftRefFaces", &Self::m_leftRefFaces),
                   makeADDEntry("m_rightRefFaces", &Self::m_rightRefFaces),
                   makeADDEntry("m_oRefFaceArr", &Self::m_oRefFaceArr, Slots::MayBeEmpty),
                   makeADDEntry("m_oRefCurvesArr", &Self::m_oRefCurvesArr, Slots::MayBeEmpty),
                   makeADDEntry("m_orderedRisers", &Self::m_orderedRisers),
                   makeADDEntry("m_orderedNosingFront", &Self::m_orderedNosingFront),
                   makeADDEntry("m_oGeom4TreadFaces", &Self::m_oGeom4TreadFaces),
                   makeADDEntry("m_oGeoms2CutFloor", &Self::m_oGeoms2CutFloor),
                   makeADDEntry("m_oCurveForSnapping", &Self::m_oCurveForSnapping),
                   makeADDEntry("m_oStartRiser", &Self::m_oStartRiser), makeADDEntry("m_oEndRiser", &Self::m_oEndRiser),
                   makeADDEntry("m_oPoints", &Self::m_oPoints),
                   makeADDEntry("m_oIntermediateSupportPathCurveLoops", &Self::m_oIntermediateSupportPathCurveLoops))

StairsRun::StairsRun() {
  // Count is the last enumerator, so there is one slot for each kind, 7 faces and 12 curve loops.
  // A kind added before Count gets its slot here without further change, but shifts the index of
  // the kinds after it.
  m_oRefFaceArr.resize(static_cast<std::size_t>(RefFaceType::Count));
  m_oRefCurvesArr.resize(static_cast<std::size_t>(RefCurveType::Count));
}

StairsRun::StairsRun(const ControlledDocAccess& access, ElementId stairsId) : StairsRunAndLanding(access, stairsId) {
  m_oRefFaceArr.resize(static_cast<std::size_t>(RefFaceType::Count));
  m_oRefCurvesArr.resize(static_cast<std::size_t>(RefCurveType::Count));
  // The geometry steps are added on this path alone; the default constructor leaves the list as it
  // is.
  if (stairsId.isValid())
    addGeomSteps();
  else
    warn("Run exists without host!");
}

StairsRun::~StairsRun() = default;

// The one place where a new run gets its geometry steps: monolithic support, layout, reference faces, support paths and
// paths of intermediate supports, in this order.
void StairsRun::addGeomSteps() {
  GeomStepList& steps = getGeomStepsForWrite();
  steps.addGStep(makeOwner<StairsCompMonolithicSupportGStep>());
  steps.addGStep(makeOwner<StairsRunLayoutGStep>());
  steps.addGStep(makeOwner<StairsRunRefGStep>());
  steps.addGStep(makeOwner<StairsRunSupportPathGStep>());
  steps.addGStep(makeOwner<StairsRunIntermediateSupportPathGStep>());
}

// -- Shape

const StairsRunCellBase* StairsRun::getStairsRunCell() const { return getCell<StairsRunCellBase>(); }
// The lookup is shared with the const form. Nothing is marked as changed here, so whoever writes
// through the pointer relies on the cell to announce it.
StairsRunCellBase* StairsRun::getStairsRunCellFW() { return const_cast<StairsRunCellBase*>(getStairsRunCell()); }
const StairsCommonRunCell* StairsRun::getCommonRunCell() const { return as<StairsCommonRunCell>(getStairsRunCell()); }
StairsCommonRunCell* StairsRun::getCommonRunCellFW() { return const_cast<StairsCommonRunCell*>(getCommonRunCell()); }

const StairsSpiralRunCell* StairsRun::getSpiralRunCell() const { return as<StairsSpiralRunCell>(getStairsRunCell()); }
StairsSpiralRunCell* StairsRun::getSpiralRunCellFW() { return as<StairsSpiralRunCell>(getStairsRunCellFW()); }
const StairsWinderRunCell* StairsRun::getWinderRunCell() const { return as<StairsWinderRunCell>(getStairsRunCell()); }
StairsWinderRunCell* StairsRun::getWinderRunCellFW() { return as<StairsWinderRunCell>(getStairsRunCellFW()); }
const StairsSketchedRunCell* StairsRun::getSketchedRunCell() const {
  return as<StairsSketchedRunCell>(getStairsRunCell());
}
StairsSketchedRunCell* StairsRun::getSketchedRunCellFW() { return as<StairsSketchedRunCell>(getStairsRunCellFW()); }

// True when there was a cell to remove. Until a new one is added getRunType answers Invalid, and
// the run counts as neither common nor sketched.
bool StairsRun::removeRunCell() { return static_cast<bool>(removeCell(StairsRunCellBase::getUniqueCellClassStatic())); }

// The other questions about the kind of run rest on this answer, so a run without a cell gets
// false from each of them instead of failing.
InternalRunType::Enum StairsRun::getRunType() const {
  const StairsRunCellBase* cell = getStairsRunCell();
  return cell ? cell->getRunType() : InternalRunType::Invalid;
}

bool StairsRun::isCommonRun() const {
  const InternalRunType::Enum type = getRunType();
  return type == InternalRunType::Winder || type == InternalRunType::Straight || type == InternalRunType::Spiral;
}

bool StairsRun::isWinderRun(bool* isLShaped) const {
  // Set before the early return, so the caller has a defined value even when the run is no winder.
  if (isLShaped) *isLShaped = false;
  if (getRunType() != InternalRunType::Winder) return false;
  if (const StairsCommonRunCell* cell = getCommonRunCell(); cell && isLShaped) {
    const int numLegs = cell->getBasePath().count();
    *isLShaped = numLegs == 2;
    // Two legs make an L and three do not. Another count draws a warning, yet the run still counts
    // as a winder that is not L-shaped.
    if (numLegs != 2 && numLegs != 3) warn("Unexpected number of curves in base path");
  }
  return true;
}

ElementId StairsRun::getSketchId() const {
  const StairsRunCellBase* cell = getStairsRunCell();
  return cell ? cell->getSketchId() : invalidElementId;
}

void StairsRun::setSketchId(ElementId id) {
  // A winder keeps its own cell and just notes the sketch. For another kind the cell itself is
  // replaced, so pointers to the old cell must not be used after this call.
  if (isWinderRun())
    getStairsRunCellFW()->setSketchId(id);
  else
    convertToSketchRun(id, true);
}

StairsRun::Justification StairsRun::getLocationLineJustification_() const {
  const StairsCommonRunCell* cell = getCommonRunCell();
  return cell ? cell->getLocationPathJustification() : StairsRunLocationPathJustification::Center;
}

// -- Type. It is always that of the stairs' runs.

ElementId StairsRun::getTypeId_() const { return getRunTypeIdFromStairsType(); }
bool StairsRun::isValidTypeImpl(const ARuntimeClass* type) const { return StairsRunType::stairsRunSymbolTest(type); }

const StairsRunType* StairsRun::getStairsRunType() const {
  const auto* type = getOther<StairsRunType>(getTypeId());
  // Callers have to be ready for null; the warning does not stop them.
  return type ? type : warnAnd<const StairsRunType*>("stairs run type is gone?", nullptr);
}

ElementId StairsRun::getFillerMaterialId() const {
  const auto* type = getOther<StairsRunType>(getTypeId());
  return type ? type->getRunMaterialId() : warnAnd("No run type.", invalidElementId);
}

// -- Elevations

static double bottomOfStairs(const StairsRun& run) {
  // Without stairs the base is 0, and relative heights then equal the absolute elevations.
  const StairsElement* stairs = run.getStairs();
  return stairs ? stairs->getStairsBottomElevation() : 0;
}

double StairsRun::getTopElevation() const {
  // For a sketched run the stored top is not read. With the bottom at 3 and 10 risers of 0.5 the
  // top is 8, whatever m_topElevation holds.
  return isSketchedRun() ? m_bottomElevation + getActualNumberOfRisers() * getActualRiserHeight() : m_topElevation;
}

double StairsRun::getRelativeBottomElevation() const { return m_bottomElevation - bottomOfStairs(*this); }
double StairsRun::getRelativeTopElevation() const { return getTopElevation() - bottomOfStairs(*this); }

void StairsRun::setRelativeBottomElevation(double height) { setBottomElevation(bottomOfStairs(*this) + height); }
// Goes through giveTopElevation, unlike the bottom, so that a top given by the user also reaches
// what is joined above.
void StairsRun::setRelativeTopElevation(double height) { giveTopElevation(bottomOfStairs(*this) + height); }

void StairsRun::setBottomElevation(double elevation) {
  // moveToRiserLine writes the elevation through the reference; the index it returns has to be
  // stored as well, or the two would disagree.
  setBaseRiserIndex(moveToRiserLine(false, elevation, m_bottomElevation, getBaseRiserIndex()));
}

void StairsRun::setTopElevation(double elevation) {
  // The elevation that was passed in is dropped here, so for a sketched run this call merely
  // brings the stored top and its index up to date.
  if (isSketchedRun()) elevation = getTopElevation();  // above the bottom by as many risers as were drawn
  setTopRiserIndex(moveToRiserLine(true, elevation, m_topElevation, m_topRiserIndex));
}

void StairsRun::giveTopElevation(double elevation) {
  const int oldIndex = m_topRiserIndex;
  setTopElevation(elevation);
  // The mark depends on the index, not the elevation: a value that snaps back to the same riser
  // line leaves the neighbours alone.
  if (m_topRiserIndex != oldIndex) markAtomTouched(StairsComponentAtom::givenTop);
}

void StairsRun::shiftBottom(int index) {
  // The index is set first. moveToRiserLine then finds the old index equal to the new one and
  // marks the elevation parameter but not riserIndex, which would report a move of the run's end.
  setBaseRiserIndex(index);
  setBottomElevation(getElevationOfRiserLine(index));
}

void StairsRun::shiftTop(int index) {
  // Same order as in shiftBottom, for the same reason. For a sketched run setTopElevation then
  // takes the elevation from the layout, so the index has to agree with the risers drawn.
  setTopRiserIndex(index);
  setTopElevation(getElevationOfRiserLine(index));
}

int StairsRun::moveToRiserLine(bool isTop, double elevation, double& stored, int oldIndex) {
  const StairsElement* stairs = getStairs();
  // Without stairs there are no riser lines: nothing is stored or marked, and the caller writes
  // back the index it had.
  if (!stairs) return oldIndex;
  const int index = RiserCount::nearest(elevation - stairs->getStairsBottomElevation(), stairs->getActualRiserHeight());
  // Both must agree. The index alone is not enough: after a change of riser height the line keeps
  // its number while the stored elevation no longer lies on it.
  if (index == oldIndex && doublesAlmostEqual(elevation, stored)) return index;
  preTouchElement();
  // The elevation of the line is stored, not the one asked for, which keeps the ends on riser
  // lines.
  stored = getElevationOfRiserLine(index);
  markAtomTouched(AtomKind::parameter, isTop ? RunParameter::topElevation : RunParameter::bottomElevation);
  if (index != oldIndex) markAtomTouched(StairsComponentAtom::riserIndex, isTop);
  return index;
}

double StairsRun::getActualHeight() const {
  // The inverse of getActualNumberOfTreads, applied to the treads of the layout. Ten treads make
  // 11 risers with a riser at both ends, 10 with one at a single end and 9 with none. No treads
  // and no end risers would give -1, hence the test below.
  const int numRisers = getNumberOfTreads() + m_beginWithRiser - !m_endWithRiser;
  return numRisers < 0 ? warnAnd("something wrong with the stairs tread", 0.) : numRisers * getActualRiserHeight();
}

// Two, one or no risers, as the flags say; the flags count as 0 or 1.
double StairsRun::getMinimalHeight() const { return (m_beginWithRiser + m_endWithRiser) * getActualRiserHeight(); }

// -- Treads and risers

double StairsRun::getActualRiserHeight() const {
  const StairsElement* stairs = getStairs();
  return stairs ? stairs->getActualRiserHeight() : 0;
}

double StairsRun::getActualTreadDepth() const {
  const StairsElement* stairs = getStairs();
  return stairs ? stairs->getActualTreadDepth() : 0;
}

int StairsRun::getActualNumberOfRisers() const {
  // The layout counts a line at each end even where the run has no riser there, so those are taken
  // off: 12 lines without an end riser are 11 risers.
  if (isSketchedRun()) return getCompatibleCrvInfo().numRisers() - !m_beginWithRiser - !m_endWithRiser;
  // The elevations may not have followed the riser lines yet.
  if (m_topRiserIndex != -1 && getBaseRiserIndex() != -1) return m_topRiserIndex - getBaseRiserIndex();
  // Reached while one of the indices is still -1, that is, not set.
  return RiserCount::nearest(m_topElevation - m_bottomElevation, getActualRiserHeight());
}

int StairsRun::getActualNumberOfTreads() const {
  // With a riser at both ends there is one tread fewer than risers, with one at a single end as
  // many, and with none one more: 11 risers carry 10, 11 or 12 treads.
  return getActualNumberOfRisers() - m_endWithRiser + !m_beginWithRiser;
}

void StairsRun::setBeginWithRiser(bool on) { setWithRiser(m_beginWithRiser, on, RunParameter::beginWithRiser); }
void StairsRun::setEndWithRiser(bool on) { setWithRiser(m_endWithRiser, on, RunParameter::endWithRiser); }

void StairsRun::setWithRiser(bool& flag, bool on, std::int64_t parameter) {
  // An unchanged flag must not get further, since the top would be moved by a riser again.
  if (on == flag) return;
  catchUp(*this);
  changeField(flag, on);
  // Dummy and transient runs take the flag but keep their top.
  if (!isDummy() && !isTransient()) {
    // Moving the top by one riser keeps the treads of a common run. From 11 risers and 10 treads,
    // dropping either end riser leaves 10 risers, and getActualNumberOfTreads still answers 10.
    // The top is worked out from the elevation while its index is not set.
    const int oldTop = m_topRiserIndex != -1 ? m_topRiserIndex
                                             : RiserCount::nearest(getRelativeTopElevation(), getActualRiserHeight());
    // The layout of a sketched run counts the riser already.
    shiftTop(isSketchedRun() ? getBaseRiserIndex() + getActualNumberOfRisers() : oldTop + (on ? 1 : -1));
  }
  markAtomTouched(AtomKind::parameter, parameter);
}

// -- Below the base

bool StairsRun::canExtendBelowBase() const { return !getLogicJoinInfo().findAtEnd(EndTypes::ET_RunStart); }

double StairsRun::getExtendBelowRiserBase() const {
  return canExtendBelowBase() && m_beginWithRiser ? m_extendBelowBase : 0;
}

double StairsRun::getExtendBelowTreadBase() const {
  // The riser length and the tread length exclude each other; the one that does not apply reads as
  // 0 but stays stored for when the flag changes back.
  if (m_beginWithRiser) return 0;
  if (canExtendBelowBase()) return m_extendBelowTreadBase;
  // In a multistory stairs the run reaches down to the underside of its landing.
  const StairsLanding* landing =
      MultistoryStairsMembership::isAMember(this) ? getLogicJoinedLanding(EndTypes::ET_RunStart) : nullptr;
  // Lengths that lead downwards are negative: a landing 0.5 thick gives -0.5. Outside a multistory
  // stairs a joined run has no extension.
  return landing ? -landing->getThickness() : 0;
}

void StairsRun::setExtendBelowRiserBase(double length) {
  setField(m_extendBelowBase, length, AtomKind::parameter, RunParameter::extendBelowRiserBase);
}
void StairsRun::setExtendBelowTreadBase(double length) {
  setField(m_extendBelowTreadBase, length, AtomKind::parameter, RunParameter::extendBelowTreadBase);
}
void StairsRun::setExtendBelowBase(double length) {
  // Chooses by the present start of the run. The two setters above write their field without
  // asking whether it applies, so the caller has to test that.
  m_beginWithRiser ? setExtendBelowRiserBase(length) : setExtendBelowTreadBase(length);
}

// -- Tests of new values

bool StairsRun::validMinHeightForBaseElev(double height) const {
  // The stored top stays where it is while the base moves. With the top at 6 and a minimal height
  // of 1 the base must lie below 5; 5 itself is refused, as the run has to be higher than its end
  // risers.
  return !isCommonRun() || getRelativeTopElevation() > getMinimalHeight() + height + almostZero;
}
bool StairsRun::validMinHeightForTopElev(double height) const {
  return !isCommonRun() || height > getRelativeBottomElevation() + getMinimalHeight() + almostZero;
}

// These two compare heights above the bottom of the stairs, the others elevations.
bool StairsRun::validCutPlaneForBaseElev(double height) const {
  // Moving the base of a sketched run carries the top along, so the new top is the new base plus
  // the present height. The top of a common run does not depend on its base, and there is nothing
  // to test.
  return isCommonRun() || getRunHeight() + height - almostZero > getBottomCutPlaneOffset();
}
bool StairsRun::validCutPlaneForTopElev(double height) const { return height - almostZero > getBottomCutPlaneOffset(); }
bool StairsRun::validCutPlaneForExtendBelowBase(double length) const {
  // Tests with the length that is proposed, whereas validateCutPlanePos tests the run as it
  // stands.
  return getTopElevation() - almostZero > getCutPlaneElev(length);
}
bool StairsRun::validateCutPlanePos() const { return getTopElevation() - almostZero > getCutPlaneElev(); }

// -- Widths

void StairsRun::setActualRunWidth(double width) {
  // A width of zero or less is passed over without a word and the old one stays. Whether the cell
  // can be laid out that wide is not asked here; checksRunWidth does that.
  if (width > almostZero) setField(m_actualRunWidth, width, AtomKind::parameter, RunParameter::actualRunWidth);
}

bool StairsRun::checksRunWidth(double width) const {
  // A run without a common cell, such as a sketched one, has to pass the tolerance alone.
  return width >= vertexTolerance && (!getCommonRunCell() || getCommonRunCell()->isValidRunWidth(width));
}

double StairsRun::getStringerWidthFromStairsType(bool left) const {
  const StairsType* type = getStairsType();
  if (!type) return warnAnd("Fail to get stairs types", 0.);
  // Another support style takes no width from the run, so this 0 is a regular answer. The other
  // zeros here stand for a missing type and come with a warning.
  if ((left ? type->getLeftSupportStyle() : type->getRightSupportStyle()) != StairsSupportStyle::Stringer) return 0;
  const auto* support =
      getOther<StairsSupportType>(left ? type->getLeftSideSupportTypeId() : type->getRightSideSupportTypeId());
  return support
             ? support->getWidth()
             : warnAnd(left ? "Fail to get run left side support type" : "Fail to get run right side support type", 0.);
}

void StairsRun::syncStringerWidth() {
  // The run works with its own copies of these widths, so a change of the stairs type shows in
  // getLeftStringerWidth and getRightStringerWidth only after this call.
  changeField(m_leftStringerWidth, getLeftStringerWidthFromStairsType());
  changeField(m_rightStringerWidth, getRightStringerWidthFromStairsType());
}

void StairsRun::setCenterMarkVisible(bool on) {
  setField(m_centerMarkVisible, on, AtomKind::parameter, RunParameter::centerMarkVisible);
}

// -- Service of the module

bool DLLAccess_AscendraDBImpl::isStairsRun(const Element* element) const { return as<StairsRun>(element) != nullptr; }

// -- Diagnosis

static void dumpHelix(const GCylindricalHelix& helix) {
  XYZ x, y, axis, base;
  helix.getVecs(x, y, axis, base);
  const auto show = [](const char* name, const XYZ& v) {
    return AString::format("%s = {%3f, %3f, %3f};\n", name, v.x, v.y, v.z);
  };
  // The helix keeps its rise per radian, so it is multiplied by a full turn to print the pitch:
  // 0.5 is shown as about 3.14. Its sign tells the handedness, positive being right-handed.
  warn(AString::format("%s %s %s %s %s %s %s", AString::format("pitch = %3f;\n", helix.getPitchOver2PI() * twoPi),
                       AString::format("RightHanded = %s;\n", helix.getPitchOver2PI() > 0 ? "Yes" : "No"),
                       AString::format("End0 = %3f, End1 = %3f; \n", helix.getEndParam(0), helix.getEndParam(1)),
                       show("xVec", x), show("yVec", y), show("zVec", axis), show("bVec", base)),
       5);
}

void StairsRun::dump(ADumpContext& context) const {
  context.print("\n-------------------------------------------------\n");
  StairsRunAndLanding::dump(context);
  context.print("Base height: %f\n", m_bottomElevation);
  // The stored field, which for a sketched run may differ from what getTopElevation works out.
  context.print("Top height: %f\n", m_topElevation);
  context.print("Extend below riser base: %f\n", m_extendBelowBase);
  context.print("Extend below tread base: %f\n", m_extendBelowTreadBase);
  context.print("Actual run width: %f\n", m_actualRunWidth);
  context.print("Center mark visible: %d\n", m_centerMarkVisible);
  context.print("Begin with riser: %d\n", m_beginWithRiser);
  context.print("End with riser: %d\n", m_endWithRiser);
  // The helices are found in the base path of a spiral run. Past this line the common cell is
  // known to exist, because a spiral cell is one, so it is used without a test for null.
  if (!isSpiralRun()) return;
  for (const Owner<GCurve>& curve : getCommonRunCell()->getBasePath())
    if (const auto* helix = as<GCylindricalHelix>(curve.get())) dumpHelix(*helix);
}
