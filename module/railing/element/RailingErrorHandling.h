#pragma once
#include "Tarvek/Set.h"
#include "TolvaneDB/DocAccess.h"
#include "TolvaneDB/FailureResolution.h"

enum class RailingFailureKind {
  GeometryCreation,  // an error; offers to delete the elements
  FilletCreationError,
  Transition,
  ProfileLowerThanFillet,
  SupportPlacement,
  FilletCreationWarning,
  FilletOfParallelCurves,
  CannotAlignSupportOnPosts,
  None,
  TypeChangeInconsistency,  // offers to reset the rails
  ClosedLoopForExtension,
  CannotPlaceOnStringer,
};

namespace RailingErrorHandling {
// Nothing without a document.
void postFailure(const ControlledDocAccess& access, const ElementIdSet& failing, RailingFailureKind kind);
inline void postFailureForElement(const ControlledDocAccess& access, ElementId failing, RailingFailureKind kind) {
  postFailure(access, {failing}, kind);
}
}  // namespace RailingErrorHandling

// Gives continuous rails back to their railings.
class ResetRailsResolution : public FailureResolution {
  RUNTIME_CLASS(ResetRailsResolution, FailureResolution)
 public:
  explicit ResetRailsResolution(ElementIdSet railIds) : m_railIds(std::move(railIds)) {}
  Err execute(ADocument* document) override;
  bool isCallbackStillNecessary(const ADocument* document) const override;

 private:
  ElementIdSet m_railIds;
};
