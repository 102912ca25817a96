#pragma once
#include <gtest/gtest.h>

#include "Lumora/Pick.h"
#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/SketchHelper.h"
#include "TolvaneDB/Transaction.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Level.h"
#include "Velkin/PlaneRef.h"
#include "Velkin/Sketch.h"
#include "Velkin/SketchPlane.h"
#include "Velkin/UserElemCurveData.h"

// An element with a sketch. It wants at least three curves, and writes 7 on each one that is drawn.
class SketchUser : public Element {
  RUNTIME_CLASS(SketchUser, Element)
 public:
  using Element::Element;
  ElementId sketchId;
  SketchHelper* getSketchHelper() override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
};

class NumberOnCurve : public UserElemCurveData {
  RUNTIME_CLASS(NumberOnCurve, UserElemCurveData)
 public:
  NumberOnCurve() = default;
  explicit NumberOnCurve(int number) : number(number) {}
  int number = 0, moves = 0;
  ElementId curveBefore;  // any other curve
  Owner<UserElemCurveData> copy() const override;
  void preMoveNotify(CurveElem&, const GCurve&, Element* user) override { moves += user != nullptr; }
};

// A document with a level at 0 and, on it, the sketch of a square of 10 ft whose corners are joined. Side i starts at
// corner i, counter-clockwise from (0, 0).
struct SquareOnLevel {
  ADocument document;
  UnrecordedWrites setUp{document};
  Level* level = nullptr;
  SketchUser* user = nullptr;
  Sketch* sketch = nullptr;

  SquareOnLevel();
  CurveElem* addCurve(Owner<GCurve> curve);
  CurveElem& side(int i) const { return *sketch->getCurveElem(sketch->getAllElements()[static_cast<std::size_t>(i)]); }
  XYZ start(int i) const { return side(i).getGeomCurve()->getEnd(0); }
  XYZ end(int i) const { return side(i).getGeomCurve()->getEnd(1); }

  // How often the sketch's step ran and told its readers. Nothing is left to do afterwards.
  int regenerate();
};

Trf shift(const XYZ& vector);
// The ends of all curves of the sketch, and the count of its loops, as text.
std::string shapeOf(const Sketch& sketch);
