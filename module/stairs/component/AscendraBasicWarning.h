#pragma once
#include "TolvaneDB/PostedWarning.h"

// A condition of a stairs, a landing, a multistory stairs or a rail that the user should know of:
//   AscendraBasicWarning(stairs->getId(), AscendraBasicWarning::BottomEndExceedsOrNotReach).updateWarning(doc,
//   isWrong);
class AscendraBasicWarning : public PostedWarning {
  RUNTIME_CLASS(AscendraBasicWarning, PostedWarning)
 public:
  enum Type {
    ActualRunWidthLessThanMinimum = 1,
    ActualTreadDepthLessThanMinimum = 2,
    ActualRiserHeightGreaterThanMaximum = 3,
    BottomEndExceedsOrNotReach = 4,
    ContinuousRailNotContinuous = 5,
    RunJoiningLandingWithRiserNotch = 6,  // two elements
    NotchThicknessIsLargerThanLanding = 7,
    TopEndExceedsOrNotReach = 8,
    SubElementsNotConnected = 9,
    CannotExtendToFloorStructureLayer = 10,  // a stairs and a floor that it joins
    LandingDepthIsLessThanRunWidth = 11,
    InMultistoryExceedTopConstraint = 13,
    MultistoryStandardStairTopEndExceedsOrNotReach = 14,
    MultistoryStandardStairBottomEndExceedsOrNotReach = 15,
    MultistoryAutomaticLevelLandingsDeleted = 16,
    MultistoryHideTopLevelParameter = 17,
  };

  AscendraBasicWarning() = default;
  AscendraBasicWarning(ElementId id, Type type) : m_ids{id}, m_eType(type) {}
  AscendraBasicWarning(ElementIdSet ids, Type type) : m_ids(std::move(ids)), m_eType(type) {}

  int getWarningType() const override { return 85; }  // the host's number of the class
  void addDeletionParents(const DeletionParentsArgs&, ElementIdSet& ids) const override { elemsPosted(ids); }
  void elemsPosted(ElementIdSet& ids) const override;
  int internalCompare(const PostedWarning& other) const override;
  // None for an unknown type, or for another number of elements than it is about.
  Owner<FailureMessage> createBasicFailureMessage(const ControlledConstDocAccess& access, bool) const override;
  bool isStillValid(const ControlledConstDocAccess& access) const override;

 private:
  ElementIdSet m_ids;
  int m_eType = 0;
};
