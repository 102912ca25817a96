#pragma once
#include <functional>

#include "Tarvek/Owner.h"

class Face;
class GRep;
class GenericCutterBase;

namespace GRepCutVisitor {
// Gets each face that the cut made.
using FaceFinisher = std::function<void(Face&)>;

// What the cutter leaves of a tree: solids, faces and curves are cut, groups stay, and an instance that is crossed
// carries its own cut copy of the symbol. A body on which the cut fails stays whole.
Owner<GRep> cutGRep(const GRep& representation, const GenericCutterBase& cutter, const FaceFinisher& finish = {});
}  // namespace GRepCutVisitor
