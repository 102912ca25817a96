/*
 * Implements the stairs warnings, each held as no more than a warning type and a set of element
 * ids. A fixed table maps the type to a failure definition and to the number of ids it needs, and
 * the message is built from that row and the ids. For a few types the validity check looks at the
 * elements again through small helpers and ends the warning when its special condition no longer
 * holds; otherwise the base class decides. Comparison goes by type and ids, so equal warnings can
 * be recognized.
 */
#include "stairs/component/AscendraBasicWarning.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/FailureDefinition.h"
#include "frame/AscendraFailures.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

// The type is saved by its value, so giving the enumerators new values would change the meaning of
// warnings already saved.
RUNTIME_CLASS_IMPL(AscendraBasicWarning, 1, makeADDEntry("m_ids", &Self::m_ids),
                   makeADDEntry("m_eType", &Self::m_eType))

namespace {
using Warning = AscendraBasicWarning;
namespace Failures = AscendraFailures;

const FailureRegistration railNotContinuous = FailureDefinition::createFailureDefinition(
    Failures::ContinuousRailNotContinuous, FailureSeverity::Warning,
    {"String_Ascendra_ContinuousRailNotContinuous", 6269}, {__FILE__, __LINE__});

// A warning must have exactly numElements ids; with any other number no message is made and
// wrongNumberText is given as the reason.
struct Definition {
  int type;
  FailureDefinitionId failure;
  int numElements;
  const char* wrongNumberText;
};

// The search takes the first row that matches the type, so a second row for it would have no
// effect. A type without a row gets no message.
const Definition definitions[] = {
    {Warning::ActualRunWidthLessThanMinimum, Failures::StairsActualRunWidthLessThanMinimumFailure, 1,
     "We post error for one run a time."},
    {Warning::ActualTreadDepthLessThanMinimum, Failures::StairsActualTreadDepthLessThanMinimumFailure, 1,
     "We post error for one stair a time."},
    {Warning::ActualRiserHeightGreaterThanMaximum, Failures::StairsActualRiserHeightGreaterThanMaximumFailure, 1,
     "We post error for one stair a time."},
    {Warning::BottomEndExceedsOrNotReach, Failures::StairsBottomEndExceedsOrNotReachWarning, 1,
     "We post error for one stair a time."},
    {Warning::ContinuousRailNotContinuous, Failures::ContinuousRailNotContinuous, 1,
     "We post error for one stair a time."},
    {Warning::RunJoiningLandingWithRiserNotch, Failures::RunIsJoiningLandingWithRiserSoNotchDoesNotWorkWarning, 2,
     "This failure should have two reference elements."},
    {Warning::NotchThicknessIsLargerThanLanding, Failures::NotchThicknessIsLargerThanLandingWarning, 1,
     "This failure should have one reference elements."},
    {Warning::TopEndExceedsOrNotReach, Failures::StairsTopEndExceedsOrNotReachWarning, 1,
     "We post error for one stair a time."},
    {Warning::SubElementsNotConnected, Failures::StairsSubElementsNotConnectedWarning, 1,
     "We post error for one stair a time."},
    {Warning::CannotExtendToFloorStructureLayer, Failures::StairsCannotExtendToFloorStructureLayerWarning, 2,
     "We post error for a stair and joined floor."},
    {Warning::LandingDepthIsLessThanRunWidth, Failures::LandingDepthIsLessThanRunWidthWarning, 1,
     "We post warning for one landing at a time."},
    {Warning::InMultistoryExceedTopConstraint, Failures::StairsInMultistoryExceedTopConstraint, 1,
     "We post warning for one stair a time."},
    {Warning::MultistoryStandardStairTopEndExceedsOrNotReach, Failures::MultistoryStandardStairTopEndExceedsOrNotReach,
     1, "We post warning for one multistory stair a time."},
    {Warning::MultistoryStandardStairBottomEndExceedsOrNotReach,
     Failures::MultistoryStandardStairBottomEndExceedsOrNotReach, 1,
     "We post warning for one multistory stair a time."},
    {Warning::MultistoryAutomaticLevelLandingsDeleted, Failures::MultistoryStairsAutomaticLevelLandingsDeleted, 1,
     "We post warning for one multistory stair a time."},
    {Warning::MultistoryHideTopLevelParameter, Failures::MultistoryStairsHideTopLevelParameter, 1,
     "We post warning for one multistory stair a time."},
};

bool isCastInPlaceOnFloor(const ControlledConstDocAccess& access, const ElementIdSet& ids) {
  if (ids.count() != 2) return false;
  // Either may have been made first.
  const bool isFirstStairs = as<StairsElement>(access.getElement(ids[0])) != nullptr;
  // For a floor followed by a stairs, isFirstStairs is false, so ids[1] is tested as the stairs
  // and ids[0] as the floor. If neither is a stairs, the cast gives null and the answer is false.
  const auto* stairs = as<StairsElement>(access.getElement(ids[isFirstStairs ? 0 : 1]));
  return stairs && StairsUtils::isCastInPlaceStairs(stairs) &&
         StairsUtils::doesStairsJoinToFloor(stairs, ids[isFirstStairs ? 1 : 0]);
}

// One run with notches among the ids is enough. Ids of other elements give a null run and are
// passed over, and an empty set yields false.
bool hasNotches(const ControlledConstDocAccess& access, const ElementIdSet& ids) {
  return std::ranges::any_of(ids, [&](ElementId id) {
    const auto* run = as<StairsRun>(access.getElement(id));
    const StairsType* type = run ? run->getStairsType() : nullptr;
    return type && type->createNotch_() && run->hasMonolithicSupport();
  });
}

// A missing run or a second id yields false, which lets the warning go on to the base check in
// isStillValid; the same answer from isUShapedLanding ends it there.
bool isSketchedRun(const ControlledConstDocAccess& access, const ElementIdSet& ids) {
  const auto* run = ids.count() == 1 ? as<StairsRun>(access.getElement(ids[0])) : nullptr;
  return run && run->isSketchedRun();
}

bool isUShapedLanding(const ControlledConstDocAccess& access, const ElementIdSet& ids) {
  const auto* landing = ids.count() == 1 ? as<StairsLanding>(access.getElement(ids[0])) : nullptr;
  return landing && landing->isUShape();
}
}  // namespace

