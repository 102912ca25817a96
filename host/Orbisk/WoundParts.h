#pragma once
#include "Orbisk/Geometry.h"

// Steps that follow each other along a screw about an upright axis.
struct Repetition {
  double angle = 0, rise = 0;  // from one step to the next, both positive
  Interval heights;            // between which they are all alike
  bool haveLeaningFaces = false;
};

// A body that was swept along a helix, taken apart into its two ends and one step of those between them, if any. Our
// own booleans know no body of more than a turn, nor where a leaning face meets a wound one, and the kernel needs
// minutes for a boolean with two turns, and the same few tenths of a second for each of these parts.
class WoundParts {
 public:
  // None for another body, for one that does not rise with the steps, and for less than a turn that our own booleans
  // take as it is or that has few steps within the heights.
  static std::optional<WoundParts> split(const Geometry& wound, const Repetition& steps);

  // The end with which such a body is to be united.
  Geometry& endNear(const Geometry& other);

  // Which of two faces that fall together keeps its id.
  enum class First { Wound, Steps };
  // Replaces the solids of the result, which may be one of the operands, by what the whole body has in common with the
  // steps. Its faces are divided from step to step, and each has the id that the plain boolean would give it.
  Err intersect(const Geometry& steps, First first, Geometry& result) const;

 private:
  std::array<Owner<Geometry>, 2> m_ends;
  Owner<Geometry> m_model;
  std::vector<Trf> m_placements;  // of the model, from the start on
};
