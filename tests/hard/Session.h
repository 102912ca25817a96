#pragma once
#include <set>
#include <string>

#include "hard/Edits.h"
#include "hard/Invariants.h"

// The work of one user on one document, in steps. Every third seed begins with what an older release stored. A step is
// a transaction of one or several edits, or some of them in an edit mode; afterwards he may undo it, draw a view, or
// save and load. Each step and each edit has a number and dice of its own, so that the others stay much the same when
// some are skipped.
class Session {
 public:
  struct Settings {
    int numSteps = 0;  // every seventh seed draws curves, and takes a quarter of them
    std::set<int> skipped;
    int printing = 0;  // 1: the history as it goes, with the debug warnings; 2: and the traces of regeneration
  };

  Session(unsigned seed, Settings settings);

  void run();  // throws a Fault

  const std::string& history() const { return m_history; }
  int numEdits() const { return m_numEdits; }
  int numKeptEdits() const { return m_numKeptEdits; }  // neither they nor their transaction were refused

 private:
  // A step has the number 100 n, its transactions 100 n + 10 t, their edits 100 n + 10 t + e.
  void runStep(int number);
  void work(ADocument& document, int number);
  void workInStairs(User& user, int number, bool onNewStairs);
  void workInRailPath(User& user, int number);
  void transact(ADocument& document, int number, Edit::Place place);
  bool edit(ADocument& document, int number, Edit::Place place);
  std::unique_ptr<ADocument> saveAndLoad();

  User userAt(ADocument& document, int number) const;
  bool skips(int number) const { return m_settings.skipped.contains(number); }
  void printTrace(const ADocument& document) const;
  void tell(const ADocument& document, const std::string& text);

  unsigned m_seed;
  bool m_hasCurves;
  Settings m_settings;
  std::unique_ptr<ADocument> m_document;
  std::unique_ptr<ADocument> m_loaded;  // for some steps after a load: gets the same edits
  Inspector m_inspector;
  std::string m_history;
  int m_numEdits = 0, m_numKeptEdits = 0;
};
