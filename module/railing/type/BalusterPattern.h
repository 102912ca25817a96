#pragma once
#include "frame/RailingEnumerations.h"
#include "railing/type/BalusterInfo.h"

// The balusters that are repeated along a railing, and what happens where a stretch takes no whole number of patterns.
// A pattern is as long as all spaces of its balusters and the end space. Lengths are in feet, angles in radians.
class BalusterPattern : public BalusterData {
  RUNTIME_RECORD(BalusterPattern, NoBase)
 public:
  BalusterPattern() = default;
  BalusterPattern(double endSpace, ElementId excessLengthFillBalusterId, BreakPatternCondition::Enum breakPattern,
                  PatternJustification::Enum distributionJustification, double excessLengthFillSpacing,
                  double patternAngle);
  BalusterPattern(const BalusterPattern& other);
  Owner<BalusterPattern> copy() const { return makeOwner<BalusterPattern>(*this); }
  // Through the setters, with their checks.
  BalusterPattern& operator=(const BalusterPattern& other);
  bool operator==(const BalusterPattern& other) const;

  // -- Balusters, in their order along the path
  int getBalusterCount() const { return m_balusters.count(); }
  bool isValidMainPatternIndex(int index) const { return m_balusters.isValidIndex(index); }
  const BalusterInfo* getBaluster(int index) const;
  BalusterInfo* getBalusterForWrite(int index);  // null when out of range
  int getNumBalustersOfType(int index) const;
  void addBaluster(const BalusterInfo& baluster) { appendBaluster(baluster.copy()); }
  void appendBaluster(Owner<BalusterInfo> baluster);
  BalusterInfo* duplicateBaluster(int index);  // the copy follows it
  void removeBaluster(int index);
  void removeAllBalusters();
  bool isIdReferenced(int referenceId) const;

  // -- Rules
  double getEndSpace() const { return m_endSpace; }
  PatternJustification::Enum getDistributionJustification() const { return m_leftOverJustify; }
  bool isSpreadPattern() const { return m_leftOverJustify == PatternJustification::SpreadPatternToFit; }
  // What fills the length that whole patterns leave: nothing, a family, or for the id of the railing type the pattern.
  ElementId getExcessLengthFillBalusterId() const { return m_leftOverFill; }
  double getExcessLengthFillSpacing() const { return m_leftOverSpace; }
  bool isValidElementIdForLeftoverFill(ElementId id) const;
  // Where the pattern starts anew; the angle counts for AnglesGreaterThan.
  BreakPatternCondition::Enum getBreakPattern() const { return m_breakPattern; }
  double getPatternAngle() const { return m_patternAngle; }

  void setEndSpace(double endSpace);
  void setDistributionJustification(PatternJustification::Enum distributionJustification);
  void setExcessLengthFillBalusterId(ElementId excessLengthFillBalusterId);
  void setExcessLengthFillSpacing(double excessLengthFillSpacing);
  void setBreakPattern(BreakPatternCondition::Enum breakPattern);
  void setPatternAngle(double patternAngle);

  // -- For the layout, which works on a copy
  double getTotalPatternLength() const;
  // From the start of the pattern to one instance of a baluster.
  double getBalusterPosition(int typeIdx, int spaceIdx) const;
  // Where the first of the whole patterns starts on a stretch, how long each is, and how many there are. A spread
  // pattern is scaled to fit. False, with no patterns, when there would be too many: the caller warns.
  [[nodiscard]] bool getDistributionData(double length, bool perTread, double* startPattern, double* patternLength,
                                         int* numberOfPatterns);
  // The whole part of a count of balusters or patterns; none when it is more than any railing can take.
  static std::optional<int> toPlaceableCount(double count);
  void scale(double factor);
  void refreshHeights(const BaseRailingAttr* baseRailingAttr);
  void addPatternParents(Arr<Atom>* parents) const;

 private:
  void insertBaluster(int index, Owner<BalusterInfo> baluster);
  bool hasSameBalusters(const BalusterPattern& other) const;
  void setBalustersOf(const BalusterPattern& other);
  double getStart(double length, double patternLength, int numPatterns) const;

  void upgrade_m_cornerBalusterCondition_(const int& condition, const ClassUpgradeContext& context);
  void upgrade_m_cornerAngle_(const double& angle, const ClassUpgradeContext& context);

  OwnerArr<BalusterInfo> m_balusters;  // none is absent
  double m_endSpace = 0;
  ElementId m_leftOverFill;
  double m_leftOverSpace = 0;
  double m_patternAngle = 0;
  BreakPatternCondition::Enum m_breakPattern = BreakPatternCondition::EachSegmentEnd;
  PatternJustification::Enum m_leftOverJustify = PatternJustification::Beginning;
};
