#include "designs/SamenessLaws.h"

#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/AUnits.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/UndoStack.h"
#include "designs/Building.h"
#include "designs/Detours.h"
#include "designs/OpenCorners.h"
#include "designs/Portrait.h"
#include "designs/Ties.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"

namespace {

std::string tell(const std::string& what, const std::string& differences) {
  return differences.empty() ? "" : what + ":\n" + differences;
}

// How far rounded points may move what is built on them: the end of a wide riser lies several times farther from its
// path than a short flight is long.
constexpr double reachOfRisers = 5;
double findReachOfRounding(const Design& design) { return 2 * reachOfRisers * design.place.roundedTo; }

// A drawing with which others of its design are compared.
class Original {
 public:
  Original(const Design& design, const ADocument& document)
      : m_document(document), m_place(design.place.trf()), m_portrait(document, m_place) {}

  // The design built in another place.
  std::string compareBuilt(const std::string& what, const Design& design, double moved) const {
    try {
      return compare(what, {*build(design), design.place.trf()}, moved);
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
    return compare(what, {*copy, Trf::concatTrf(motion, m_place)}, moved);
  }

 private:
  std::string compare(const std::string& what, const Portrait& other, double moved) const {
    if (m_portrait.findDifferences(other, moved).empty() || hasOpenCorner(m_document, moved / reachOfRisers)) return "";
    const Ties ties(m_document, m_place, moved);
    return tell(what, m_portrait.findDifferences(other, moved, &ties));
  }

  const ADocument& m_document;
  Trf m_place;
  Portrait m_portrait;
};

// What no picture shows.
std::string tellNumbers(const ADocument& document) {
  std::ostringstream text;
  for (const auto* stairs : document.all<StairsElement>())
    text << "  " << stairs->getActualNumberOfRisers() << " of " << stairs->getDesiredNumberOfRisers() << " risers\n";
  for (const auto* run : document.all<StairsRun>()) text << "  a flight of " << run->getActualNumberOfRisers() << "\n";
  for (const auto* stairs : document.all<Stairs_Legacy>()) text << "  " << stairs->getNumRisers() << " risers\n";
  if (const ADocWarnings* warnings = ADocWarnings::get(&document))
    for (const auto& warning : warnings->getKept().getAll())
      if (const auto message = warning->createBasicFailureMessage(&document, false))
        text << "  " << message->getDescriptionText().utf8() << "\n";
  return text.str();
}

// Makes changes in a copy, takes them back and compares.
class Outing {
 public:
  Outing(const Design& design, const ADocument& document)
      : m_design(design),
        m_document(document),
        m_place(design.place.trf()),
        m_portrait(document, m_place),
        m_numbers(tellNumbers(document)) {}

  void go(const Detour& detour) { go({&detour}, true); }
  void go(const Detour& first, const Detour& second) {
    if (&first == &second || first.company == Detour::Alone || second.company == Detour::Alone) return;
    go({&first, &second}, true);
    if (first.company + second.company <= Detour::MovesEnds) go({&first, &second}, false);
  }
  const std::string& getFaults() const { return m_faults; }

 private:
  void go(const std::vector<const Detour*>& detours, bool lastBackFirst) {
    if (!m_copy) m_copy = ADocument::fromBytes(m_document.toBytes());
    const std::size_t numEntries = m_copy->undoStack().numEntries();
    const auto undo = [&] {
      while (m_copy->undoStack().numEntries() > numEntries) m_copy->undo();
    };
    std::vector<Change> changes;
    const auto prepare = [&](const Detour* detour) {
      std::optional<Change> change = detour->prepare(*m_copy, m_design);
      if (!change) throw RefusedDesign("nothing to change");
      changes.push_back(std::move(*change));
    };
    const auto takeBack = [&](std::size_t i) {
      detours[i]->whyOneWay ? undo() : carryOut(*detours[i], changes[i].takeBack);
    };
    std::string what = "after another";
    try {
      // Whoever takes the first one back first knows the old values from the design.
      if (!lastBackFirst) std::ranges::for_each(detours, prepare);
      for (std::size_t i = 0; i < detours.size(); ++i) {
        if (lastBackFirst) prepare(detours[i]);
        carryOut(*detours[i], changes[i].make);
        what += (i > 0 ? ", then " : " ") + std::string(detours[i]->name);
      }
      if (!lastBackFirst) takeBack(0);
    } catch (const RefusedDesign&) {
      return undo();  // the other designs are no concern of this law
    }
    if (!lastBackFirst) what += ", the first one taken back first";
    std::string differences;
    try {
      for (std::size_t i = detours.size(); i-- > (lastBackFirst ? 0U : 1U);) takeBack(i);
      differences = m_portrait.findDifferences({*m_copy, m_place});
      if (const std::string numbers = tellNumbers(*m_copy); numbers != m_numbers)
        differences += "it was\n" + m_numbers + "and is\n" + numbers;
    } catch (const RefusedDesign& refusal) {
      differences = refusal.what();
    }
    if (differences.empty()) return;
    m_faults += tell(what, differences);
    m_copy.reset();
  }

  void carryOut(const Detour& detour, const std::function<void()>& work) {
    const Arr<StairsElement*> stairs = m_copy->all<StairsElement>();
    if (!detour.isInEditMode || !stairs.count()) return edit(*m_copy, detour.name, work);
    StairsEditScope scope(m_copy.get(), detour.name);
    scope.start(stairs[0]->getId());
    edit(*m_copy, detour.name, work);
    if (scope.commit() != ErrCode::ok) throw RefusedDesign("the stairs cannot be finished\n");
  }

  const Design& m_design;
  const ADocument& m_document;
  Trf m_place;
  Portrait m_portrait;
  std::string m_numbers, m_faults;
  std::unique_ptr<ADocument> m_copy;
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
  return original.compareBuilt("built as its mirror image", mirrored, 2 * findReachOfRounding(design)) +
         original.compareMoved("moved", motion) +
         // A type keeps its sides. Left and right, which change places, are alike but for their rounding.
         (hasEqualSides(design) ? original.compareMoved("mirrored", mirror, findReachOfRounding(design)) : "");
}

std::string findTracesOfRounding(const Design& design, const ADocument& document) {
  const Original original(design, document);
  std::string faults;
  for (const int micrometres : {1, 10, 100}) {
    Design rounded = design;
    rounded.place.roundedTo = micrometres / 1e6 / metresPerFoot;
    rounded.place.turn += std::log10(micrometres) + 1;  // on other axes
    faults += original.compareBuilt("rounded to " + std::to_string(micrometres) + " micrometres", rounded,
                                    findReachOfRounding(design) + findReachOfRounding(rounded));
  }
  return faults;
}

std::string findTracesOfTheWay(const Design& design, const ADocument& document) {
  const Trf place = design.place.trf();
  return tell("loaded", Portrait(document, place).findDifferences({*ADocument::fromBytes(document.toBytes()), place}));
}

std::string findTracesOfChanges(const Design& design, const ADocument& document) {
  Outing outing(design, document);
  // Each design goes some of them, and each of those once more with any other one.
  constexpr std::size_t share = 3;
  const std::span<const Detour> detours = allDetours();
  Dice dice(static_cast<unsigned>(design.height * 1e6));
  for (std::size_t i = static_cast<std::size_t>(design.numRisers) % share; i < detours.size(); i += share) {
    outing.go(detours[i]);
    outing.go(detours[i], detours[static_cast<std::size_t>(dice.pick(static_cast<int>(detours.size())))]);
  }
  return outing.getFaults();
}
