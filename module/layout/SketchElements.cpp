/*
 * Sorts the sketch lines among some elements into boundaries and risers, has a run recognised from
 * their curves, and posts the reason to the document when that fails. The layout's reconstruct
 * goes through recogRunSketch with a local run and takes it over after success, so a sketch that
 * cannot be read leaves the layout untouched.
 */
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DocAccess.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/FailureDefinition.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/FailureResolution.h"
#include "frame/AscendraFailures.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "layout/SketchCurves.h"
#include "layout/SketchRecognition.h"
#include "layout/StairsRunLayoutInfo.h"

// The sketch lines of a run by their elements.

static const FailureRegistration invalidSketch =
    FailureDefinition::createFailureDefinition(SketchFailures::RunInvalidSketch, FailureSeverity::SketchError,
                                               {"String_Ascendra_RunInvalidSketch", 6170}, {__FILE__, __LINE__})
        .addResolutionType(FailureResolutionType::QuitSketchMode, {"String_Velkin_QuitSketching", 6726},
                           QuitSketchMode::s_GetARunTimeClass());

void splitSketchCurveIds(const ControlledDocAccess* doc, const Arr<ElementId>& ids, Arr<ElementId>& boundaryIds,
                         Arr<ElementId>& riserIds) {
  for (ElementId id : ids) {
    // This test stands before the element is dereferenced, so an id without a sketch curve is
    // passed over. A line of another category lands in neither list.
    if (!getSketchGeomCurve(doc, id)) continue;
    const ElementId category = doc->getElement(id)->getCategoryId();
    if (category == SketchCategory::boundaries) boundaryIds.append(id);
    if (category == SketchCategory::risers) riserIds.append(id);
  }
}

Err recogRunSketch(const ControlledDocAccess* doc, const Arr<ElementId>& curveElementIds, bool flip,
                   RecognisedRun& run) {
  Arr<ElementId> boundaryIds, riserIds;
  splitSketchCurveIds(doc, curveElementIds, boundaryIds, riserIds);
  FailureDefinitionId failure;
  const Err err =
      recogRunSketchInternal(getSketchCurves(doc, boundaryIds), getSketchCurves(doc, riserIds), flip, run, &failure);
  // An Err tests false on success, so what follows deals with failure.
  if (!err) return err;
  // Ordering the risers may fail without naming a reason, and then the id comes back invalid.
  // There is nothing to post in that case, but the caller still gets the error.
  if (!failure.isValid())
    warn("recogRunSketchInternal returns invalidFailureDefinitionId under failure case.");
  else if (doc && doc->getDocument())
    doc->getDocument()->postFailure(makeOwner<FailureMessage>(failure));
  return err;
}

Err StairsRunLayoutInfo::reconstruct(const ControlledDocAccess& doc, const Arr<ElementId>& curveElementIds, bool flip) {
  RecognisedRun run;
  if (const Err err = recogRunSketch(&doc, curveElementIds, flip, run)) return err;
  takeOver(std::move(run));
  return ErrCode::ok;
}
