#pragma once
#include "Tarvek/ElementId.h"

class ADocument;

// The tags of supports that go by themselves go to the one of their run or landing that is most like them, or wait
// unseen where none is left, and return with them. To be called by what has made supports after a round; it is done
// when all of them stand.
void settleSupportTags(ADocument& document, ElementId host);
