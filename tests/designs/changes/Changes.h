#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "designs/building/Design.h"

class ADocument;

// An ordinary change and what takes it back, each for a transaction of its own. Others may come between them, and the
// document may be saved and loaded: they know elements by their ids, and the old values are those of the moment when
// both were made ready.
//
// A setting is taken back by setting the old one, and what was added by deleting it. What was deleted, converted or
// drawn in the place of another thing comes back by undo alone, never by making it again.
struct Change {
  using Work = std::function<void(ADocument&)>;
  Work make, takeBack;  // none where only an undo does
};

struct Situation {
  ADocument& document;
  const Design& design;
  int choice;  // any number; where there are several things to change, it tells which
};

// One that can be made ready on many designs. To add one, give it a row in the table of its topic.
struct ChangeKind {
  // Beside which others it may be made. Flights are measured from an end: when both move ends, the later change must be
  // taken back first. After some that holds for any other one. What only an undo takes back is made alone.
  enum Company { InAnyOrder, MovesEnds, LastBackFirst, Alone };

  const char* name;
  std::optional<Change> (*prepare)(const Situation& situation);  // none when there is nothing to change
  Company company = InAnyOrder;
  bool isInEditMode = false;        // of the stairs, which is finished after each change
  bool changesNosings = false;      // which moves the foot of a winder that is measured by them
  bool hasOwnTransactions = false;  // such as a command that edits the path of a rail
  bool leavesGaps = false;          // between parts, or between a railing and its steps
  bool mayLackRoom = false;         // or a held landing cannot come along; any other one can be made on each design

  Company companyIn(const Design& design) const {
    return changesNosings && design.construction.measuresWindersByNosings ? std::max(company, MovesEnds) : company;
  }
};
const std::vector<ChangeKind>& allChangeKinds();

// -- By topic
std::vector<ChangeKind> stairsChanges();
std::vector<ChangeKind> partChanges();
std::vector<ChangeKind> handleChanges();
std::vector<ChangeKind> floorChanges();
std::vector<ChangeKind> olderChanges();
std::vector<ChangeKind> railingChanges();
std::vector<ChangeKind> railingTypeChanges();
std::vector<ChangeKind> railChanges();
std::vector<ChangeKind> storeyChanges();

void putRailingOnFloor(ADocument& document);  // the first one without a host

// Somebody edits a railing that followed a side of a stairs. It is on its own from then on.
std::optional<Change> takeRailingFromStairs(const Situation& situation);
