#include "designs/laws/ChangeLaws.h"

#include "designs/building/Building.h"
#include "designs/changes/EditedCopy.h"
#include "fixtures/Settings.h"
#include "railing/rail/ContinuousRail.h"

namespace {

class Pairs {
 public:
  Pairs(const Design& design, const ADocument& document) : m_design(design), m_document(document) {}

  void tryOut(const ChangeKind& kind) { tryOut({&kind}, true); }
  void tryOut(const ChangeKind& first, const ChangeKind& second) {
    if (&first == &second || first.company == ChangeKind::Alone || second.company == ChangeKind::Alone) return;
    tryOut({&first, &second}, true);
    if (first.companyIn(m_design) + second.companyIn(m_design) <= ChangeKind::MovesEnds)
      tryOut({&first, &second}, false);
  }
  const std::string& getFaults() const { return m_faults; }

 private:
  void tryOut(const std::vector<const ChangeKind*>& kinds, bool lastBackFirst) {
    if (!m_copy) {
      m_copy.emplace(m_design, m_document);
      m_before.emplace(m_copy->look());
    }
    const std::size_t numEntries = m_copy->numEntries();
    std::vector<Change> changes;
    const auto prepare = [&](const ChangeKind* kind) {
      std::optional<Change> change = m_copy->prepare(*kind, m_design.numRisers);
      if (!change || (kinds.size() > 1 && !change->takeBack)) throw RefusedDesign("nothing to set back");
      changes.push_back(std::move(*change));
    };
    const auto takeBack = [&](std::size_t i) {
      changes[i].takeBack ? m_copy->carryOut(*kinds[i], changes[i].takeBack) : m_copy->undoTo(numEntries);
    };
    std::string what = "after another";
    try {
      // Whoever takes the first one back first knows the old values from the design.
      if (!lastBackFirst) std::ranges::for_each(kinds, prepare);
      for (std::size_t i = 0; i < kinds.size(); ++i) {
        if (lastBackFirst) prepare(kinds[i]);
        m_copy->carryOut(*kinds[i], changes[i].make);
        if ((i + 1 < kinds.size() || !lastBackFirst) && !m_copy->areStairsFilled())
          throw RefusedDesign("nothing else may change before this is taken back");
        what += (i > 0 ? ", then " : " ") + std::string(kinds[i]->name);
      }
      if (!lastBackFirst) takeBack(0);
    } catch (const RefusedDesign& refusal) {
      // One that comes after another may lack what it needs.
      if (kinds.size() == 1 && !changes.empty() && !kinds[0]->mayLackRoom)
        m_faults += std::string(kinds[0]->name) + " cannot be made: " + refusal.what();
      return m_copy->undoTo(numEntries);
    }
    if (!lastBackFirst) what += ", the first one taken back first";
    std::string differences;
    try {
      for (std::size_t i = kinds.size(); i-- > (lastBackFirst ? 0U : 1U);) takeBack(i);
      differences = m_before->findDifferences(m_copy->look());
    } catch (const RefusedDesign& refusal) {
      differences = refusal.what();
    }
    if (differences.empty()) return;
    m_faults += what + ":\n" + differences;
    m_copy.reset();
  }

  const Design& m_design;
  const ADocument& m_document;
  std::optional<EditedCopy> m_copy;
  std::optional<Appearance> m_before;
  std::string m_faults;
};

struct PlannedChange {
  const ChangeKind* kind;
  int choice;
  bool isTrial, isUndoneOnce, isSavedAfter;
};

class WorkingDay {
 public:
  WorkingDay(const Design& design, const ADocument& document) : m_copy(design, document) {}

  // Answers what is wrong at the first place where it is.
  std::string spend(const std::vector<PlannedChange>& plan) {
    try {
      for (const PlannedChange& planned : plan) {
        doIt(planned);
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
    const ChangeKind* kind;
    Change change;
    Appearance before;
  };

  void doIt(const PlannedChange& planned) {
    const ChangeKind& kind = *planned.kind;
    std::optional<Change> change = m_copy.prepare(kind, planned.choice);
    if (!change) return;
    const std::size_t numEntries = m_copy.numEntries();
    const Appearance before = m_copy.look();
    const auto countRails = [&] { return m_copy.getDocument().all<ContinuousRail>().count(); };
    const auto numRails = countRails();
    const auto make = [&] { m_copy.carryOut(kind, change->make); };
    const auto undo = [&] {
      m_copy.undoTo(numEntries);
      m_faults = before.findDifferences(m_copy.look());
      note("undone", kind);
    };
    try {
      make();
    } catch (const RefusedDesign&) {
      m_faults = before.findDifferences(m_copy.look());
      return note("refused", kind);
    }
    note("made", kind);
    // With a rail goes what was drawn on it.
    if (!change->takeBack || (countRails() < numRails && !m_open.empty())) return undo();
    if (planned.isUndoneOnce) {
      undo();
      if (!m_faults.empty()) return;
      make();
      note("made", kind);
    }
    if (planned.isSavedAfter) m_copy.saveAndLoad();
    m_open.push_back({&kind, std::move(*change), before});
    if (planned.isTrial || kind.company == ChangeKind::Alone || !m_copy.areStairsFilled()) takeBack();
  }

  void takeBack() {
    const Open last = std::move(m_open.back());
    m_open.pop_back();
    note("taken back", *last.kind);
    m_copy.carryOut(*last.kind, last.change.takeBack);
    m_faults = last.before.findDifferences(m_copy.look());
  }

  void tryCopies() {
    const std::size_t numEntries = m_copy.numEntries();
    const Appearance before = m_copy.look();
    m_copy.replaceByCopies();
    m_faults = before.findDifferences(m_copy.look());
    if (!m_faults.empty()) m_diary += ", all copied";
    m_copy.undoTo(numEntries);
  }

  void note(const char* what, const ChangeKind& kind) {
    m_diary += (m_diary.empty() ? "" : ", ") + std::string(kind.name) + " " + what;
  }

  EditedCopy m_copy;
  std::vector<Open> m_open;
  std::string m_diary, m_faults;
};

}  // namespace

std::string findTracesOfChanges(const Design& design, const ADocument& document) {
  Pairs pairs(design, document);
  // Each design tries some of them, and each of those once more with any other one.
  constexpr std::size_t share = 12;
  const std::vector<const ChangeKind*> kinds = EditedCopy(design, document).findChangeKinds();
  Dice dice(static_cast<unsigned>(design.height * 1e6));
  for (std::size_t i = static_cast<std::size_t>(dice.pick(share)); i < kinds.size(); i += share) {
    pairs.tryOut(*kinds[i]);
    pairs.tryOut(*kinds[i], *kinds[static_cast<std::size_t>(dice.pick(static_cast<int>(kinds.size())))]);
  }
  return pairs.getFaults();
}

std::string findTracesOfWorkingDay(const Design& design, const ADocument& document) {
  const std::vector<const ChangeKind*> kinds = EditedCopy(design, document).findChangeKinds();
  Dice dice(static_cast<unsigned>(design.height * 1e6) + 1);
  std::vector<PlannedChange> plan;
  for (int i = setting("DESIGN_CHANGES", 4); i > 0; --i) {
    const ChangeKind* kind = kinds[static_cast<std::size_t>(dice.pick(static_cast<int>(kinds.size())))];
    plan.push_back({kind, dice.pick(1000), dice.oneIn(3), dice.oneIn(5), dice.oneIn(5)});
  }
  return findFaultsAfter(plan, [&](const auto& some) { return WorkingDay(design, document).spend(some); });
}
