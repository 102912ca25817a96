#pragma once
#include "Orbisk/CurveLoop.h"

class Stairs_Legacy;

// The section of a step as the oldest generators of faces and stringers read it from the type. Feet and radians.
struct OlderRiserShape {
  double nosing = 0;
  Owner<CurveLoop> nosingProfile;
  Owner<CurveLoop> slantedNosingProfile;  // its back follows the riser
  double nosingWidth = 0;                 // in front of the slab
  bool isSlanted = false;
  double slant = 0;                              // tangent
  double faceHeight = 0, slantedHeight = 0;      // of an upright riser's sheet, and of a slanted one's
  double faceOffset = 0;                         // of its top behind the riser line
  std::optional<double> frontProfileRiserAngle;  // where the stringers can follow the profile
};

// The stairs must have a type.
OlderRiserShape computeOlderRiserShape(const Stairs_Legacy& stairs);
double getSlantOfRiserAngle(double angle);  // its tangent; 0 for a riser that lies flat
