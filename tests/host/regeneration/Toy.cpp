/*
 * Registers the toy classes; the table of Toy names only m_values.
 */
#include "host/regeneration/Toy.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(ToyStep, 1)
RUNTIME_CLASS_IMPL(OtherToyStep, 1)
RUNTIME_CLASS_IMPL(Toy, 1, makeADDEntry("m_values", &Self::m_values))
