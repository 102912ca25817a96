#pragma once
#include "layout/winder/WinderResult.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/winder/StairsWinderPattern.h"

// The cell of a winder run. Its base path is the centre line: two or three lines, the legs, that turn to one side.
class StairsWinderRunCell : public StairsCommonRunCell {
  RUNTIME_CLASS(StairsWinderRunCell, StairsCommonRunCell)
 public:
  StairsWinderRunCell() : StairsCommonRunCell(StairsRunLocationPathJustification::Left) {}
  InternalRunType::Enum getRunType() const override { return InternalRunType::Winder; }
  ElementId getSketchId() const override { return m_sketchId; }
  bool setSketchId(ElementId id) override { return changeField(m_sketchId, id), true; }

  // -- Pattern. Null only until the run hands one over.
  const StairsWinderPattern* getWinderPattern() const { return m_oWinderPattern.get(); }
  StairsWinderPattern* getWinderPatternForWrite();
  void acquireWinderPattern(StairsWinderPattern* pattern);
  void setWinderStyle(StairsWinderStyle::Enum winderStyle);  // the other settings stay

  // -- Legs
  const GLine* getBasePathSegment(int index) const;  // null after a debug warning
  Err getPlacementOrigin(XYZ& origin) const;         // the start of the location path
  Err getRefDir(XYZ& direction) const;               // of the first leg
  Err getLocationPathDirect(XYZ& axis) const;        // +Z for a left turn, -Z for a right one
  bool isCCW() const;
  int whichSideIsWinderRunOuterSide() const;  // 0 left, 1 right, -1 without a run
  // Takes these legs as the location path, with one end moved so that they hold so many treads.
  Err roundAndResetLocationPaths(const OwnerArr<GCurve>& locationPaths, bool atEnd, int treadNumber);

  // -- Treads (StairsWinderRunCell.cpp, WinderSupportPaths.cpp)
  int getTreadNumberByLocationPath() const;
  bool getTreadNumsByLocationPathSeg(Arr<int>& counts) const;  // riser lines on each leg
  // Of the narrowest tread, on the inside walk line.
  Err getMinWidthOnWalkLine(double& width) const;
  bool hasValidLayout(Owner<FailureMessage>* failure) const;
  bool wouldHaveValidLayout(const OwnerArr<GCurve>& basePath) const;

  Err generateLayoutOrGetParents(Arr<Atom>* parents) override;
  void updateMinWidthOnWalkLine() override;
  Err generateRunSupportPathCurveLoopOneSide(int side, Owner<CurveLoop>& loop) const override;
  Err generateMiddleSupportPathLoop(GeomGenerator& generator, int count, int index,
                                    Owner<CurveLoop>& loop) const override;
  void flip() override;
  bool isValidRunWidth(double width) const override;
  Err adjustBasePath(bool matchElevation, bool moveStart, bool moveEnd) override;
  Err adjustBasePathForElevationChanged(bool atBaseEnd) override;
  // Whole treads, and room for the nosings where the type measures by them; the free end moves.
  Err fitLegsToTreads();
  std::optional<Trf> fitBasePathToTreads(OwnerArr<GCurve> path, int movingEnd, int numTreads,
                                         double treadDepth) override;

  // -- Handles and temporary dimensions; see stairs/editing
  bool isValidShapeControlRefFace(const Face* face) const;  // those along fillets are no handles
  // Both outputs may be null.
  bool isShapeControlSideFaceRef(int faceId, int* legIndex, bool* isLeft) const;
  Err createSelfDims(ADocument* document, const Pick& pick, ElementId viewId, int viewType, const DBView* view,
                     OwnerArr<Dimension>* dimensions, Arr<ElementId>* ids) const override;
  Err getRefsToDimensionFrom(bool flag, const Pick& pick, Arr<TempDimData>& references) const override;
  void getPicks4KnownShapeHandleCtrls(crs::Set<Pick>& picks) const override;
  bool getShapeHandleControlDataImpl(const ADocument* document, const DBView* view, const Pick& pick,
                                     ShapeHandleControlData* data) const override;
  Err genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) override;

  void listParams_(Arr<ElementId>& ids) const override;
  Owner<ParameterValue> getParameterValue_(ElementId id) const override;
  Err setParameterValue_(ElementId id, const ParameterValue& value) override;
  int isParameterModifiable_(ElementId id) const override;
  int isValidParameterValue_(ElementId id, const ParameterValue& value, Owner<FailureMessage>* failure) const override;

 private:
  struct Lines {
    std::array<OwnerArr<GCurve>, 2> sides;  // left, right
    OwnerArr<GCurve> risers;
  };
  // On its own path when none is given.
  WinderAlgorithmResult generateLines(Lines& lines, bool withFillet = true,
                                      const OwnerArr<GCurve>* basePath = nullptr) const;
  FailureDefinitionId explainFailure(WinderAlgorithmResult result) const;
  bool hasLegs() const { return getBasePath().count() == 2 || getBasePath().count() == 3; }
  // Posts the failure when the legs cannot hold the treads.
  bool roundLegs(OwnerArr<GCurve>& legs, int numTreads, bool atEnd) const;
  void levelLegs();

  std::optional<int> findLegOfLeftCurve(int curveId) const;
  std::optional<double> getHeightAtMiddleOfLeg(int leg) const;
  // The drag lies in plan; the end is 0 at the start of the run. The location path is a copy to work on.
  Err dragLeg(int leg, const XYZ& drag);
  Err dragSide(const Face& side, int leg, const XYZ& drag);
  Err dragEnd(OwnerArr<GCurve>& location, int end, const XYZ& drag);
  Err dragOuterFace(OwnerArr<GCurve>& location, int end, const XYZ& drag);

  Owner<StairsWinderPattern> m_oWinderPattern;
  ElementId m_sketchId;  // not stored
};
