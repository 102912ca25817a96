#pragma once
#include <array>

#include "Lumora/GCurve.h"
#include "TolvaneDB/RegenNotes.h"
#include "Velkin/UserElemCurveData.h"

// What a sketch line of a stairs, ramp, run or landing is for, and to which runs of a sketched stairs it belongs.
class StairsCurveData : public UserElemCurveData, public RegenNotes {
  RUNTIME_CLASS(StairsCurveData, UserElemCurveData)
 public:
  enum Type { None = -1, Run = 0, Boundary = 1, Riser = 2, Unseen = 3, StairsPath = 4 };  // no tool draws unseen lines

  StairsCurveData() = default;
  StairsCurveData(int curveType, ElementId firstRunId, ElementId secondRunId)
      : m_curveType(curveType), m_runId{firstRunId, secondRunId} {}
  // Without face and curve tag.
  Owner<UserElemCurveData> copy() const override;

  // By the parameter of the curve element; 0 without one.
  static int getStairsCurveType(const Element& curveElement);
  static void setStairsCurveType(Element& curveElement, int curveType);

  int getCurveType() const { return m_curveType; }
  ElementId getRunId(int index) const { return m_runId.at(static_cast<std::size_t>(index)); }
  int getRiserNum() const { return m_riserNum; }
  int getRiserSegmentNum() const { return m_segmentNum; }
  int getBoundarySide() const { return m_boundarySide; }  // 0 or 1; -1 until it is set
  bool getCurveOrientation() const { return m_orientation; }
  int getStairsFaceTag() const { return m_faceTag; }
  int getStairsCurveTag() const { return m_curveTag; }
  void setRunId(int index, ElementId id) { changeField(m_runId.at(static_cast<std::size_t>(index)), id); }
  void releaseFromRuns() { setRunId(0, invalidElementId), setRunId(1, invalidElementId); }
  bool belongsToRun(ElementId runLine) const { return m_runId[0] == runLine || m_runId[1] == runLine; }
  void setRiserNum(int number) { changeField(m_riserNum, number); }
  void setRiserSegmentNum(int number) { changeField(m_segmentNum, number); }
  void setBoundarySide(bool side) { changeField(m_boundarySide, int(side)); }
  void setCurveOrientation(bool orientation) { changeField(m_orientation, orientation); }
  void setStairsFaceTag(int tag) { changeField(m_faceTag, tag); }
  void setStairsCurveTag(int tag) { changeField(m_curveTag, tag); }

  // A copy of the curve before the user moved it, else null. Not stored.
  const GCurve* getPreMoveCurve() const { return m_preMoveCurve.get(); }
  void setPreMoveCurve(const GCurve* curve);
  void takeNotes(const RegenNotes& from) override;

  // -- These depend on whether the user is an older stairs, and are defined beside it
  bool isAuxDataValidForUser(const Element* user, const Sketch* sketch) const override;
  void preMoveNotify(CurveElem& element, const GCurve& oldCurve, Element* user) override;
  Err genericTrfUserDataImpl(CurveElem& element, const TrfInfo& info) override;
  bool allowRotate() const override;
  AutojoinType autojoinType() const override;
  void createUserDataControls(const CurveElem& element, OwnerArr<Element>& controls) const override;
  void getDetermRegenSteps(const Element& element, OwnerArr<RegenStep>& steps) const override;
  void getAllAtoms(Arr<Atom>& atoms) const override;

  ResourceId getErrorMessageName() const override;
  ElementId getDefaultCategoryId(const CurveElem& element) const override;
  // Curves of different types may lie on each other.
  bool skipOverlapCheck(const UserElemCurveData* other) const override;

  // A riser between two runs outlives each of them; every other curve dies with its run.
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

  Owner<ParameterValue> getParameterValue_(ElementId id) const override;
  Err setParameterValue_(ElementId id, const ParameterValue& value) override;

 private:
  bool isBetweenRuns() const { return m_curveType == Riser && m_runId[0].isValid() && m_runId[1].isValid(); }

  int m_curveType = None;
  std::array<ElementId, 2> m_runId;
  int m_riserNum = -1, m_boundarySide = -1, m_segmentNum = 1;
  int m_faceTag = -1, m_curveTag = -1;
  bool m_orientation = true;
  Owner<GCurve> m_preMoveCurve;
};
