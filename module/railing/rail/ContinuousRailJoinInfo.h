#pragma once
#include "TolvaneDB/Cell.h"
#include "TolvaneDB/DocAccess.h"
#include "frame/RailingEnumerations.h"

class ContinuousRail;

// How two curves of a rail's path meet, against its type. They are named by their tags in the 3D path, in any order.
struct ContinuousRailJoinInfo {
  RUNTIME_RECORD(ContinuousRailJoinInfo, NoBase)
 public:
  bool operator==(const ContinuousRailJoinInfo&) const = default;
  bool joins(int a, int b) const {
    return (m_curve1Idx == a && m_curve2Idx == b) || (m_curve1Idx == b && m_curve2Idx == a);
  }

  double m_filletRadius = -1;  // feet
  RailJoinOption::Enum m_connectionType = RailJoinOption::ByType;
  int m_curve1Idx = -1, m_curve2Idx = -1;
};

// The joins of a rail that the user overrode: one record for a pair of curves at most, and none that says ByType.
class ContinuousRailJoinInfoCell : public Cell {
  RUNTIME_CLASS(ContinuousRailJoinInfoCell, Cell)
 public:
  using JoinInfos = Arr<ContinuousRailJoinInfo>;

  static const ContinuousRailJoinInfoCell* getCell(const Element* element);
  static ContinuousRailJoinInfoCell* getCellFW(Element* element);
  static ContinuousRailJoinInfoCell* createCellIfNecessary(Element* host);
  static Err resetCell(ContinuousRail* rail);  // then it has one, without records; fails for a rail without a path
  static JoinInfos getJoinInfosOf(const ContinuousRail& rail);  // none without the cell

  static int findJoinInfo(const JoinInfos& infos, int a, int b);  // -1
  static ElementId getCurveElemId(const ControlledDocAccess& access, ElementId railId, int curveId);
  // The join without an override; its radius is at least the least one that the profile allows.
  static void getDefaultRailJoinInfo(const ContinuousRail* rail, RailJoinOption::Enum* option, double* radius,
                                     double* minRadius);
  // 0 when that fillet can be made and spoils no other.
  static Err couldMakeFilletBetweenCurves(const ContinuousRail* rail, int a, int b, double radius, double profileSize);

  const JoinInfos& getAllJoinInfos() const { return m_joinInfoItems; }
  JoinInfos& getJoinInfosFW() { return m_joinInfoItems; }  // the caller announces and touches
  bool hasJoinInfo(int a, int b, RailJoinOption::Enum* option = nullptr, double* radius = nullptr) const;
  void updateJoinInfo(int a, int b, RailJoinOption::Enum joinType, double radius);  // ByType removes the record
  void removeJoinInfo(int curveId);
  void removeJoinInfo(int a, int b);
  void removeJoinInfosIf(const std::function<bool(const ContinuousRailJoinInfo&)>& goes);
  void restoreJoinInfos(const JoinInfos* joinInfos);
  void clearAll();

  void getAllAtoms(Arr<Atom>& atoms) const override;

 private:
  void markJoinsTouched();

  JoinInfos m_joinInfoItems;
  ElementId m_hostId;
};
