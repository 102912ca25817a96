#pragma once
#include "Tarvek/Numbers.h"
#include "Tarvek/RuntimeClass.h"

// Chooses the tolerance with which a body is made and tested.
struct TessEpsCntrl {
  RUNTIME_RECORD(TessEpsCntrl, NoBase)
 public:
  int type = 0, version = 1;
  constexpr TessEpsCntrl() = default;
  constexpr TessEpsCntrl(int type, int version) : type(type), version(version) {}

  constexpr double tolerance() const {  // in feet
    const double base = version > 0 ? 10 * vertexTolerance : 1. / 192;
    return (type == 1 ? base / 12 : base) / (type == 2 ? 200 : 10);
  }
};
