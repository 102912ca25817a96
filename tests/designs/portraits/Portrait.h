#pragma once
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
  // Adds the lines and texts that stand in one view, as numbers and paths do.
  void addAnnotations(const ADocument& document);

  // As text, a line for each kind and, after a tab, for each thing of that kind.
  void write(std::ostream& text) const;
  static Portrait read(std::istream& text);

  // What a hair decides of the railings and supports of a design. The boxes lie in the frame.
  struct BorderCases {
    virtual ~BorderCases() = default;
    virtual bool areOfFoot(const Outline& baluster, const Outline& other) const = 0;  // which differ only there
    virtual bool isOfTop(const Outline& baluster) const = 0;                          // which may be cut otherwise
    virtual bool isOfNumber(const Outline& baluster) const = 0;                       // it may also be missing
    virtual bool isOfOpenPath(const Outline& support) const = 0;                      // which may have other pieces
    virtual double getSlackOfBend(const Outline& part) const = 0;  // by which that of a railing may lie elsewhere
  };
  // What the other one shows elsewhere, in another size or not at all, a line for each kind; empty when they are alike.
  // There any point may have moved by so many feet.
  std::string findDifferences(const Portrait& other, double moved = 0, const BorderCases* borderCases = nullptr) const;

 private:
  Portrait() = default;

  struct Part {
    double size;                    // volume or length
    Outline box, aslant;            // along the axes of the frame, and along others
    int numLines = 0;               // whose lengths add up to its size; 0 for a solid
    XYZ centre;                     // of those lines, which tells when one of them lies elsewhere between the others
    std::vector<XYZ> corners = {};  // of a solid, but not of one that was written
  };
  using Parts = std::vector<Part>;
  void addSolids(const DBView& view, const Element& element, const Trf& toFrame, const std::string& where = "");
  static bool areAlike(const Part& a, const Part& b, double moved);
  static bool differAtFeet(const Part& a, const Part& b, double moved);
  static bool differAtTops(const Part& a, const Part& b, double moved);
  static bool differByNeedle(const Part& a, const Part& b, double moved);
  static bool haveEqualSizes(const Part& a, const Part& b, double moved);
  static double findChange(const Part& part, double moved);

  std::map<std::string, Parts> m_parts;  // by kind
};
