#pragma once
#include "Orbisk/CurveLoop.h"

class GeomGenerator;

// Gives the line that closes a gap of an outline an id that lasts, made from the ids of its neighbours. The generator
// must outlive the helper.
class StairsGapTagHelper : public GapTagHelper {
 public:
  explicit StairsGapTagHelper(GeomGenerator& generator) : m_generator(generator) {}
  CurveId getGapTag(CurveId before, CurveId after) const override;

 private:
  GeomGenerator& m_generator;
};
