#pragma once
#include "TolvaneDB/Element.h"

class StairsSupport;

struct JudgedSupport {
  ElementId id;
  bool isShort = false;
};

// Whether their neighbours leave any room to a support and to those on which that rests. They are judged together, from
// their paths and bodies, so that all of them come to the same answer whatever was stored.
std::vector<JudgedSupport> judgeSupportsBeside(const StairsSupport& support);
