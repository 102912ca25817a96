#pragma once
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"

class ADocument;
class Element;
class GLine;
class Pick;
struct Trf;

// Moves, rotates or mirrors what the user picked, with all that must move too, and regenerates. Needs an open
// transaction; when anything refuses, nothing is moved, and the errors stand in the
// document's reported failures.
Err transformElements(ADocument& document, const ElementIdSet& picked, const Trf& trf);
// The same for one pick, which may name a part of an element, such as a handle.
Err transformPick(ADocument& document, const Pick& pick, const Trf& trf);

// Pins or unpins an element as the user does; false when it cannot be pinned.
bool setPositionLocked(Element& element, bool locked);

Trf rotationAbout(const GLine& axis, double angle);
