/*
 * Registers the kinds of failures and finds them again by id. Each definition is created together
 * with a registration that owns it, so it lives as long as that registration does. The host's own
 * failures are defined in a static array at the end, while other libraries hold theirs in the same
 * way.
 */
#include "TolvaneDB/FailureDefinition.h"

#include "Tarvek/DebugLog.h"
#include "TolvaneDBCore/HostFailures.h"

REGISTERED_LIST(FailureDefinition)

FailureDefinition::FailureDefinition(const FailureDefinitionId& id, int severity, const ResourceId& message,
                                     const FileAndLine& place)
    : m_id(id), m_severity(static_cast<FailureSeverity::Enum>(severity)), m_message(message), m_place(place) {}

FailureRegistration FailureDefinition::createFailureDefinition(const FailureDefinitionId& id, int severity,
                                                               const ResourceId& message, const FileAndLine& place) {
  // A duplicate only warns: the second object is made all the same, because the caller needs a
  // registration to hold, but lookups go on finding the first.
  if (find(id)) dbgWarn(place.file, place.line, "The failure is defined already; the first definition counts.");
  return FailureRegistration(new FailureDefinition(id, severity, message, place));
}

const FailureDefinition* FailureDefinition::find(const FailureDefinitionId& id) {
  for (const FailureDefinition* definition : all())
    if (definition->m_id == id) return definition;
  return nullptr;
}

// Works on a temporary, so calls can be chained onto createFailureDefinition. The result refers to
// that same temporary and must be moved into a registration object within the same statement; a
// reference kept to it would dangle.
FailureRegistration&& FailureRegistration::addResolutionType(int type, const ResourceId& caption,
                                                             const ARuntimeClass* resolutionClass) && {
  m_definition->m_resolutions.push_back({static_cast<FailureResolutionType::Enum>(type), caption, resolutionClass});
  return std::move(*this);
}

namespace {

// All entries of the table below share this one line as their place.
FailureRegistration define(const FailureDefinitionId& id, int severity, const char* text) {
  return FailureDefinition::createFailureDefinition(id, severity, {text, 0}, {__FILE__, __LINE__});
}

// Built during static initialization, so static objects of other source files cannot count on
// finding these yet. The number is the severity: NoLoopsError with 2 and NoLoops with 3 show the
// same text, and both are errors, as isError accepts everything from 2 upwards.
const FailureRegistration hostFailures[] = {
    define(AscendraFailures::NotEnoughRisers, 2, "IDS_NOT_ENOUGH_RISERS"),
    define(SketchFailures::NoLoopsError, 2, "IDS_NO_LOOPS"),
    define(CurveFailures::TooShort, 2, "IDS_CURVE_TOO_SHORT"),
    define(GeometryFailures::ElementTooSmall, 2, "IDS_ELEMENT_TOO_SMALL"),
    define(ParameterFailures::ValueNotAllowed, 2, "IDS_VALUE_NOT_ALLOWED"),
    define(CommandFailures::NotPossibleHere, 2, "IDS_NOT_POSSIBLE_HERE"),
    define(RegenerationFailures::CannotRegenerate, 2, "IDS_CANNOT_REGENERATE"),
    define(CopyPasteFailures::CantCopyStairsLevelHeightNotMatchInMS, 2, "IDS_CANT_COPY_STAIRS_LEVEL_HEIGHT"),
    define(SketchFailures::NoLoops, 3, "IDS_NO_LOOPS"),
    define(SketchFailures::LoopIntersect, 3, "IDS_LOOPS_INTERSECT"),
    define(SketchFailures::LinesOverlap, 3, "IDS_LINES_OVERLAP"),
    define(SketchFailures::NotOneLoop, 3, "IDS_NOT_ONE_LOOP"),
    define(SketchFailures::OpenLoop, 3, "IDS_OPEN_LOOP"),
    define(SketchFailures::InvalidSketch, 3, "IDS_INVALID_SKETCH"),
    define(SketchFailures::TooLarge, 2, "IDS_SKETCH_TOO_LARGE"),
    define(SketchFailures::CannotTilt, 2, "IDS_SKETCH_CANNOT_TILT"),
    define(WarningFailures::BasicWarning, 1, "IDS_BASIC_WARNING"),
};

}  // namespace
