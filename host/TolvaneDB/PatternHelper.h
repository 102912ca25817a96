#pragma once
#include "TolvaneDB/Cell.h"

// The cell of an element that knows the materials of its faces, for surface patterns.
class PatternHelper : public Cell {
  RUNTIME_CLASS(PatternHelper, Cell)
 public:
  struct FaceMaterial {
    bool found = false;
    ElementId id;
    bool isOfFace = false;  // the face itself names it
  };
  virtual FaceMaterial getFaceMaterial(int /*faceTag*/) const { return {}; }
};
