#pragma once

class Geometry;

// Of the faces of all solids, in square feet; loose faces do not count.
double computeSurfaceArea(const Geometry& geometry);
