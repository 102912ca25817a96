// What a run tells of its supports, and of the curves along which its treads and risers are numbered. The run's
// geometry steps name these curves by histories.
#include "Lumora/Pick.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/GeomStep.h"
#include "curves/CurveHistTypes.h"
#include "frame/Warn.h"
#include "stairs/editing/Handles.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/reference/StairsRunLayoutGStep.h"
#include "stairs/reference/SupportPathGSteps.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunCellBase.h"
#include "stairs/support/StairsSupport.h"

using Options = StairsNumberSystemReferenceOption;

// Asks the run's geometry steps in their order and returns the first that has a history of this
// type for the curve tag. The history may be read only when the result is not null.
static const GeomStep* findStepOfCurve(const StairsRun& run, int tag, int historyType, CurveHist& history) {
  for (const auto& step : run.getGeomSteps().all())
    if (step->getCurveHistForIdAndType(tag, historyType, history) == ErrCode::ok) return step.get();
  return nullptr;
}

// -- Supports

int StairsRun::getIntermediateSupportNumber() const {
  const StairsType* type = getStairsType();
  return type ? type->getNumberOfIntermediateSupports() : 0;
}

Arr<StairsSupportGeomRef> StairsRun::getAllIntermediateSupportGeomRefs() const {
  return makeSupportGeomRefs(m_oIntermediateSupportPathCurveLoops);
}

// Side 2 stands for every index from 2 up, because the index is capped before it is compared: a
// support with index 4 is found for side 2, and asking for side 3 finds nothing. Ids that do not
// lead to a support are skipped.
Arr<ElementId> StairsRun::getSupportsOfSide(int side) const {
  Arr<ElementId> ids;
  for (const ElementId id : getStringerArr())
    if (const auto* support = getOther<StairsSupport>(id);
        support && std::min(support->getSideIdxFromUserPerspective(), 2) == side)
      ids.append(id);
  return ids;
}

// A boundary support path keeps the tag of its boundary curve in the history, which still has to
// be turned into 0 for left or 1 for right. A middle path keeps its index there directly. A tag
// that neither kind of path knows gives no value.
std::optional<int> StairsRun::getSupportSideIndex(int tag) const {
  CurveHist history;
  if (findStepOfCurve(*this, tag, CurveHistType::runSupportPath, history))
    return getSideIdxFromBdryCrvTag(history.first);
  if (findStepOfCurve(*this, tag, CurveHistType::middleSupportPath, history)) return history.first;
  return {};
}

// A nonzero end asks for the following curve and zero for the preceding one. Paths are not treated
// as closed: in a path of three curves the last has i = 2, so its next would be 3, the count, and
// the answer is -1. An unknown tag also gives -1.
int StairsRun::getAdjacentSupportGeomRefTag(int tag, int end) const {
  if (tag < 0) return warnAnd("Invalid input.", -1);
  for (const auto* paths : {&getAllSupportPathCurveLoops(), &getAllIntermediateSupportPathCurveLoops()})
    for (const Owner<CurveLoop>& path : *paths)
      for (int i = 0; i < path->numCurves(); ++i)
        if (static_cast<int>(path->getCurve(i)->getId()) == tag) {
          const int next = end ? i + 1 : i - 1;
          return next < 0 || next == path->numCurves() ? -1 : static_cast<int>(path->getCurve(next)->getId());
        }
  return -1;
}

ElementId StairsRun::findSketchLine(int tag) const {
  if (!isSketchedRun()) return invalidElementId;
  CurveHist history;
  if (!findStepOfCurve(*this, tag, CurveHistType::runSupportPath, history))
    return warnAnd("Cannot find history for curve tag.", invalidElementId);
  // The paths count in walking order, a chain from where it was drawn.
  const int side = getSideIdxFromBdryCrvTag(history.first);
  // When the boundary was drawn downstairs, the walking index is counted back from the last curve.
  // With four curves last is 3, so walking index 1 means drawn curve 2; drawn upstairs, it stays
  // 1.
  const int last = (side == 0 ? getLeftBdry() : getRightBdry()).count() - 1;
  const bool goesUp = getCompatibleCrvInfo().doesBoundaryGoUpstairs(side == 0);
  ElementId line;
  getBoundaryCurveElemId(side, goesUp ? history.second : last - history.second, &line);
  return line;
}

// Only sketched runs can have overrides, so for other runs this answers ok and leaves both outputs
// as the caller set them.
Err StairsRun::getSupportPathCrvOverride_(int tag, int* slopeType, double* shift) const {
  if (tag < 0) return warnAnd("Invalid input.", ErrCode::badArgument);
  if (!isSketchedRun()) return ErrCode::ok;
  const ElementId line = findSketchLine(tag);
  if (!line.isValid()) return ErrCode::failed;
  double height = 0;
  // The shift may be null, and then a local takes the value. A line without an override answers
  // missing, which counts as success here.
  const Err err = getStairsRunCell()->getStringerCurveOverride(line, slopeType, shift ? shift : &height);
  return err == ErrCode::ok || err == ErrCode::missing ? ErrCode::ok : ErrCode::failed;
}

// -- Numbers of treads and risers

