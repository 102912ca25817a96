#pragma once
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/RegenStep.h"

// A step that brings its element to its place.
class ElemTrfRegenStep : public RegenStep {
 public:
  using RegenStep::RegenStep;
  // Where a constraint wants the element. None: it only follows what it stands on, as always in this host, which moves
  // elements at once.
  virtual std::optional<ElementPosition> getDesiredPosition(const ADocument*) const { return {}; }
};
