#pragma once
#include <string>

#include "designs/Design.h"

class ADocument;

// Railings still stand on what bears them once they are split at any place, or drawn again from their other end. Says
// nothing of railings that did not do so before.
std::string findFaultsOfRedrawnRailings(const Design& design, const ADocument& document);
