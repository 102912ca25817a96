#pragma once

class Geometry;

// Of the faces of all solids, in square feet; loose faces do not count.
double computeSurfaceArea(const Geometry& geometry);
// Of the level faces that look upwards.
double computeTopArea(const Geometry& geometry);