void AscendraBasicWarning::elemsPosted(ElementIdSet& ids) const {
  for (ElementId id : m_ids) ids.insert(id);
}

int AscendraBasicWarning::internalCompare(const PostedWarning& other) const {
  // The cast is unchecked, so other must be of this class too.
  const auto& warning = static_cast<const AscendraBasicWarning&>(other);
  // Type comes first, then the number of ids, then the ids in order. Within one type {7} sorts
  // before {5, 9}, and {5, 9} before {6, 7}.
  const auto order = std::pair(m_eType, m_ids.size()) <=> std::pair(warning.m_eType, warning.m_ids.size());
  if (order != 0) return order < 0 ? -1 : 1;
  if (m_ids == warning.m_ids) return 0;
  return std::ranges::lexicographical_compare(m_ids, warning.m_ids) ? -1 : 1;
}

Owner<FailureMessage> AscendraBasicWarning::createBasicFailureMessage(const ControlledConstDocAccess&, bool) const {
  const auto definition = std::ranges::find(definitions, m_eType, &Definition::type);
  if (definition == std::end(definitions))
    return warnAnd(AString::format("Warning type: <%d> is not defined.", m_eType), nullptr);
  if (m_ids.count() != definition->numElements) return warnAnd(definition->wrongNumberText, nullptr);
  auto message = makeOwner<FailureMessage>(definition->failure);
  message->setRefsToShow(m_ids);
  return message;
}

bool AscendraBasicWarning::isStillValid(const ControlledConstDocAccess& access) const {
  // These tests can only end a warning; one that passes them still needs the consent of the base
  // class. For a sketched run it is the condition being true that ends it, for the others its
  // being false.
  if (m_eType == CannotExtendToFloorStructureLayer && !isCastInPlaceOnFloor(access, m_ids)) return false;
  if (m_eType == LandingDepthIsLessThanRunWidth && !isUShapedLanding(access, m_ids)) return false;
  if (m_eType == ActualRunWidthLessThanMinimum && isSketchedRun(access, m_ids)) return false;
  if ((m_eType == RunJoiningLandingWithRiserNotch || m_eType == NotchThicknessIsLargerThanLanding) &&
      !hasNotches(access, m_ids))
    return false;
  return PostedWarning::isStillValid(access);
}
