#pragma once
#include <optional>
#include <string>

#include "Tarvek/XYZ.h"

class GNode;

// From where a drawing looks at the model. What lies before the section point is cut away.
struct SvgView {
  XYZ lookingAlong{0, 0, -1};
  std::optional<XYZ> sectionPoint = {};
};
inline const SvgView planView{};
inline const SvgView axonometricView{{-1, 1, -1}};

// The shown curves, edges and texts of a tree as a text in SVG, in feet. Lines, arcs and ellipses stay what they are,
// other curves become cubics.
std::string drawSvg(const GNode& root, const SvgView& view = planView);
