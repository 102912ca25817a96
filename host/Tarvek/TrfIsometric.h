#pragma once
#include "Tarvek/RuntimeClass.h"
#include "Tarvek/Trf.h"

// A transform that keeps lengths, as older documents hold it.
struct TrfIsometric {
  RUNTIME_RECORD(TrfIsometric, NoBase)
 public:
  Trf trf;
  const Trf& convertToTrf() const { return trf; }
};
