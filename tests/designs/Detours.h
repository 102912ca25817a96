#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "designs/Design.h"

class ADocument;

// An ordinary change and what takes it back, each for a transaction of its own. Others may come between them, and the
// document may be saved and loaded: they know elements by their ids, and the old values are those of the moment when
// both were made ready.
struct Change {
  using Work = std::function<void(ADocument&)>;
  Work make, takeBack;
};

struct Situation {
  ADocument& document;
  const Design& design;
  int choice;  // any number; where there are several things to change, it tells which
};

// A way to another design and back. To add one, give it a row in the table of its topic.
struct Detour {
  // How it goes with another one. Flights are measured from an end: when both move ends, the later change must be taken
  // back first. After some that holds for any other one. What only an undo takes back goes alone.
  enum Company { InAnyOrder, MovesEnds, LastBackFirst, Alone };

  const char* name;
  std::optional<Change> (*prepare)(const Situation& situation);  // none when there is nothing to change
  Company company = InAnyOrder;
  bool isInEditMode = false;        // of the stairs, which is finished after each change
  const char* whyOneWay = nullptr;  // then only an undo takes it back
  bool changesNosings = false;      // which moves the foot of a winder that is measured by them
  bool hasOwnTransactions = false;  // such as a command that edits the path of a rail
  bool leavesGaps = false;          // between parts, or between a railing and its steps
  bool mayLackRoom = false;         // or a held landing cannot come along; any other one goes on each design

  Company companyIn(const Design& design) const {
    return changesNosings && design.construction.measuresWindersByNosings ? std::max(company, MovesEnds) : company;
  }
};
const std::vector<Detour>& allDetours();

// -- By topic
std::vector<Detour> stairsDetours();
std::vector<Detour> partDetours();
std::vector<Detour> handleDetours();
std::vector<Detour> floorDetours();
std::vector<Detour> olderDetours();
std::vector<Detour> railingDetours();
std::vector<Detour> railingTypeDetours();
std::vector<Detour> railDetours();
std::vector<Detour> storeyDetours();

void putRailingOnFloor(ADocument& document);  // the first one without a host

// Somebody edits a railing that followed a side of a stairs. It is on its own from then on.
std::optional<Change> takeRailingFromStairs(const Situation& situation);
