#pragma once
#include "Tarvek/ElementId.h"
#include "Tarvek/RuntimeClass.h"
#include "frame/RailingEnumerations.h"

// An edge of a stairs that is lost for a while takes its sketch curve with it. What the user gave to that curve waits
// for the edge under its tag, without an element.

// How the rails run over one curve of a railing's sketch.
class RailingCurveOverrides {
  RUNTIME_RECORD(RailingCurveOverrides, NoBase)
 public:
  RailingCurveOverrides() = default;
  RailingCurveOverrides(double height, RailingHeightCorrectionOption::Enum heightType,
                        RailingSlopeOption::Enum slopeType, ElementId curveElemId);
  explicit RailingCurveOverrides(const RailingCurveOverrides* pFrom);

  ElementId getCurveElemId() const { return m_curveElemId; }
  RailingHeightCorrectionOption::Enum getHeightType() const { return m_heightType; }
  double getHeight() const { return m_height; }  // the correction, in feet; counts for Custom
  RailingSlopeOption::Enum getSlopeType() const { return m_slopeType; }
  void setCurveElemId(ElementId id) { m_curveElemId = id; }
  void setHeightType(RailingHeightCorrectionOption::Enum heightType);
  void setHeight(double height) { m_height = height; }
  void setSlopeType(RailingSlopeOption::Enum slopeType);
  bool isOfLostCurve() const { return m_tagWhileGone != -1; }
  void forEachCurve(const auto& work) { work(m_curveElemId, m_tagWhileGone); }

 private:
  double m_height = 0;
  ElementId m_curveElemId;
  int m_tagWhileGone = -1;
  RailingHeightCorrectionOption::Enum m_heightType = RailingHeightCorrectionOption::ByType;
  RailingSlopeOption::Enum m_slopeType = RailingSlopeOption::ByHost;
};

// How the rails connect where two curves of the sketch meet.
class RailingCurveConnectionOverrides {
  RUNTIME_RECORD(RailingCurveConnectionOverrides, NoBase)
 public:
  RailingCurveConnectionOverrides() = default;
  RailingCurveConnectionOverrides(RailingPathCurveJoinOption::Enum connectionType, ElementId curveElemId1,
                                  ElementId curveElemId2);
  explicit RailingCurveConnectionOverrides(const RailingCurveConnectionOverrides* pFrom);

  ElementId getCurveElemId1() const { return m_curveElemId1; }
  ElementId getCurveElemId2() const { return m_curveElemId2; }
  bool joins(ElementId a, ElementId b) const;  // in either order
  RailingPathCurveJoinOption::Enum getConnectionType() const { return m_connectionType; }
  void setCurveElemId1(ElementId id) { m_curveElemId1 = id; }
  void setCurveElemId2(ElementId id) { m_curveElemId2 = id; }
  void setConnectionType(RailingPathCurveJoinOption::Enum connectionType);
  bool isOfLostCurve() const { return m_tagWhileGone1 != -1 || m_tagWhileGone2 != -1; }
  void forEachCurve(const auto& work) { work(m_curveElemId1, m_tagWhileGone1), work(m_curveElemId2, m_tagWhileGone2); }

 private:
  ElementId m_curveElemId1, m_curveElemId2;
  int m_tagWhileGone1 = -1, m_tagWhileGone2 = -1;
  RailingPathCurveJoinOption::Enum m_connectionType = RailingPathCurveJoinOption::ByType;
};
