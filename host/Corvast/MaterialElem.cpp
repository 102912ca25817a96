/*
 * Stores a material's name and lets the material browser offer nothing but materials.
 */
#include "Corvast/MaterialElem.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ParamDef.h"

RUNTIME_CLASS_IMPL(MaterialElem, 1, makeADDEntry("m_name", &Self::m_name))

bool ParamDefMaterialBrowse::offers(const Element& element) const { return as<MaterialElem>(&element); }
