#include "designs/ChangeLaws.h"

#include "designs/Building.h"
#include "designs/Outing.h"
#include "fixtures/Settings.h"

namespace {

class Pairs {
 public:
  Pairs(const Design& design, const ADocument& document) : m_design(design), m_document(document) {}

  void go(const Detour& detour) { go({&detour}, true); }
  void go(const Detour& first, const Detour& second) {
    if (&first == &second || first.company == Detour::Alone || second.company == Detour::Alone) return;
    go({&first, &second}, true);
    if (first.companyIn(m_design) + second.companyIn(m_design) <= Detour::MovesEnds) go({&first, &second}, false);
  }
  const std::string& getFaults() const { return m_faults; }

 private:
  void go(const std::vector<const Detour*>& detours, bool lastBackFirst) {
    if (!m_outing) {
      m_outing.emplace(m_design, m_document);
      m_before.emplace(m_outing->look());
    }
    const std::size_t numEntries = m_outing->numEntries();
    std::vector<Change> changes;
    const auto prepare = [&](const Detour* detour) {
      std::optional<Change> change = m_outing->prepare(*detour, m_design.numRisers);
      if (!change) throw RefusedDesign("nothing to change");
      changes.push_back(std::move(*change));
    };
    const auto takeBack = [&](std::size_t i) {
      detours[i]->whyOneWay ? m_outing->undoTo(numEntries) : m_outing->carryOut(*detours[i], changes[i].takeBack);
    };
    std::string what = "after another";
    try {
      // Whoever takes the first one back first knows the old values from the design.
      if (!lastBackFirst) std::ranges::for_each(detours, prepare);
      for (std::size_t i = 0; i < detours.size(); ++i) {
        if (lastBackFirst) prepare(detours[i]);
        m_outing->carryOut(*detours[i], changes[i].make);
        what += (i > 0 ? ", then " : " ") + std::string(detours[i]->name);
      }
      if (!lastBackFirst) takeBack(0);
    } catch (const RefusedDesign& refusal) {
      // One that comes after another may lack what it needs.
      if (detours.size() == 1 && !changes.empty() && !detours[0]->mayLackRoom)
        m_faults += std::string(detours[0]->name) + " does not go: " + refusal.what();
      return m_outing->undoTo(numEntries);
    }
    if (!lastBackFirst) what += ", the first one taken back first";
    std::string differences;
    try {
      for (std::size_t i = detours.size(); i-- > (lastBackFirst ? 0U : 1U);) takeBack(i);
      differences = m_before->findDifferences(m_outing->look());
    } catch (const RefusedDesign& refusal) {
      differences = refusal.what();
    }
    if (differences.empty()) return;
    m_faults += what + ":\n" + differences;
    m_outing.reset();
  }

  const Design& m_design;
  const ADocument& m_document;
  std::optional<Outing> m_outing;
  std::optional<Appearance> m_before;
  std::string m_faults;
};

struct Errand {
  const Detour* detour;
  int choice;
  bool isTrial, isUndoneOnce, isSavedAfter;
};

class WorkingDay {
 public:
  WorkingDay(const Design& design, const ADocument& document) : m_outing(design, document) {}

  // Answers what is wrong at the first place where it is.
  std::string spend(const std::vector<Errand>& errands) {
    try {
      for (const Errand& errand : errands) {
        doIt(errand);
        if (!m_faults.empty()) break;
      }
      if (m_faults.empty()) tryCopies();
      while (!m_open.empty() && m_faults.empty()) takeBack();
    } catch (const RefusedDesign& refusal) {
      m_faults = refusal.what();
    }
    return m_faults.empty() ? "" : m_diary + ":\n" + m_faults;
  }

 private:
  struct Open {
    const Detour* detour;
    Change change;
    Appearance before;
  };

  void doIt(const Errand& errand) {
    const Detour& detour = *errand.detour;
    std::optional<Change> change = m_outing.prepare(detour, errand.choice);
    if (!change) return;
    const std::size_t numEntries = m_outing.numEntries();
    const Appearance before = m_outing.look();
    const auto make = [&] { m_outing.carryOut(detour, change->make); };
    const auto undo = [&] {
      m_outing.undoTo(numEntries);
      m_faults = before.findDifferences(m_outing.look());
      note("undone", detour);
    };
    try {
      make();
    } catch (const RefusedDesign&) {
      m_faults = before.findDifferences(m_outing.look());
      return note("refused", detour);
    }
    note("made", detour);
    if (detour.whyOneWay) return undo();
    if (errand.isUndoneOnce) {
      undo();
      if (!m_faults.empty()) return;
      make();
      note("made", detour);
    }
    if (errand.isSavedAfter) m_outing.saveAndLoad();
    m_open.push_back({&detour, std::move(*change), before});
    if (errand.isTrial || detour.company == Detour::Alone) takeBack();
  }

  void takeBack() {
    const Open last = std::move(m_open.back());
    m_open.pop_back();
    note("taken back", *last.detour);
    m_outing.carryOut(*last.detour, last.change.takeBack);
    m_faults = last.before.findDifferences(m_outing.look());
  }

  void tryCopies() {
    const std::size_t numEntries = m_outing.numEntries();
    const Appearance before = m_outing.look();
    m_outing.replaceByCopies();
    m_faults = before.findDifferences(m_outing.look());
    if (!m_faults.empty()) m_diary += ", all copied";
    m_outing.undoTo(numEntries);
  }

  void note(const char* what, const Detour& detour) {
    m_diary += (m_diary.empty() ? "" : ", ") + std::string(detour.name) + " " + what;
  }

  Outing m_outing;
  std::vector<Open> m_open;
  std::string m_diary, m_faults;
};

}  // namespace

std::string findTracesOfChanges(const Design& design, const ADocument& document) {
  Pairs pairs(design, document);
  // Each design goes some of them, and each of those once more with any other one.
  constexpr std::size_t share = 12;
  const std::vector<const Detour*> detours = Outing(design, document).findDetours();
  Dice dice(static_cast<unsigned>(design.height * 1e6));
  for (std::size_t i = static_cast<std::size_t>(dice.pick(share)); i < detours.size(); i += share) {
    pairs.go(*detours[i]);
    pairs.go(*detours[i], *detours[static_cast<std::size_t>(dice.pick(static_cast<int>(detours.size())))]);
  }
  return pairs.getFaults();
}

std::string findTracesOfWorkingDay(const Design& design, const ADocument& document) {
  const std::vector<const Detour*> detours = Outing(design, document).findDetours();
  Dice dice(static_cast<unsigned>(design.height * 1e6) + 1);
  std::vector<Errand> errands;
  for (int i = setting("DESIGN_CHANGES", 4); i > 0; --i) {
    const Detour* detour = detours[static_cast<std::size_t>(dice.pick(static_cast<int>(detours.size())))];
    errands.push_back({detour, dice.pick(1000), dice.oneIn(3), dice.oneIn(5), dice.oneIn(5)});
  }
  return findFaultsAfter(errands, [&](const auto& some) { return WorkingDay(design, document).spend(some); });
}
