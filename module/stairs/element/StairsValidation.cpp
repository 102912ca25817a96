#include "stairs/element/StairsValidation.h"

#include "Lumora/CurveTools.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "frame/AscendraFailures.h"
#include "frame/ModuleEntry.h"
#include "layout/SketchRecognition.h"
#include "layout/SketchedStairsCurveData.h"
#include "layout/StairsPathCheck.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/run/StairsRun.h"

namespace {

using Justification = StairsRunLocationPathJustification;

const StairsRun* findRun(const ADocument* document, ElementId id) {
  return document ? document->get<StairsRun>(id) : nullptr;
}

const StairsElement* findStairs(const ADocument* document, ElementId id) {
  return document ? document->get<StairsElement>(id) : nullptr;
}

const StairsElement* stairsOf(const StairsRun& run) { return run.getOther<StairsElement>(run.getStairsId()); }

bool isAboveBottom(const StairsElement* stairs, double elevation) {
  return stairs && StairsValidation::validRelativeBaseElev(elevation - stairs->getStairsBottomElevation());
}

bool hasRoomForSpiral(const StairsElement* stairs, double pathRadius, bool clockwise, Justification::Enum side) {
  const auto* type = stairs ? stairs->getOther<StairsType>(stairs->getTypeId()) : nullptr;
  if (!type) return false;
  const double width = type->getMinRunWidth();
  // A path on the side of the centre has the base line half a run further out.
  const double outwards = side == Justification::Left ? 1 : side == Justification::Right ? -1 : 0;
  const double baseLineRadius = pathRadius + (clockwise ? -outwards : outwards) * width / 2;
  return baseLineRadius > width / 4 + almostZero;
}

}  // namespace

// -- Kinds of elements

bool StairsValidation::isAStairs(const ADocument* document, ElementId stairsId) {
  checks(FUNCTION_ID).notNull(document, "document");
  return isAStairs_(document, stairsId);
}
bool StairsValidation::isAStairs_(const ADocument* document, ElementId stairsId) {
  return findStairs(document, stairsId) != nullptr;
}

bool StairsValidation::isAStairsRun(const ADocument* document, ElementId runId) {
  checks(FUNCTION_ID).notNull(document, "document");
  return isAStairsRun_(document, runId);
}
bool StairsValidation::isAStairsRun_(const ADocument* document, ElementId runId) {
  return findRun(document, runId) != nullptr;
}

bool StairsValidation::isElementValid(const Element* cdaElement, ElementId id) {
  checks(FUNCTION_ID).notNull(cdaElement, "cdaElement");
  return cdaElement->getOtherElement(id) != nullptr;
}

bool StairsValidation::isElementValidAllowNone(const Element* cdaElement, ElementId id) {
  checks(FUNCTION_ID).notNull(cdaElement, "cdaElement");
  return id == invalidElementId || isElementValid(cdaElement, id);
}

bool StairsValidation::doesStairsHaveValidLandingType(const ADocument* document, ElementId stairsId) {
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .ofKind(isAStairs_(document, stairsId), "stairsId", "stairs element");
  return StairsUtils::getStairsLandingTypeId(document, stairsId).isValid();
}

bool StairsValidation::isProperRunPair(const ADocument* document, ElementId firstRunId, ElementId secondRunId) {
  checks(FUNCTION_ID).notNull(document, "document");
  const StairsRun* first = findRun(document, firstRunId);
  const StairsRun* second = findRun(document, secondRunId);
  if (!first || !second) return false;
  const StairsElement* firstStairs = stairsOf(*first);
  const StairsElement* secondStairs = stairsOf(*second);
  return firstStairs && secondStairs && firstStairs->getTypeId() == secondStairs->getTypeId() &&
         (firstStairs == secondStairs || StairsUtils::allowLevelLandingCreation());
}

// -- Lines and elevations

bool StairsValidation::isBoundLine(const GLine* line) {
  checks(FUNCTION_ID).notNull(line, "line");
  return line->isBound() && line->isValid();
}

bool StairsValidation::isValidLineForLocationPath(const GLine* line) {
  checks(FUNCTION_ID).notNull(line, "line");
  return isBoundLine(line) && doublesAlmostEqual(line->getEnd(0).z, line->getEnd(1).z) &&
         line->approxLength() > almostZero && DoubleValidation::isLength_(line->approxLength());
}

bool StairsValidation::isValidLocationPath(const ADocument* document, ElementId stairsId, const GLine* line) {
  checks(FUNCTION_ID).notNull(document, "document").notNull(line, "line");
  return isValidLineForLocationPath(line) && isValidRunElevation(document, stairsId, line->getEnd(0).z);
}

bool StairsValidation::isValidLocationPath(const StairsRun* stairsRun, const GLine* line) {
  checks(FUNCTION_ID).notNull(stairsRun, "stairsRun").notNull(line, "line");
  return isValidLineForLocationPath(line) && isValidRunElevation(stairsRun, line->getEnd(0).z);
}

bool StairsValidation::isValidRunElevation(const ADocument* document, ElementId stairsId, double elevation) {
  checks(FUNCTION_ID).notNull(document, "document");
  return isAboveBottom(findStairs(document, stairsId), elevation);
}

