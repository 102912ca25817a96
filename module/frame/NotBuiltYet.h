#pragma once
#include "Tarvek/Err.h"

// Marks a call into something that the module does not have yet, so that a search lists them all. It does nothing; the
// answer is for callers that must give one.
inline Err notBuiltYet(const char* /*name*/) { return ErrCode::notApplicable; }
