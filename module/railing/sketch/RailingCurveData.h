#pragma once
#include "Drumvel/LineSystemCurveData.h"
#include "frame/RailingEnumerations.h"

// What a railing keeps with a curve of its sketch. A curve has one of the two at most.

// The curve of a stairs that the sketch curve follows: a curve element of an older stairs, else a tag.
class StairsRailingCurveData : public UserElemCurveData {
  RUNTIME_CLASS(StairsRailingCurveData, UserElemCurveData)
 public:
  StairsRailingCurveData() = default;
  explicit StairsRailingCurveData(int parentTag) : m_parentTag(parentTag) {}
  explicit StairsRailingCurveData(ElementId parent) : m_parent(parent) {}
  Owner<UserElemCurveData> copy() const override;

  ElementId getParent() const { return m_parent; }
  int getParentTag() const { return m_parentTag; }
  bool isTied() const { return m_parent.isValid() || m_parentTag != -1; }
  void untie();

  bool isAuxDataValidForUser(const Element* user, const Sketch*) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 private:
  ElementId m_parent;
  int m_parentTag = -1;
};

// Whether the path begins at an end of the curve.
class RailingSketchCurveData : public LineSystemCurveData {
  RUNTIME_CLASS(RailingSketchCurveData, LineSystemCurveData)
 public:
  using SketchBegining = ::SketchBegining::Enum;
  SketchBegining getSketchBegining() const { return m_sketchBegining; }
  void setSketchBegining(SketchBegining sketchBegining);
  bool isAuxDataValidForUser(const Element* user, const Sketch*) const override;

 private:
  SketchBegining m_sketchBegining = ::SketchBegining::SB_NULL;
};
