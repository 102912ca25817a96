#pragma once
#include "TolvaneDB/Atom.h"

class StairsRunAndLanding;

// The atoms on which the solids of a run or landing rest: those of its treads and risers, and those of its body.
void appendTreadAndRiserParents(const StairsRunAndLanding& component, Arr<Atom>& parents);
void appendMonolithicBodyParents(const StairsRunAndLanding& component, Arr<Atom>& parents);
