#pragma once
#include "Tarvek/ElementId.h"

// The two runs at a landing, for tests without a document.
constexpr ElementId lower(1), upper(2);
