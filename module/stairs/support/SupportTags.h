#pragma once
#include "Tarvek/Set.h"

class StairsRunAndLanding;

// The tags of supports that go with their piece of an edge, as a side gets fewer or other pieces, go to the nearest of
// those that stay or are new. They return with it.
void settleSupportTags(StairsRunAndLanding& host, const ElementIdSet& leaving, const ElementIdSet& staying);
