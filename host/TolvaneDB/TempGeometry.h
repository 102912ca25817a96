#pragma once
#include "Orbisk/Geometry.h"
#include "Tarvek/AString.h"
#include "Tarvek/Arr.h"

// Intermediate solids that a developer has asked to see, by a debug switch. They belong to no document.
struct TempGeometry {
  Owner<Geometry> geometry;
  AString name, group;
};
Arr<TempGeometry>& globalTempGeometries();
void addTempGeomToGlobalGeomList(const Geometry& geometry, const AString& name, const AString& group);  // a copy
