#pragma once
#include "Tarvek/AObject.h"
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"
#include "Tarvek/TrueFalseMaybe.h"
#include "frame/StairsEnumerations.h"

class Element;
class FailureMessage;
class GCurve;
class ParameterValue;
class StairsBRLinesGenerator;
class StairsRun;
struct StairsWinderData;

// How the treads of a winder run go round its corners: the settings, and by its class the way to spread the risers. The
// run's cell owns it; the setters take the run, whose change they announce. Lengths in feet.
class StairsWinderPattern : public AObject, public ReferenceableClass {
  RUNTIME_CLASS(StairsWinderPattern, AObject)
 public:
  using Style = StairsWinderStyle::Enum;

  explicit StairsWinderPattern(Style winderStyle = StairsWinderStyle::Balanced);
  // None for the mathematical style, which documents may hold but users cannot choose.
  static Owner<StairsWinderPattern> create(Style winderStyle);
  void copyParametersFromOther(const StairsWinderPattern& other);  // but for the style; announces nothing
  bool checkSanity(const Element* elem) const;                     // whether it is the pattern of that run

  Style getWinderStyle() const { return m_winderStyle; }
  bool isNonSinglePointStyle() const { return m_winderStyle != StairsWinderStyle::SinglePoint; }
  double getMinTreadWidthAtCorner() const { return m_minTreadWidthAtCorner; }
  void setMinTreadWidthAtCorner(Element* pElem, double minimumWidth);
  // The inside walk line lies that far from the inner boundary. The width of the narrowest tread there is a result.
  double getInsideStairPathLocation() const { return m_insideStairPathLocation; }
  void setStairsPathOffset(Element* pElem, double stairsPathOffset);
  bool isValidOffset(const Element* pElem, double offset) const;
  double getMinimumWidthOnInsideWalkline() const { return m_minimumWidthOnInsideWalkline; }
  void setMinimumWidthOnInsideWalkline(Element* pElem, double width);
  bool getHasFilletAtInnerCorner() const { return m_hasFilletAtInnerCorner; }
  void setHasFilletAtInnerCorner(Element* pElem, bool on);
  double getFilletRadiusAtInnerCorner() const { return m_filletRadiusAtInnerCorner; }
  void setFilletRadiusAtInnerCorner(Element* pElem, double filletRadiusAtInnerCorner);
  bool isValidFilletRadius(const Element* elem, double radius) const;  // tries the layout
  int getNumberOfStraightStepsAtBegin() const { return m_numberOfStraightStepsAtBegin; }
  void setNumberOfStraightStepsAtBegin(Element* pElem, int numberOfStraightStepsAtBegin);
  int getNumberOfStraightStepsAtEnd() const { return m_numberOfStraightStepsAtEnd; }
  void setNumberOfStraightStepsAtEnd(Element* pElem, int numberOfStraightStepsAtEnd);

  // -- Parameters. The cell changes the style, by replacing the pattern.
  Err listParams(const Element* pElem, Arr<ElementId>* paramIds) const;
  Owner<ParameterValue> getParameterValue(ElementId id) const;
  Err setParameterValue(Element* pElem, ElementId id, const ParameterValue* paramValue);
  TrueFalseMaybe::Enum isParameterModifiable(ElementId id) const;
  bool isValidParameterValueImpl(const StairsRun* pRun, ElementId id, const ParameterValue* pValue,
                                 Owner<FailureMessage>* poFailureMessage) const;

  // -- Lines. None for what is no winder run, or lacks its stairs or a type.
  Owner<StairsWinderData> computeWinderData(const StairsRun* run) const;
  Owner<StairsBRLinesGenerator> getBoundariesAndRisersLinesGenerator(const StairsRun* pRun) const;
  Owner<StairsBRLinesGenerator> createWinderLayoutGenerator(const StairsRun* run) const;  // only for its own run
  // Whatever the turn, the first array gets the right boundary and the second the left one.
  Err computeBoundariesAndRiserLines(const StairsRun* pRun, OwnerArr<GCurve>* pWinderInteriorBoundaries,
                                     OwnerArr<GCurve>* pWinderExteriorBoundaries,
                                     OwnerArr<GCurve>* pWinderRiserLines) const;

 private:
  virtual Owner<StairsBRLinesGenerator> makeGenerator(const StairsWinderData& data,
                                                      const OwnerArr<GCurve>& basePath) const;

  static constexpr double millimetre = 1 / 304.8;
  double m_minTreadWidthAtCorner = 72 * millimetre;
  double m_minimumWidthOnInsideWalkline = 120 * millimetre;
  double m_filletRadiusAtInnerCorner = 180 * millimetre;
  double m_insideStairPathLocation = 120 * millimetre;
  int m_numberOfStraightStepsAtBegin = 2, m_numberOfStraightStepsAtEnd = 2;
  Style m_winderStyle;
  bool m_hasFilletAtInnerCorner = false;
};

class StairsBalancedPattern : public StairsWinderPattern {
  RUNTIME_CLASS(StairsBalancedPattern, StairsWinderPattern)
 public:
  StairsBalancedPattern() : StairsWinderPattern(StairsWinderStyle::Balanced) {}

 private:
  Owner<StairsBRLinesGenerator> makeGenerator(const StairsWinderData&, const OwnerArr<GCurve>&) const override;
};

class StairsMathematicalPattern : public StairsWinderPattern {
  RUNTIME_CLASS(StairsMathematicalPattern, StairsWinderPattern)
 public:
  StairsMathematicalPattern() : StairsWinderPattern(StairsWinderStyle::Mathematical) {}

 private:
  Owner<StairsBRLinesGenerator> makeGenerator(const StairsWinderData&, const OwnerArr<GCurve>&) const override;
};

class StairsSinglePointPattern : public StairsWinderPattern {
  RUNTIME_CLASS(StairsSinglePointPattern, StairsWinderPattern)
 public:
  StairsSinglePointPattern() : StairsWinderPattern(StairsWinderStyle::SinglePoint) {}

 private:
  Owner<StairsBRLinesGenerator> makeGenerator(const StairsWinderData&, const OwnerArr<GCurve>&) const override;
};
