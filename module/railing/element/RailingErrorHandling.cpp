#include "railing/element/RailingErrorHandling.h"

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDBCore/HostFailures.h"
#include "frame/AscendraFailures.h"
#include "frame/DefineFailure.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"

RUNTIME_CLASS_TEST_ONLY(ResetRailsResolution)

namespace RailingErrorHandling {
namespace {

using namespace AscendraFailures;
using namespace FailureDefining;

const Resolution quitRailingSketch{
    FailureResolutionType::QuitSketchMode, {"String_Velkin_QuitSketching", 6726}, QuitSketchMode::s_GetARunTimeClass()};
const Resolution resetRails{FailureResolutionType::ResetRails,
                            {"String_Ascendra_ResetRails", 6289},
                            ResetRailsResolution::s_GetARunTimeClass()};

const FailureRegistration pathFailures[] = {
    define(BadRailings, sketchError, "String_Ascendra_BadRailings", 6092, quitRailingSketch),
    define(BadRailingsError, error, "String_Ascendra_BadRailings", 6092, deleteElements()),
    define(SketchFailures::CannotComputeRailingsElevation, sketchError, "IDS_CANT_COMPUTE_RAILINGS_ELEVATION", 41131,
           quitRailingSketch),
    define(SketchFailures::CannotComputeRailingsElevationError, error, "IDS_CANT_COMPUTE_RAILINGS_ELEVATION", 41131,
           deleteElements()),
    define(SketchFailures::RailingDoublyConnected, sketchError, "IDS_RAILING_DOUBLY_CONNECTED", 38800,
           quitRailingSketch),
    define(SketchFailures::RailingDoublyConnectedError, error, "IDS_RAILING_DOUBLY_CONNECTED", 38800, deleteElements()),
    define(SketchFailures::RailingNotConnected, sketchError, "IDS_RAILING_NOT_CONNECTED", 38799, quitRailingSketch),
    define(SketchFailures::RailingNotConnectedError, error, "IDS_RAILING_NOT_CONNECTED", 38799, deleteElements()),
};

const FailureRegistration railFailures[] = {
    define(ContinuousRailGometryCreationFailure, error, "String_Ascendra_ContinuousRailGometryCreationFailure", 6161,
           deleteElements()),
    define(ContinuousRailFilletCreationError, error, "String_Ascendra_ContinuousRailFilletCreationFailure", 6162),
    define(ContinuousRailFilletCreationWarning, warning, "String_Ascendra_ContinuousRailFilletCreationFailure", 6162),
    define(ContinuousRailFilletCreationParallel, warning, "String_Ascendra_ContinuousRailCurvesAlreadySmooth", 6172),
    define(ContinuousRailTransitionFailure, warning, "String_Ascendra_ContinuousRailTransitionFailure", 6163),
    define(ContinuousRailSupportPlacementFailure, warning, "String_Ascendra_ContinuousRailSupportPlacementFailure",
           6164),
    define(RailProfileLowerThanFilletError, error, "String_Ascendra_RailProfileSmallerThanFilletFailure", 6165),
    define(RailProfileLowerThanFilletFailure, warning, "String_Ascendra_RailProfileSmallerThanFilletFailure", 6165),
    define(MayUnjoinRailAndSupports, warning, "String_Ascendra_MayUnjoinRailAndSupports", 6180),
    define(CannotSplitRailingWithExtensions, error, "String_Ascendra_CannotSplitRailingWithExtensions", 6182),
    define(CannotAlignSupportOnPosts, warning, "String_Ascendra_CannotAlignSupportOnPosts", 6273),
    define(RailPathCloseLoopForExtensionWarning, warning, "String_Ascendra_RailPathCloseLoopForExtensionWarning", 6288),
    define(RailTypeChangeInconsistancyWarningWithResetBtn, warning,
           "String_Ascendra_RailTypeChangeInconsistancyWarningWithResetBtn", 6291, resetRails),
    define(CannotPlaceRailingOnStringerWarning, warning, "String_Ascendra_CannotPlaceRailingOnStringerWarning", 6324),
};

using Kind = RailingFailureKind;
const crs::Map<Kind, FailureDefinitionId> failureOfKind{
    {Kind::GeometryCreation, ContinuousRailGometryCreationFailure},
    {Kind::FilletCreationError, ContinuousRailFilletCreationError},
    {Kind::Transition, ContinuousRailTransitionFailure},
    {Kind::ProfileLowerThanFillet, RailProfileLowerThanFilletFailure},
    {Kind::SupportPlacement, ContinuousRailSupportPlacementFailure},
    {Kind::FilletCreationWarning, ContinuousRailFilletCreationWarning},
    {Kind::FilletOfParallelCurves, ContinuousRailFilletCreationParallel},
    {Kind::CannotAlignSupportOnPosts, CannotAlignSupportOnPosts},
    {Kind::TypeChangeInconsistency, RailTypeChangeInconsistancyWarningWithResetBtn},
    {Kind::ClosedLoopForExtension, RailPathCloseLoopForExtensionWarning},
    {Kind::CannotPlaceOnStringer, CannotPlaceRailingOnStringerWarning},
};

struct PathFailure {
  FailureDefinitionId whileEdited, afterwards;
};

PathFailure failureOfPath(Err err) {
  switch (err) {
    case ErrCode::notOneLoop:
      return {SketchFailures::RailingNotConnected, SketchFailures::RailingNotConnectedError};
    case ErrCode::noLoops:
      return {SketchFailures::NoLoops, SketchFailures::NoLoopsError};
    case ErrCode::chainCloses:
      return {SketchFailures::RailingDoublyConnected, SketchFailures::RailingDoublyConnectedError};
    case ErrCode::noElevations:
      return {SketchFailures::CannotComputeRailingsElevation, SketchFailures::CannotComputeRailingsElevationError};
    default:
      return {BadRailings, BadRailingsError};
  }
}

}  // namespace

void postFailure(const ControlledDocAccess& access, const ElementIdSet& failing, RailingFailureKind kind) {
  const FailureDefinitionId* id = failureOfKind.lookup(kind);
  if (!id || !access.getDocument()) return;
  auto message = makeOwner<FailureMessage>(*id, failing);
  if (kind == Kind::GeometryCreation)
    message->addResolution(FailureResolutionType::DeleteElements, makeOwner<DeleteElements>(failing));
  if (kind == Kind::TypeChangeInconsistency)
    message->addResolution(FailureResolutionType::ResetRails, makeOwner<ResetRailsResolution>(failing));
  access.getDocument()->postFailure(std::move(message));
}

}  // namespace RailingErrorHandling

FailureDefinitionId BaseRailing::getErrorMsg(Err err) { return RailingErrorHandling::failureOfPath(err).whileEdited; }
FailureDefinitionId BaseRailing::getFailureId(Err err) { return RailingErrorHandling::failureOfPath(err).afterwards; }

Err ResetRailsResolution::execute(ADocument* document) {
  for (ElementId id : m_railIds)
    if (auto* rail = document->get<ContinuousRail>(id)) rail->reset();
  return ErrCode::ok;
}

bool ResetRailsResolution::isCallbackStillNecessary(const ADocument* document) const {
  return std::ranges::any_of(m_railIds, [&](ElementId id) {
    const auto* rail = document->get<ContinuousRail>(id);
    return rail && !rail->getSystemGenerated();
  });
}
