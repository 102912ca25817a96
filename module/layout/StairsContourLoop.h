#pragma once
#include "Orbisk/Geometry.h"

// One riser of a contour, with the piece of the outline that follows it, up to the next riser.
class StairsContourItem {
 public:
  // Takes the loops over. Either may be missing; a riser without curves is refused, and the item stays empty.
  StairsContourItem(Owner<CurveLoop>& riserCurves, double height, Owner<CurveLoop>& boundaryCurves);

  const CurveLoop* getRiserCurves() const { return m_riserCurves.get(); }
  const CurveLoop* getBoundaryCurves() const { return m_boundaryCurves.get(); }
  double getHeight() const { return m_height; }

 private:
  Owner<CurveLoop> m_riserCurves, m_boundaryCurves;  // in plan
  double m_height = 0;                               // elevation of the riser line, in feet
};

// The plan outline of a tread, a landing or a whole stairs, counter-clockwise, with the risers on it and their heights.
// Railings find their elevations with it. What is wrong with the curves gives a debug warning; the loop then is not
// valid.
class StairsContourLoop {
 public:
  // Between two risers; a boundary may be missing. Neither tread nor landing: a plain outline of copies, without items.
  StairsContourLoop(Owner<CurveLoop>& riser1, double height1, Owner<CurveLoop>& riser2, double height2,
                    Owner<CurveLoop>& boundary1, Owner<CurveLoop>& boundary2, bool isLanding, bool isTread);
  // Any number of risers from two on; takes the items out of the array.
  StairsContourLoop(OwnerArr<StairsContourItem>& items, bool isLanding, bool isTread);
  // A landing of any outline, cut so that it has two items like a tread. With a riser, the outline is the rest of the
  // way around.
  StairsContourLoop(Owner<CurveLoop>& riser, double height1, Owner<CurveLoop>& outline, double height2);

  bool isValid() const { return m_isValid; }
  bool isTread() const { return m_isTread; }
  bool isLanding() const { return m_isLanding; }
  const OwnerArr<StairsContourItem>& getItems() const { return m_items; }
  const CurveLoop* getContour() const { return m_contour.get(); }
  // Level, at the height of the first riser; null when it could not be made.
  const Face* getTreadFace() const { return m_treadFace; }

  // Of the first item; the others follow. -1 until the loop is numbered.
  int getFirstRiserNum() const { return m_firstRiserNum; }
  void setFirstRiserNum(int number) { m_firstRiserNum = number; }
  // How far behind its risers the step itself begins, where no tread board reaches up to them.
  double getDepthOfFace() const { return m_depthOfFace; }
  void setDepthOfFace(double depth) { m_depthOfFace = depth; }
  // Of the riser to which a curve of the contour belongs; -1 and -1e30 for boundary curves.
  int getRiserNumAtCurve(int contourCurve, double* height = nullptr) const;
  // The lowest riser; `flat` tells whether all are equally high.
  double getTreadHeight(bool* flat = nullptr) const;

 private:
  bool hasValidItems() const;
  void copyOutline(const std::array<const CurveLoop*, 4>& parts);
  void cutLanding(Owner<CurveLoop>& riser, double height1, const CurveLoop& outline, double height2);
  void takeItems(OwnerArr<StairsContourItem> items);
  void buildTreadFace();

  OwnerArr<StairsContourItem> m_items;
  int m_firstRiserNum = -1;
  double m_depthOfFace = 0;
  bool m_isTread, m_isLanding, m_isValid = false;
  Owner<CurveLoop> m_contour;
  Owner<Geometry> m_geometry;  // holds the face
  const Face* m_treadFace = nullptr;
};
