#pragma once
#include <string>

#include "sweep/tread/SolidBuild.h"

class StairsRunAndLanding;

// The space that the monolithic bodies of a component and of its neighbours may fill, one solid for each of them; see
// CutterPieces.h.
using Cutter = std::vector<Owner<Geometry>>;

// For the fillers of the component, whose step is the generator.
Err createCutterGeometry(const StairsRunAndLanding& component, const Arr<FillerRecord>& fillers,
                         const SolidBuild& build, Cutter& cutter);

// The body that was cut last. Far components and materials of treads wake the step too, and Booleans are dear: while
// filler and cutter stay the same to the last bit, so does the body.
class KeptBody {
 public:
  // Whenever the blocks of the filler are built anew.
  void forget() { m_body = nullptr; }
  // Leaves of the filler what lies in the cutter.
  Err intersect(Geometry& filler, Cutter cutter, const StairsRunAndLanding& component);
  // Whether it lies under all treads.
  bool bearsAllTreads() const { return m_bearsAllTreads; }

 private:
  std::string m_operands;  // the level at which the filler is cut, and the cutter, in their stored form
  Owner<Geometry> m_body;
  bool m_bearsAllTreads = true;
};
