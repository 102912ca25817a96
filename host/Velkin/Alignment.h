#pragma once
#include "Velkin/Dimension.h"

// A dimension that says that its witnesses lie in line.
class Alignment : public Dimension {
  RUNTIME_CLASS(Alignment, Dimension)
 public:
  using Dimension::Dimension;
};
