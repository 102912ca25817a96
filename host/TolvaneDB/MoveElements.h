#pragma once
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"

class ADocument;
struct Trf;

// Moves, rotates or mirrors what the user picked, with all that must move too, and regenerates. Needs an open
// transaction; when anything refuses, nothing is moved.
Err transformElements(ADocument& document, const ElementIdSet& picked, const Trf& trf);
