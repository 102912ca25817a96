#include "designs/laws/SamenessLaws.h"

#include "Tarvek/Vectors.h"
#include "TolvaneDB/AUnits.h"
#include "TolvaneDB/MoveElements.h"
#include "designs/building/Building.h"
#include "designs/portraits/BorderCases.h"
#include "designs/portraits/OpenCorners.h"
#include "designs/portraits/Portrait.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "stairs/element/StairsElement.h"

namespace {

std::string tell(const std::string& what, const std::string& differences) {
  return differences.empty() ? "" : what + ":\n" + differences;
}

// A drawing with which others of its design are compared.
class Original {
 public:
  Original(const Design& design, const ADocument& document)
      : m_document(document), m_place(design.place.trf()), m_portrait(document, m_place) {}

  // The design built in another place.
  std::string compareBuilt(const std::string& what, const Design& design, double moved, bool isMirrored = false) const {
    try {
      return compare(what, {*build(design), design.place.trf()}, moved, isMirrored);
    } catch (const RefusedDesign& refusal) {
      return tell(what, refusal.what());
    }
  }

  std::string compareMoved(const char* what, const Trf& motion, double moved = 0) const {
    const std::unique_ptr<ADocument> copy = ADocument::fromBytes(m_document.toBytes());
    ElementIdSet picked;
    for (const auto* stairs : copy->all<StairsElement>()) picked.insert(stairs->getId());
    for (const auto* stairs : copy->all<Stairs_Legacy>()) picked.insert(stairs->getId());
    for (const auto* railing : copy->all<BaseRailing>())
      if (!railing->railingHasHost()) picked.insert(railing->getId());
    try {
      edit(*copy, "move", [&] {
        if (transformElements(*copy, picked, motion) != ErrCode::ok) throw RefusedDesign("it cannot be moved");
      });
    } catch (const RefusedDesign& refusal) {
      return tell(what, refusal.what());
    }
    return compare(what, {*copy, Trf::concatTrf(motion, m_place)}, moved, motion.determinant() < 0);
  }

 private:
  std::string compare(const std::string& what, const Portrait& other, double moved, bool isMirrored) const {
    if (m_portrait.findDifferences(other, moved).empty() || hasOpenCorner(m_document, moved / Place::reachOfRisers))
      return "";
    const BorderCases borderCases(m_document, m_place, moved, isMirrored);
    return tell(what, m_portrait.findDifferences(other, moved, &borderCases));
  }

  const ADocument& m_document;
  Trf m_place;
  Portrait m_portrait;
};

bool hasEqualSides(const Design& design) { return design.construction.left == design.construction.right; }

}  // namespace

std::string findLopsidedness(const Design& design, const ADocument& document) {
  const Original original(design, document);
  Design mirrored = design;
  mirrored.place.isMirrored = !design.place.isMirrored;
  Trf motion, mirror;
  motion.setToRotationAtPoint(design.place.origin, zAxis, 1);
  motion.origin += XYZ(7, -3, 0);
  mirror.setToMirror(design.place.origin, {0.6, 0.8, 0});
  return original.compareBuilt("built as its mirror image", mirrored, 2 * design.place.findReachOfRounding(), true) +
         original.compareMoved("moved", motion) +
         // A type keeps its sides. Left and right, which change places, are alike but for their rounding.
         (hasEqualSides(design) ? original.compareMoved("mirrored", mirror, design.place.findReachOfRounding()) : "");
}

std::string findTracesOfRounding(const Design& design, const ADocument& document) {
  const Original original(design, document);
  std::string faults;
  for (const int micrometres : {1, 10, 100}) {
    Design rounded = design;
    rounded.place.roundedTo = micrometres / 1e6 / metresPerFoot;
    rounded.place.turn += std::log10(micrometres) + 1;  // on other axes
    faults += original.compareBuilt("rounded to " + std::to_string(micrometres) + " micrometres", rounded,
                                    design.place.findReachOfRounding() + rounded.place.findReachOfRounding());
  }
  return faults;
}

std::string findTracesOfStoring(const Design& design, const ADocument& document) {
  const Trf place = design.place.trf();
  return tell("loaded", Portrait(document, place).findDifferences({*ADocument::fromBytes(document.toBytes()), place}));
}
