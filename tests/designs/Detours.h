#pragma once
#include <functional>
#include <span>

class ADocument;
struct Design;

// An edit that makes another design of one, and answers the edit that takes it back; none when there is nothing to
// edit. Each is done in a transaction of its own. To add one, give it a row in the table.
struct Detour {
  const char* name;
  std::function<void()> (*leave)(ADocument& document, const Design& design);
};
std::span<const Detour> allDetours();
