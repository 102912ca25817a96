/*
 * Keeps copies of geometry in one list for the whole process, created at first use.
 */
#include "TolvaneDB/TempGeometry.h"

Arr<TempGeometry>& globalTempGeometries() {
  static Arr<TempGeometry> list;
  return list;
}

void addTempGeomToGlobalGeomList(const Geometry& geometry, const AString& name, const AString& group) {
  globalTempGeometries().append({geometry.copy(), name, group});
}