int StairsRun::getNumberSystemReferenceCurveTag(Options::Enum referenceOption) const {
  checks(FUNCTION_ID).inEnum<Options>(referenceOption, "referenceOption");
  // By option.
  constexpr RefCurveType loops[] = {RefCurveType::RunPath3D, RefCurveType::LeftBoundary3D,
                                    RefCurveType::RightBoundary3D, RefCurveType::LeftQuarter3D,
                                    RefCurveType::RightQuarter3D};
  // The table is indexed by the option's value, so its order has to follow the enumeration.
  // findNumberSystemReferenceOption makes the reverse mapping and has to change along with it.
  const CurveLoop* loop = getRefCurveLoop(loops[referenceOption]);
  const GCurve* first = loop ? loop->first() : nullptr;
  return first ? static_cast<int>(first->getId()) : -1;
}

Owner<Pick> StairsRun::getNumberSystemReference(Options::Enum referenceOption) const {
  checks(FUNCTION_ID).inEnum<Options>(referenceOption, "referenceOption");
  auto pick = makeOwner<Pick>(getId());
  // Without a curve for the option the tag is -1, and findNumberSystemReferenceOption gives no
  // option for negative tags.
  pick->pushTag(getNumberSystemReferenceCurveTag(referenceOption));
  return pick;
}

// The first number of the history tells the kind of curve. For boundary and quarter curves the
// second is a boundary curve tag, from which the side follows; the centre path needs no side.
std::optional<Options::Enum> StairsRun::findNumberSystemReferenceOption(int tag) const {
  using Kind = StairsRunLayoutGStep::Kind;
  CurveHist history;
  const auto* step = getGeomSteps().find<StairsRunLayoutGStep>();  // others use the same type for edges of faces
  if (tag < 0 || !step || step->getCurveHistForIdAndType(tag, CurveHistType::reference, history) != ErrCode::ok)
    return {};
  if (history.first == Kind::RunPath3D) return Options::Center;
  if (history.first != Kind::Boundary3D && history.first != Kind::Quarter3D) return {};
  const bool isLeft = getSideIdxFromBdryCrvTag(history.second) == 0;
  if (history.first == Kind::Boundary3D) return isLeft ? Options::Left : Options::Right;
  return isLeft ? Options::LeftQuarter : Options::RightQuarter;
}

bool StairsRun::isValidStairsNumberSystemReferenceTag(int tag) const {
  return findNumberSystemReferenceOption(tag).has_value();
}

// The same lookup feeds the check and the result, so the option is dereferenced only behind the
// check.
Options::Enum StairsRun::getStairsNumberSystemReferenceOptionFromTag(int tag) const {
  const auto option = findNumberSystemReferenceOption(tag);
  checks(FUNCTION_ID).that(option.has_value(), "tag", "The tag is not valid for stairs run number system");
  return *option;
}

bool StairsRun::isValidStairsNumberSystemReference(const Pick& reference) const {
  // The element is compared before the tag, since a tag has meaning only within its own run.
  return reference.last() && reference.last()->getElementId() == getId() &&
         isValidStairsNumberSystemReferenceTag(getPickedTag(&reference));
}

Options::Enum StairsRun::getNumberSystemReferenceOption(const Pick& reference) const {
  checks(FUNCTION_ID)
      .that(isValidStairsNumberSystemReference(reference), "reference",
            "The reference is not valid for stairs run number system");
  return *findNumberSystemReferenceOption(getPickedTag(&reference));
}

// Tags of copies wrap around: the graphics tag of a component times the factor is more than an int holds.
std::optional<std::uint32_t> StairsRun::getTagShiftOnLevel(ElementId level) const {
  const auto* stairs = getOther<StairsElement>(getStairsId());
  if (!stairs) return warnAnd("Where is the stairs?", std::nullopt);
  const int tag = stairs->getComponentGInstanceTag(stairs->getGTagOfInstanceOnLevel(level), getId());
  // The product is taken unsigned because overflow of a signed int is undefined. A graphics tag of
  // 5000000 gives 5000000000, which wraps to 705032704.
  return static_cast<std::uint32_t>(tag) * 1000u;
}
int StairsRun::computeNumberSystemReferenceLineTagOnLevel(int tag, ElementId level) const {
  const auto shift = getTagShiftOnLevel(level);
  return shift ? static_cast<int>(*shift + static_cast<std::uint32_t>(tag)) : -1;
}
// Undoes computeNumberSystemReferenceLineTagOnLevel exactly, even after wrapping, as both work
// modulo 2^32. With a shift of 705032704, tag 7 becomes 705032711 and comes back as 7. Without the
// stairs both answer -1.
int StairsRun::computeOriginalNumberSystemReferenceLineTag(int tag, ElementId level) const {
  const auto shift = getTagShiftOnLevel(level);
  return shift ? static_cast<int>(static_cast<std::uint32_t>(tag) - *shift) : -1;
}

// -- Sides

int StairsRun::getSideIdxFromBdryCrvTag(int tag) const {
  // Whatever is not a left boundary curve counts as right. Mirroring is passed on, so the sides
  // are those of the run as it now stands.
  return getCompatibleCrvInfo().isLeftBdryCrv(static_cast<CurveId>(tag), getIsMirrored()) ? 0 : 1;
}
int StairsRun::getComputedBdryCrvTag(int side, int segment) const {
  return getCompatibleCrvInfo().getComputedBdryCrvTag(side, segment, getIsMirrored());
}

const GeomStep* StairsRun::getIntermediateSupportPathGStep() const {
  return getGeomSteps().find<StairsRunIntermediateSupportPathGStep>();
}
