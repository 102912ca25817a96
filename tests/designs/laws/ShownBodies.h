#pragma once
#include <memory>
#include <vector>

#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "Tarvek/Trf.h"

class DBView;
class Element;

// One of the bodies that a view shows of an element, at its place in the model.
struct ShownBody {
  std::shared_ptr<const GRep> graphics;  // keeps the geometry
  const Geometry* geometry;
  Trf placement, toBody;
  Outline box;
  ElementId category;  // in which it is drawn
  ElementId symbolId;  // of the nearest instance that draws it

  struct Hit {
    double z;
    XYZ normal;
  };
  // Where an upright line from the point first meets it.
  std::optional<Hit> findBelow(const XYZ& point) const { return cast(point, {0, 0, -1}); }
  std::optional<Hit> findAbove(const XYZ& point) const { return cast(point, {0, 0, 1}); }
  // The heights of the faces of a solid over or under the place that look upwards, from the highest.
  std::vector<double> findTops(const XYZ& place) const;

 private:
  bool isOver(const XYZ& place) const;  // or under it
  std::optional<Hit> cast(const XYZ& point, const XYZ& direction) const;
};

std::vector<ShownBody> collectShownBodies(const DBView& view, const Element& element);
