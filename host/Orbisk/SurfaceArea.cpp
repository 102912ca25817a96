#include "Orbisk/SurfaceArea.h"

#include <BRepGProp.hxx>
#include <GProp_GProps.hxx>
#include <TopoDS_Shape.hxx>

#include "Orbisk/Geometry.h"
#include "Orbisk/SolidShape.h"

double computeSurfaceArea(const Geometry& geometry) {
  if (geometry.getSolidBody().isEmpty()) return 0;
  GProp_GProps properties;
  BRepGProp::SurfaceProperties(geometry.getSolidBody().getShape()->shape(), properties);
  return properties.Mass();
}
