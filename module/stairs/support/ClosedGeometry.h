#pragma once
#include "Tarvek/Owner.h"

class Geometry;
class StairsElement;

// Copies of the bodies of the supports whose topside is closed.
Owner<Geometry> getAllClosedSupportGeometry(const StairsElement& stairs);
// The same, and the reference faces of the runs and the top faces of the landings.
Owner<Geometry> getAllClosedGeometry(const StairsElement& stairs);
