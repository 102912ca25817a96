#pragma once
#include <functional>
#include <optional>
#include <string>

#include "Tarvek/ElementId.h"
#include "Tarvek/XYZ.h"

class GNode;

// How the lines of a graphics style look.
struct SvgPen {
  double weight = 1;  // times that of a thin line
  bool isDashed = false;
  std::string colour = "#000";
  std::string fill = {};  // of plane faces that have the style, as those of a cut
};

// From where a drawing looks at the model. What lies before the section point is cut away.
struct SvgView {
  XYZ lookingAlong{0, 0, -1};
  std::optional<XYZ> sectionPoint = {};
  std::function<SvgPen(ElementId style)> penOf = {};
  double thinLine = 0;  // its width in feet of the model; 0: a thousandth of the sheet
};
inline const SvgView planView{};
inline const SvgView axonometricView{{-1, 1, -1}};

// What is shown of a tree as a text in SVG, in feet. Solids and loose faces hide what lies behind them, but texts lie
// on top. Solids have outlines; where the section cuts them they are filled. Lines, arcs and ellipses stay what they
// are, other curves become cubics. A node without a style or element has those of its group; the file names both.
std::string drawSvg(const GNode& root, const SvgView& view = planView);
