#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/Err.h"

class Element;
class Face;
class GeomStep;
struct FaceHist;

// Finds the faces of a monolithic body to which walls below it may attach. Faces last until the next regeneration; the
// element must outlive the accessor.
class StairsComponentFaceAccessor {
 public:
  // Null but for straight runs and landings.
  static Owner<StairsComponentFaceAccessor> create(const Element* element);
  virtual ~StairsComponentFaceAccessor() = default;
  virtual Err getBottomFaces(Arr<const Face*>& faces) const = 0;  // appends
};

// Empties the array first; 1 for an element without an accessor.
Err getBottomFacesOfComponent(const Element* element, Arr<const Face*>* faces);
// Appends the faces of the element's solid whose key in the step matches the pattern.
Err getFacesWithGivenHistory(const GeomStep& step, const FaceHist& pattern, Arr<const Face*>* faces);
