#pragma once
#include "TolvaneDB/HelperFromFactory.h"
#include "Velkin/Dimension.h"

// Where the user cuts: at a point, or with a gap up to a second one. The tolerance is in feet.
struct SplitRequest {
  XYZ point;
  std::optional<XYZ> secondPoint = {};
  double tolerance = 0;
};

// Where the cut would be made, and the normal of the plane in which its mark is drawn.
struct SplitPlace {
  XYZ point, normal{0, 0, 1};
};

// How the split tool cuts an element in two.
class SplitHelper : public HelperFromFactory<SplitHelper> {
 public:
  using HelperFromFactory::HelperFromFactory;
  virtual bool canSplit() const { return false; }
  virtual Arr<TempDimData> computeSplitTempDims(const SplitRequest&, XYZ* /*direction*/) const { return {}; }
  virtual std::optional<SplitPlace> checkSplit(const SplitRequest&) const { return {}; }
  virtual Err splitWithCurves(const SplitRequest&, ElementId* /*newId*/) { return ErrCode::badArgument; }
};

// Splits as the user does, and regenerates. Needs an open transaction; on an error nothing is changed, and the
// document's reported failures say why.
Err splitElement(Element& element, const SplitRequest& request, ElementId* newId = nullptr);
