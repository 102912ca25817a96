#pragma once
#include "legacy/stairs/Stairs_Legacy.h"

class RampAttributes;
class RampSym;

// A sketched stairs that climbs by the slope of its type. Riser 2k starts run k and riser 2k + 1 ends it; between two
// runs lies a landing. The record of a run holds its slope in place of a tread length. Feet and radians.
class Ramp : public Stairs_Legacy {
  RUNTIME_CLASS(Ramp, Stairs_Legacy)
 public:
  Ramp() = default;  // for loading
  Ramp(ADocument* document, ElementId rampAttrId, ElementId sketchId, ElementId baseLevelId);
  static void addDefaultRampType(ADocument* document);

  bool isARamp() const override { return true; }
  bool allowSpiralRamps() const { return getStairsVersion() >= 5; }
  ElementId getRampAttrId() const { return m_rampAttrId; }
  void setRampAttrId(ElementId id) { setField(m_rampAttrId, id, AtomKind::type); }
  RampAttributes* getRampAttributes() const;
  const RampSym* getRampSym() const;

  // -- Heights
  double getSlope() const override;  // the steepest that the type allows; 0 without one
  double getDefaultHeight() const override { return 3; }
  double getHeightAtRiser(int riser) const override { return getHeightAtRiserNew(riser); }
  double getHeightAtRiserNew(int riser) const override;
  const IntStairInfo* getRiserAtHeight(double elevation) const override;
  // Of the piece that starts at the riser; 0 when there is none. A landing leaves the angle as it is.
  double getProjectedPointHeight(const XYZ& point, int riser, double* angle = nullptr) const override;

  // -- Sketching
  int getNumDesiredRisers(double) const override { return 2; }
  int getRiserDeficit() const override;
  bool isRealRiser(int) const override { return true; }
  double getRemainingRunLength(double length, const GArc* arc, ElementId excludedRun) const override;
  bool isValidRun(double length) const override { return length > almostZero; }
  void addRun(ElementId runLine, ElementId left, ElementId right, const Arr<ElementId>& risers,
              bool continuesPrevious) override;
  // Snaps the dragged end of a run line to the length that is still missing.
  Err constrainedPoint(const CurveElem* runLine, XYZ& point, double tolerance, int end) const override;
  AString getSketchGRepText() const override;

  // -- Appearance
  ElementId getCategoryId() const override;
  ElementId convertCategoryId(ElementId categoryId) const override;
  ElementId getTextFontId() const override;
  ElementId getTreadMaterialId() const override;
  ElementId getFillerMaterialId() const override { return getTreadMaterialId(); }

  // -- What the host asks
  Err finishOrGetParents(Arr<Atom>* parents) override;
  const GeomGenerator* getBaseGStep() const override;
  bool getConstraintStepsForced(const Atom& fired, RegenStepRepository& repository) override;
  SketchHelper* getSketchHelper() override;
  MoveHelper* getMoveHelper() override;

 protected:
  void removeRunGeomSteps(ElementId runLine) override;
  void addTypeParentsOfFinish(Arr<Atom>& parents) const override;
  ElementId getTypeId_() const override { return m_rampAttrId; }
  bool isValidTypeImpl(const ARuntimeClass* record) const override;
  Err changeTypeIdImpl(ElementId typeId, ElementId*, bool) override;

 private:
  Err regenRampGInsts();
  const RampSym* findSymbolWithRuns() const;
  Owner<GLine> makeRiserChord(int riser) const;
  double getRiseOverRiserLines(int riser) const;
  double getRiseOfOldestRun(int run) const;
  std::optional<double> getLengthBehindRiser(int riser) const;
  double getSketchedRunLength(ElementId excludedRun) const;
  double getMissingRunLength(ElementId excludedRun) const;

  ElementId m_rampAttrId;
};

// In the document, with its symbol. The sketch gets the ramp as its user.
Ramp* createRamp(ADocument* document, ElementId typeId, ElementId sketchId, ElementId baseLevelId);
