#pragma once
#include "Tarvek/DebugModes.h"
#include "stairs/landing/LandingCurveOrder.h"
#include "stairs/landing/LandingOffsets.h"
#include "stairs/landing/StairsLandingCellBase.h"

class Face;
class StairsRun;

namespace DebugModes {
// On: a drag of a landing is measured by a dimension in place of its handles.
extern DebugMode EnalbeListeningDimOnLanding;
}  // namespace DebugModes

// A landing that the system lays out between two runs. The user widens it by offsets of its sides and, when it goes
// around three sides (a U-shape), by two middle lines.
class StairsAutomaticLandingCell : public StairsLandingCellBase {
  RUNTIME_CLASS(StairsAutomaticLandingCell, StairsLandingCellBase)
 public:
  void getAllAtoms(Arr<Atom>& atoms) const override;
  Owner<CurveLoop> getLandingBoundaries() const override;
  void setLandingBoundaries(Owner<CurveLoop> boundary);
  // Recomputes outline, path, offsets and middle lines from the joined runs. After a failure nothing has changed.
  Err layOut();
  // The curves of an outline from an older document get the names that they have today, and keep their ids.
  void nameNumberedCurves();
  // The lower run becomes the upper one, and left becomes right.
  void exchangeRuns();
  // What each curve of the outline is; none while the runs do not fit it.
  std::optional<LandingCurveOrder> getCurveOrder() const;
  // Without offsets and middle lines, as it was when it was made.
  void resetShape();

  // -- Outward offsets of the sides (StairsAutomaticLandingCell.cpp, AutomaticLandingLayout.cpp). They are stored for
  // each curve from the lower to the upper run, in feet.
  LandingOffsets getOffsets() const;
  const Arr<double>& getLeftOffsets() const { return m_leftOffsets; }
  const Arr<double>& getRightOffsets() const { return m_rightOffsets; }
  Arr<double>& getLeftOffsetsFW();
  Arr<double>& getRightOffsetsFW();

  // -- U-shape
  bool isUShape() const { return m_leftOffsets.count() == 3 || m_rightOffsets.count() == 3; }
  // Where the landing's edge towards the runs lies, and its far edge; null for other shapes.
  const GLine* getUShapeInnerMiddleLine() const;
  const GLine* getUShapeOuterMiddleLine() const { return m_oUShapeOuterMiddleLine.get(); }
  // Null clears. A line on the same carrier in plan changes nothing.
  void acquireUShapeInnerMiddleLineViaCopy(const GLine* line);
  void acquireUShapeOuterMiddleLineViaCopy(const GLine* line);
  void transformUShapeMiddleLines(const Trf& trf);
  // The curves of the outline on the two middle lines. The inner index is -1 where the runs touch and no riser lies on
  // the line; the inner curve is then a piece of the line, as long as the outer one.
  bool getUShapeMiddleLineCorresponingBoundaryIndex(int& inner, int& outer) const;
  bool getUShapeMiddleLineCorresponingBoundaryCurves(Owner<GLine>& inner, Owner<GLine>& outer) const;
  double getLandingDepth() const;  // between the middle drag lines

  // -- Lines by which the user drags the landing; the geometry steps make and name them
  const GLine* getPrevDragHandleLine() const { return m_prevDragHandleLine.get(); }
  const GLine* getNextDragHandleLine() const { return m_nextDragHandleLine.get(); }
  const GLine* getUShapeInnerMiddleDragLine() const { return m_oUShapeInnerMiddleDragLine.get(); }
  const GLine* getUShapeOuterMiddleDragLine() const { return m_oUShapeOuterMiddleDragLine.get(); }
  // Each takes the line over. Null is ignored by the first two and clears the others.
  void acquirePrevDragHandleLine(GLine* line);
  void acquireNextDragHandleLine(GLine* line);
  void acquireUShapeInnerMiddleDragLine(GLine* line);
  void acquireUShapeOuterMiddleDragLine(GLine* line);
  bool isPrevOrNextDragHandleLine(int curveId, bool* isPrevious = nullptr) const;
  bool isInnerMiddleDragLine(int curveId) const;
  bool isOuterMiddleDragLine(int curveId) const;
  // A side face that a middle line moves; the others are dragged themselves.
  bool isMiddleFaceRef(int faceId) const;
  // Where the run below (or above) meets the landing on its path, and the direction from there into the run.
  Err computePrevNextDragCtrlPosAndDir(bool previous, XYZ* position, XYZ* direction) const;

