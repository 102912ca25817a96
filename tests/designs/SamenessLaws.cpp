#include "designs/SamenessLaws.h"

#include <sstream>

#include "Tarvek/Vectors.h"
#include "TolvaneDB/AUnits.h"
#include "TolvaneDB/MoveElements.h"
#include "Velkin/DBView3d.h"
#include "curves/DrawnCurves.h"
#include "designs/Building.h"
#include "designs/Detours.h"
#include "designs/Portrait.h"
#include "designs/Treads.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "stairs/element/StairsElement.h"

namespace {

std::string tell(const std::string& what, const std::string& differences) {
  return differences.empty() ? "" : what + ":\n" + differences;
}

// How far rounded points may move what is built on them: the end of a wide riser lies several times farther from its
// path than a short flight is long.
double findReachOfRounding(const Design& design) { return 10 * design.place.roundedTo; }

// The design built in another place.
std::string compareBuilt(const std::string& what, const Portrait& wanted, const Design& design, double moved,
                         const Portrait::TieOfFeet& isTie = {}) {
  try {
    return tell(what, wanted.findDifferences({*build(design), design.place.trf()}, moved, isTie));
  } catch (const RefusedDesign& refusal) {
    return tell(what, refusal.what());
  }
}

std::string compareBuilt(const std::string& what, const Design& wanted, const Design& design, double moved,
                         const Portrait::TieOfFeet& isTie) {
  try {
    return compareBuilt(what, Portrait(*build(wanted), wanted.place.trf()), design, moved, isTie);
  } catch (const RefusedDesign& refusal) {
    return tell(what, refusal.what());
  }
}

std::string compareMoved(const char* what, const Portrait& wanted, const Design& design, const ADocument& document,
                         const Trf& motion, double changed = 0) {
  const std::unique_ptr<ADocument> moved = ADocument::fromBytes(document.toBytes());
  ElementIdSet picked;
  for (const auto* stairs : moved->all<StairsElement>()) picked.insert(stairs->getId());
  for (const auto* stairs : moved->all<Stairs_Legacy>()) picked.insert(stairs->getId());
  for (const auto* railing : moved->all<BaseRailing>())
    if (!railing->railingHasHost()) picked.insert(railing->getId());
  try {
    edit(*moved, "move", [&] {
      if (transformElements(*moved, picked, motion) != ErrCode::ok) throw RefusedDesign("it cannot be moved");
    });
  } catch (const RefusedDesign& refusal) {
    return tell(what, refusal.what());
  }
  return tell(what, wanted.findDifferences({*moved, Trf::concatTrf(motion, design.place.trf())}, changed));
}

bool hasEqualSides(const Design& design) { return design.construction.left == design.construction.right; }

}  // namespace

std::string findLopsidedness(const Design& design, const ADocument& document) {
  const Portrait wanted(document, design.place.trf());
  Design mirrored = design;
  mirrored.place.isMirrored = !design.place.isMirrored;
  Trf motion, mirror;
  motion.setToRotationAtPoint(design.place.origin, zAxis, 1);
  motion.origin += XYZ(7, -3, 0);
  mirror.setToMirror(design.place.origin, {0.6, 0.8, 0});
  return compareBuilt("built as its mirror image", wanted, mirrored, 2 * findReachOfRounding(design)) +
         compareMoved("moved", wanted, design, document, motion) +
         // A type keeps its sides. Left and right, which change places, are alike but for their rounding.
         (hasEqualSides(design)
              ? compareMoved("mirrored", wanted, design, document, mirror, findReachOfRounding(design))
              : "");
}

namespace {

// Where a baluster stands next to a riser, a hair decides on which step.
class Steps {
 public:
  Steps(const ADocument& document, const Trf& place) : m_place(place) {
    const DBView3d view(const_cast<ADocument*>(&document));  // which it does not change
    for (const auto& [id, element] : document.elements())
      if (as<StairsElement>(element.get()) || as<Stairs_Legacy>(element.get()))
        std::ranges::move(collectShownBodies(view, *element), std::back_inserter(m_bodies));
    for (const ShownBody& body : m_bodies) m_treads.add(body);
  }

  bool meetUnder(const Outline& bar, const Outline& other, double moved) const {
    const auto isStep = [&](const Outline& box) {
      const XYZ foot = m_place.transformPoint(atHeight((bar.getMin() + bar.getMax()) / 2, box.getMin().z));
      return m_treads.findNearest(foot, moved + drawingTolerance, foot.z - hidden, foot.z + hidden).has_value();
    };
    return isStep(bar) && isStep(other);
  }

 private:
  static constexpr double hidden = 0.01;  // of a foot in its tread
  Trf m_place;
  std::vector<ShownBody> m_bodies;
  Treads m_treads;
};

bool areOfRailings(const std::string& differences) {
  std::istringstream lines(differences);
  std::string line;
  std::getline(lines, line);  // in what
  while (std::getline(lines, line))
    if (line.find("Rail") == std::string::npos) return false;
  return true;
}

}  // namespace

std::string findTracesOfRounding(const Design& design, const ADocument& document) {
  const Portrait wanted(document, design.place.trf());
  std::optional<Steps> steps;
  std::string faults;
  for (const int micrometres : {1, 10, 100}) {
    Design rounded = design;
    rounded.place.roundedTo = micrometres / 1e6 / metresPerFoot;
    rounded.place.turn += std::log10(micrometres) + 1;  // on other axes
    const double moved = findReachOfRounding(design) + findReachOfRounding(rounded);
    const auto isTie = [&](const Outline& here, const Outline& there) {
      if (!steps) steps.emplace(document, design.place.trf());
      return steps->meetUnder(here, there, moved);
    };
    const std::string what = "rounded to " + std::to_string(micrometres) + " micrometres";
    std::string differences = compareBuilt(what, wanted, rounded, moved, isTie);
    // A bend or a baluster that just fits into a railing fits into some drawings of it, be it the one or the other.
    Design redrawn = design;
    for (int i = 0; i < 3 && !differences.empty() && areOfRailings(differences); ++i) {
      for (Design* drawing : {&redrawn, &rounded}) drawing->place.turn += 0.4;
      differences = compareBuilt(what, redrawn, rounded, moved, isTie);
    }
    faults += differences;
  }
  return faults;
}

std::string findTracesOfTheWay(const Design& design, const ADocument& document) {
  const Trf place = design.place.trf();
  const Portrait wanted(document, place);
  std::string faults = tell("loaded", wanted.findDifferences({*ADocument::fromBytes(document.toBytes()), place}));
  // Each design goes some of them, by chance.
  constexpr std::size_t share = 4;
  const std::span<const Detour> detours = allDetours();
  for (std::size_t i = static_cast<std::size_t>(design.numRisers) % share; i < detours.size(); i += share) {
    const Detour& detour = detours[i];
    const std::unique_ptr<ADocument> edited = ADocument::fromBytes(document.toBytes());
    const std::string what = std::string("after another ") + detour.name;
    std::function<void()> comeBack;
    try {
      edit(*edited, detour.name, [&] { comeBack = detour.leave(*edited, design); });
    } catch (const RefusedDesign&) {
      continue;  // the other design is no concern of this law
    }
    if (!comeBack) continue;
    try {
      edit(*edited, "back", comeBack);
      faults += tell(what, wanted.findDifferences({*edited, place}));
    } catch (const RefusedDesign& refusal) {
      faults += tell(what, refusal.what());
    }
  }
  return faults;
}
