#pragma once
#include "stairs/run/StairsCommonRunCell.h"

class Face;

// The cell of a spiral run. Its base path is one helix over the centre line of the run. The helix's parameter is the
// angle and grows upstairs; a tread takes the angle whose chord is the tread depth.
class StairsSpiralRunCell : public StairsCommonRunCell {
  RUNTIME_CLASS(StairsSpiralRunCell, StairsCommonRunCell)
 public:
  InternalRunType::Enum getRunType() const override { return InternalRunType::Spiral; }
  const GCylindricalHelix* getBaseHelix() const;  // null after a debug warning, as the next two
  GCylindricalHelix* getBaseHelixFW();
  Owner<GCylindricalHelix> getLocationHelix() const;
  double getBasePathRadius() const;  // 1 without a helix
  XYZ getBasePoint() const;          // on the axis, as high as the start of the helix
  bool isCCW() const;
  double getAnglePerTread() const;
  // The run keeps its treads and the direction of its middle. False, and nothing changes, for what is no radius.
  bool setRadius(double radius);

  bool isValidRunWidth(double width) const override;
  Err generateLayoutOrGetParents(Arr<Atom>* parents) override;
  Err generateRunSupportPathCurveLoopOneSide(int side, Owner<CurveLoop>& loop) const override;
  Err generateMiddleSupportPathLoop(GeomGenerator& generator, int count, int index,
                                    Owner<CurveLoop>& loop) const override;
  void flip() override;
  Err adjustBasePath(bool matchElevation, bool moveStart, bool moveEnd) override;
  // With `keepEnd` the start moves.
  Err adjustBasePathForElevationChanged(bool keepEnd) override;
  std::optional<Trf> fitBasePathToTreads(OwnerArr<GCurve> path, int movingEnd, int numTreads,
                                         double treadDepth) override;
  Err createSelfDims(ADocument* document, const Pick&, ElementId viewId, int viewType, const DBView*,
                     OwnerArr<Dimension>* dimensions, Arr<ElementId>*) const override;
  void getPicks4KnownShapeHandleCtrls(crs::Set<Pick>& picks) const override;
  bool getShapeHandleControlDataImpl(const ADocument*, const DBView* view, const Pick& pick,
                                     ShapeHandleControlData* data) const override;
  Err genericTrfImpl(const Pick* pick, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) override;

 private:
  Owner<GArc> getCentreLine() const;  // the plan of the helix, at the bottom of the run
  // Takes the helix over, rising by a riser a tread from that height on.
  void setBaseHelix(GCylindricalHelix helix, double startHeight);

  // The end is 0 at the start of the run. A refused drag changes nothing.
  Err dragSide(const Face& side, const Trf& trf);
  Err dragCentre(const Trf& trf);
  Err dragEnd(int end, int numTreads);
  Err dragOuterFace(int end, double angle);
  double getDraggedAngle(int end, const Trf& trf) const;
  bool moveEndOfHelix(int end, int numTreads);
};
