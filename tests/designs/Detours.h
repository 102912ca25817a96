#pragma once
#include <functional>
#include <optional>
#include <span>

class ADocument;
struct Design;

// An ordinary change and what takes it back, each for a transaction of its own. Others may come between them: the old
// values are those of the moment when both were made ready.
struct Change {
  std::function<void()> make, takeBack;
};

// A way to another design and back. To add one, give it a row in the table.
struct Detour {
  // How it goes with another one. Flights are measured from an end: when both move ends, or one turns the stairs round,
  // the later change must be taken back first. What leaves a stairs short of its floor or past it, and what only an
  // undo takes back, goes alone.
  enum Company { InAnyOrder, MovesEnds, TurnsRound, Alone };

  const char* name;
  std::optional<Change> (*prepare)(ADocument& document, const Design& design);  // none when there is nothing to change
  Company company = InAnyOrder;
  bool isInEditMode = false;        // of the stairs, which is finished after each change
  const char* whyOneWay = nullptr;  // then only an undo takes it back
};
std::span<const Detour> allDetours();
