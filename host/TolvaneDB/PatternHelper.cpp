/*
 * Gives each face of a geometry the fill pattern of its own material.
 */
#include "TolvaneDB/PatternHelper.h"

#include "Orbisk/Geometry.h"
#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(PatternHelper, 0)

void PatternHelper::generateSurfacePattern(Geometry& geometry) const {
  for (Face* face : geometry.getFaces()) face->applyFillPattern(face->getMaterialId());
}