bool StairsValidation::isValidRunElevation(const StairsRun* stairsRun, double elevation) {
  checks(FUNCTION_ID).notNull(stairsRun, "stairsRun");
  return isAboveBottom(stairsOf(*stairsRun), elevation);
}

// With the switch on a run may lie lower in the layout; what callers ask for must still be a length.
bool StairsValidation::validRelativeBaseElev(double value) {
  if (!DebugModes::ECO_AllowRunBottomLowerStairsBottom.isOn() && value < -almostZero) return false;
  return DoubleValidation::isNonnegativeLength_(value);
}

// -- Spirals

bool StairsValidation::isValidSpiralCenter(const ADocument* document, ElementId stairsId, const XYZ& center) {
  checks(FUNCTION_ID).notNull(document, "document");
  return isValidRunElevation(document, stairsId, center.z);
}

bool StairsValidation::isValidSpiralCenter(const StairsRun* stairsRun, const XYZ& center) {
  checks(FUNCTION_ID).notNull(stairsRun, "stairsRun");
  return isValidRunElevation(stairsRun, center.z);
}

bool StairsValidation::isValidSpiralRadius(const ADocument* document, ElementId stairsId, double radius, bool clockwise,
                                           Justification::Enum justification) {
  checks(FUNCTION_ID).notNull(document, "document").inEnum<Justification>(justification, "justification");
  return hasRoomForSpiral(findStairs(document, stairsId), radius, clockwise, justification);
}

bool StairsValidation::isValidSpiralRadius(const StairsRun* stairsRun, double radius, bool clockwise,
                                           Justification::Enum justification) {
  checks(FUNCTION_ID).notNull(stairsRun, "stairsRun").inEnum<Justification>(justification, "justification");
  return hasRoomForSpiral(stairsOf(*stairsRun), radius, clockwise, justification);
}

// -- Sketched runs

static Arr<SketchCurve> asSketch(const Arr<const GCurve*>& curves) {
  Arr<SketchCurve> sketch;
  for (const GCurve* curve : curves) sketch.append({curve});
  return sketch;
}

// The argument that a failed recognition speaks of.
static AString argumentAtFault(const FailureDefinitionId& failure, const AString& risers, const AString& boundaries) {
  const auto isOneOf = [&](std::initializer_list<FailureIdConstant> failures) {
    return std::any_of(failures.begin(), failures.end(), [&](const auto& id) { return failure == id; });
  };
  if (isOneOf({SketchFailures::StairNotEnoughBoundaryCurvesError, SketchFailures::StairOnlyOneConnectedBoundaryError,
               SketchFailures::StairTooManyConnectedBoundariesError, SketchFailures::StairClosedBoundariesError}))
    return boundaries;
  if (isOneOf({SketchFailures::StairNotEnoughRiserCurvesError, AscendraFailures::StairsCrossingRisersDisallowedFailure,
               AscendraFailures::PartOfRiserLiesOnBoundaryFailure,
               AscendraFailures::RiserIntWithBoundaryMoreThanOnceFailure, AscendraFailures::RisersAtSameLocation}))
    return risers;
  return AString::format("%s or %s", boundaries, risers);
}

void StairsValidation::validate_areValidSketchRunCurves_(const FunctionId& operation, const ADocument*, const AString&,
                                                         const Arr<const GCurve*>& risers, const AString& risersName,
                                                         const Arr<const GCurve*>& boundaries,
                                                         const AString& boundariesName, const Arr<const GCurve*>& path,
                                                         const AString& pathName) {
  FailureDefinitionId failure;
  const auto refuse = [&](const AString& argument) {
    throw ArgumentException(operation, argument,
                            failure.isValid() ? FailureMessage(failure).getDescriptionText()
                                              : "The curves don't meet restrictions to create sketch run.");
  };
  Arr<const GCurve*> all = boundaries;
  for (const Arr<const GCurve*>* others : {&risers, &path}) all.insert(all.end(), others->begin(), others->end());
  if (!GNodeInputValidation::haveValidExtent_(all)) {
    failure = SketchFailures::TooLarge;
    refuse(AString::format("%s or %s", boundariesName, risersName));
  }
  RecognisedRun run;
  if (recogRunSketchInternal(asSketch(boundaries), asSketch(risers), false, run, &failure))
    refuse(argumentAtFault(failure, risersName, boundariesName));

  OwnerArr<GCurve> segments;
  bool isValid = false;
  if (checkSketchedRunPath(path, {&run.risers, &run.walk.order.front()}, segments, &isValid, &failure, nullptr) ||
      !isValid)
    refuse(pathName);
}

void StairsValidation::validate_areValidSketchedRunCurves_(const FunctionId& operation, const ADocument* document,
                                                           const AString& documentName,
                                                           const Arr<const GCurve*>& risers, const AString& risersName,
                                                           const Arr<const SketchedStairsCurveData*>& boundaries,
                                                           const AString& boundariesName,
                                                           const Arr<const GCurve*>& path, const AString& pathName) {
  Arr<const GCurve*> curves;
  for (const SketchedStairsCurveData* boundary : boundaries) curves.append(boundary->getBoundaryCurve());
  validate_areValidSketchRunCurves_(operation, document, documentName, risers, risersName, curves, boundariesName, path,
                                    pathName);
}
