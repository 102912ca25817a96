#pragma once
#include "Tarvek/AString.h"
#include "Tarvek/Owner.h"
#include "Tarvek/Registered.h"
#include "TolvaneDBCore/FailureDefinitionId.h"

class ARuntimeClass;
class FailureRegistration;

struct FailureSeverity {
  // SketchError is an error of a form that the user sees while a sketch is open; it counts like Error.
  enum Enum { None = 0, Warning = 1, Error = 2, SketchError = 3 };
};
struct FailureResolutionType {
  enum Enum { DeleteElements = 3, ResetRails = 6, UnJoinRunAndLanding = 7, QuitSketchMode = 8 };
};

struct FileAndLine {
  const char* file = "";
  int line = 0;
};

// What the host knows of one kind of failure: severity, text and the ways out that may be offered.
class FailureDefinition : public Registered<FailureDefinition> {
 public:
  struct Resolution {
    FailureResolutionType::Enum type;
    ResourceId caption;
    const ARuntimeClass* resolutionClass;
  };

  // The first definition of an id counts; a second one gives a debug warning.
  static FailureRegistration createFailureDefinition(const FailureDefinitionId& id, int severity,
                                                     const ResourceId& message, const FileAndLine& place);
  // Null for an unknown id.
  static const FailureDefinition* find(const FailureDefinitionId& id);

  const FailureDefinitionId& getId() const { return m_id; }
  FailureSeverity::Enum getSeverity() const { return m_severity; }
  const ResourceId& getMessage() const { return m_message; }
  const FileAndLine& getPlace() const { return m_place; }
  const std::vector<Resolution>& getResolutions() const { return m_resolutions; }

 private:
  friend class FailureRegistration;
  FailureDefinition(const FailureDefinitionId& id, int severity, const ResourceId& message, const FileAndLine& place);

  FailureDefinitionId m_id;
  FailureSeverity::Enum m_severity;
  ResourceId m_message;
  FileAndLine m_place;
  std::vector<Resolution> m_resolutions;
};

// Holds a definition for the library that makes it; a static object beside the code that posts the failure, or an
// array of them:
//   static const FailureRegistration tooSteep =
//       FailureDefinition::createFailureDefinition(AscendraFailures::TooSteep, 2, {"...", 6112}, {__FILE__, __LINE__});
class [[nodiscard]] FailureRegistration {
 public:
  FailureRegistration&& addResolutionType(int type, const ResourceId& caption, const ARuntimeClass* resolutionClass) &&;

 private:
  friend class FailureDefinition;
  explicit FailureRegistration(FailureDefinition* definition) : m_definition(definition) {}

  Owner<FailureDefinition> m_definition;
};