  // -- Handles and temporary dimensions; see stairs/editing
  void getPicks4KnownShapeHandleCtrls(crs::Set<Pick>& picks) const override;
  bool getShapeHandleControlDataImpl(const ADocument* document, const DBView* view, const Pick& pick,
                                     ShapeHandleControlData* data) const override;
  Err createSelfDims(ADocument* document, const Pick& pick, ElementId viewId, int viewType, const DBView* view,
                     OwnerArr<Dimension>* dimensions, Arr<ElementId>* ids) const override;
  bool getShapeHandleData(const Pick& pick, ShapeHandleControlData* data) const;  // whatever the view
  Err getActualMoveDir(const Pick* pick, XYZ& direction) const override;
  bool getConstrainingGeom(const Pick& pick, Owner<AObject>& geometry, XYZ* point) const override;
  void getSnapRefsAndFilter(const GeomRef& reference, const XYZ& point, Arr<SegInPlaneRef>& references,
                            Owner<SnapMoveFilter>* filter) const override;
  Owner<GCurve> getDragCurveForShapeHandle(const DBView* view, int curveId) const;  // none when there is none
  // Whether the run's path begins, or ends, with an arc.
  static bool shouldRotateRun(const StairsRun* run, bool atEnd, Owner<GArc>* arc = nullptr);
  // With atoms these two only append those that the drag depends on. The inner line is 0, the outer one 1.
  Err transformMiddleLine(int which, const Trf& trf, Arr<Atom>* atoms);
  Err moveAutomaticLandingEdge(const Face& side, const Trf& trf, Arr<Atom>* atoms);
  Err getTreadDepthTempDimRefs(Arr<SegInPlaneRef>& references) const;  // on the inner and the outer middle line
  Err changeLandingDepth(double depth);                                // moves the outer one; may replace this cell

  // -- While the landing becomes a sketched one
  bool getBeingCovertedToSketchedLanding() const { return m_beingCovertedToSketchedLanding; }
  void setBeingCovertedToSketchedLanding(bool converting);

  void getDetermRegenSteps(const Element& element, OwnerArr<RegenStep>& steps) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;

 private:
  Err changeLandingDepth_(double depth);
  void announceLayout();
  void storeOffsets(const LandingOffsets& offsets, const std::array<int, 2>& numOnSide);
  void setMiddleLine(Owner<GLine>& held, const GLine* line);
  void acquireLine(Owner<GLine>& held, GLine* line);
  void fieldsReplaced() override { m_fittedInnerMiddleLine = nullptr; }
  // Of a landing with three curves on both sides.
  bool isLeftSideInner(const LandingCurveOrder& order) const;

  Owner<CurveLoop> m_autoLandingBdry;
  Owner<GLine> m_prevDragHandleLine, m_nextDragHandleLine;
  Owner<GLine> m_oUShapeInnerMiddleLine, m_oUShapeOuterMiddleLine;
  Owner<GLine> m_oUShapeInnerMiddleDragLine, m_oUShapeOuterMiddleDragLine;
  Arr<double> m_leftOffsets{0, 0, 0}, m_rightOffsets{0, 0, 0};
  bool m_beingCovertedToSketchedLanding = false;
  // A run that grows past the inner line pushes the edge on to its end. The line stays, so that the edge comes back.
  mutable Owner<GLine> m_fittedInnerMiddleLine;
};
