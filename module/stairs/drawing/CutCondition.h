#pragma once

// How the cut plane of a floor plan meets a stairs.
enum class CutCondition {
  NotDrawn = 0,
  Cut = 1,               // what lies above the cut is drawn as overhead
  CutAboveInstance = 2,  // in its place one looks down on the instance beneath
  WhollyBelow = 4,
};
