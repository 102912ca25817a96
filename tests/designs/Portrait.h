#pragma once
#include <functional>
#include <iosfwd>
#include <map>
#include <string>
#include <vector>

#include "Tarvek/Outline.h"
#include "Tarvek/Trf.h"

class ADocument;
class DBView;
class Element;
class Level;

// What a document shows of its stairs, ramps and railings, as sizes and places in a frame: each solid in a model view,
// and the lines of each category in an uncut plan. So it can be held against another document, whatever its ids.
class Portrait {
 public:
  Portrait(const ADocument& document, const Trf& frame);
  // Adds each line, area and solid of a plan cut so high above the level, in the model's own frame. In a mirror image
  // they differ, for cut marks and arrows slant to the same side.
  void addCutPlan(const ADocument& document, const Level& level, double cut);

  // As text, a line for each kind and, after a tab, for each thing of that kind.
  void write(std::ostream& text) const;
  static Portrait read(std::istream& text);

  // What the other one shows elsewhere, in another size or not at all, a line for each kind; empty when they are alike.
  // There any point may have moved by so many feet. Solids that differ only at their feet are alike when `isTie` says
  // so of the two boxes, which lie in the frame.
  using TieOfFeet = std::function<bool(const Outline& here, const Outline& there)>;
  std::string findDifferences(const Portrait& other, double moved = 0, const TieOfFeet& isTie = {}) const;

 private:
  Portrait() = default;

  struct Part {
    double size;          // volume or length
    Outline box, aslant;  // along the axes of the frame, and along others
    int numLines = 0;     // whose lengths add up to its size; 0 for a solid
  };
  using Parts = std::vector<Part>;
  void addSolids(const DBView& view, const Element& element, const Trf& toFrame, const std::string& where = "");
  static bool areAlike(const Part& a, const Part& b, double moved);
  static bool differAtFeet(const Part& a, const Part& b, double moved);
  static double findChange(const Part& part, double moved);

  std::map<std::string, Parts> m_parts;  // by kind
};
