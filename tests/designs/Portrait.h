#pragma once
#include <map>
#include <string>
#include <vector>

#include "Tarvek/Outline.h"
#include "Tarvek/Trf.h"

class ADocument;

// What a document shows of its stairs, ramps and railings, as sizes and places in a frame: each solid in a model view,
// and the lines of each category in an uncut plan. So it can be held against another document, whatever its ids.
class Portrait {
 public:
  Portrait(const ADocument& document, const Trf& frame);

  // What the other one shows elsewhere, in another size or not at all, a line for each kind; empty when they are alike.
  // There any point may have moved by so many feet.
  std::string findDifferences(const Portrait& other, double moved = 0) const;

 private:
  struct Part {
    double size;          // volume or length
    Outline box, aslant;  // along the axes of the frame, and along others
    int numLines = 0;     // whose lengths add up to its size; 0 for a solid
  };
  using Parts = std::vector<Part>;
  static bool areAlike(const Part& a, const Part& b, double moved);
  static double findChange(const Part& part, double moved);

  std::map<std::string, Parts> m_parts;  // by kind
};
