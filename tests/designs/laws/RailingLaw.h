#pragma once
#include <string>

class ADocument;
class BaseRailing;

// Railings stand on what bears them, judged by the solids that a 3D view shows. Each baluster and post has its foot on
// a tread, landing, support, ramp, slab or level. Each rail lies over the path of its railing in plan, without a gap,
// and keeps its height above the nosings and above what is level. A line for each fault; empty when all is well.
std::string findRailingFaults(const ADocument& document, bool withHeightsOfRails = true);

// A part of the railing has a height or slope of its own, so that the stairs does not tell where its rails lie.
bool hasHeightsGivenByUser(const BaseRailing& railing);
