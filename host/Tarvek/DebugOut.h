#pragma once
#include "Tarvek/ADumpContext.h"

// Where dumps for developers go. Whoever reads it empties it.
ADumpContext& dbgOut();
