#pragma once
#include "TolvaneDB/FailureDefinition.h"
#include "TolvaneDB/FailureResolution.h"

// The words of a table of failure definitions, one line a failure.
namespace FailureDefining {

inline constexpr auto warning = FailureSeverity::Warning, error = FailureSeverity::Error,
                      sketchError = FailureSeverity::SketchError;

using Resolution = FailureDefinition::Resolution;
inline Resolution deleteElements() {
  return {FailureResolutionType::DeleteElements, {"IDS_DELETE_ELEMENTS", 38857}, DeleteElements::s_GetARunTimeClass()};
}
inline Resolution quitSketching() {
  return {FailureResolutionType::QuitSketchMode,
          {"String_Velkin_QuitSketching", 6726},
          QuitSketchMode::s_GetARunTimeClass()};
}

inline FailureRegistration define(const FailureDefinitionId& id, FailureSeverity::Enum severity, const char* message,
                                  int messageNumber, FileAndLine place = {__builtin_FILE(), __builtin_LINE()}) {
  return FailureDefinition::createFailureDefinition(id, severity, {message, messageNumber}, place);
}

inline FailureRegistration define(const FailureDefinitionId& id, FailureSeverity::Enum severity, const char* message,
                                  int messageNumber, const Resolution& resolution,
                                  FileAndLine place = {__builtin_FILE(), __builtin_LINE()}) {
  return define(id, severity, message, messageNumber, place)
      .addResolutionType(resolution.type, resolution.caption, resolution.resolutionClass);
}

}  // namespace FailureDefining
