/*
 * Measures the supports of a stairs as solids, for tests to compare volumes and count pieces.
 * Supports are looked up by the ids that the stairs holds, copies of their geometry are united
 * into one body, and the figures are read from that body. The house fixture gives access to the
 * stairs type and its supports, and wraps edits of them so that a test fails if the edit does not
 * commit or leaves faults in the document.
 */
#pragma once
#include "Orbisk/Geometry.h"
#include "fixtures/House.h"
#include "fixtures/Loops.h"
#include "stairs/element/StairsType.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportType.h"

inline std::vector<StairsSupport*> supportsOf(const StairsElement& stairs) {
  std::vector<StairsSupport*> supports;
  for (const ElementId id : stairs.getStairsSupports()) supports.push_back(stairs.getOther<StairsSupport>(id));
  return supports;
}

// A null or empty solid counts as 0 and is never handed to computeVolume.
inline double volumeOf(const Geometry* solid) {
  double volume = 0;
  if (solid && !solid->geomIsEmpty()) EXPECT_EQ(solid->computeVolume(volume), ErrCode::ok);
  return volume;
}
inline double volumeOf(const StairsSupport& support) { return volumeOf(support.getGeometry()); }

// The supports of a stairs, or of one of its sides, as one body: by how much they overlap, and of how many pieces it
// consists.
struct UnitedSupports {
  double volume = 0, overlap = 0;
  int pieces = 0;

  explicit UnitedSupports(const StairsElement& stairs, std::optional<int> side = {}) {
    Geometry all;
    OwnerArr<Geometry> bodies;
    for (const StairsSupport* support : supportsOf(stairs)) {
      // Short supports are left out, and with a side given, so are those of another side.
      if (support->getIsShort() || (side && support->getSideIdxFromUserPerspective() != *side)) continue;
      // A support that passes the filter must have geometry, since it is dereferenced here and
      // copied below.
      EXPECT_TRUE(support->getGeometry()->validate());
      overlap += volumeOf(*support);
      bodies.append(support->getGeometry()->copy());
    }
    EXPECT_EQ(uniteSolids(all, bodies), ErrCode::ok);
    volume = volumeOf(&all);
    // Sum of the single volumes less the united one: bodies of 3 and 4 that share 1 unite to 6,
    // which leaves an overlap of 1.
    overlap -= volume;
    pieces = all.numSolids();
  }
};

// A stairs of the assembled default type, which has a closed stringer on each side.
class SupportedHouse : public House {
 public:
  using House::House;

  template <class Work>
  void change(const Work& work) {
    EXPECT_EQ(edit(work), TransactionStatus::Committed);
    EXPECT_EQ(findFaults(document), "");
  }
  StairsType& type() { return *document.get<StairsType>(stairs().getTypeId()); }
  StairsSupportType& supportType(int side) {
    return *document.get<StairsSupportType>(type().getSupportTypeIdOfSide(side));
  }
  // The run must have a support on that side, because front() of an empty list is undefined.
  StairsSupport& support(int ofRun, int side) {
    return *document.get<StairsSupport>(run(ofRun).getSupportsOfSide(side).front());
  }
  void useCarriages(int inTheMiddle = 0) {
    change([&] {
      type().setLeftSupportStyle(StairsSupportStyle::Carriage);
      type().setRightSupportStyle(StairsSupportStyle::Carriage);
      type().setHasIntermediateSupport(inTheMiddle > 0);
      // With 0 the intermediate supports are switched off and their number keeps its former value.
      if (inTheMiddle) type().setNumberOfIntermediateSupports(inTheMiddle);
    });
  }
  // Equals tread / sqrt(riser^2 + tread^2), so a riser of 3 and a tread of 4 give 0.8.
  double slopeCosine() { return std::cos(std::atan2(stairs().getActualRiserHeight(), stairs().getActualTreadDepth())); }
};
