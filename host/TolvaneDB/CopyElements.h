#pragma once
#include <functional>

#include "Tarvek/Err.h"
#include "Tarvek/Set.h"
#include "TolvaneDB/CopyArgs.h"

class ADocument;
class Element;
class ParamSet;
struct ResourceId;
struct Trf;

// Copies elements, with all that cannot live without them, to the same place in the same document. Every id inside the
// copies that names a copied element then names its copy. Not 0: an element refused, or a copy could not be finished;
// the caller rolls back.
Err copyElementsInPlace(ADocument* document, const ElementIdSet& ids, crs::Map<ElementId, ElementId>& newIds,
                        const ElementCuttingOptions& options = {}, ResourceId* refusal = nullptr);

// Copies and pastes as the user does: the copies look for the parents that stayed behind, go through the transform, and
// are regenerated. Needs an open transaction; on an error nothing is changed.
Err pasteElements(ADocument* document, const ElementIdSet& ids, const Trf& trf, crs::Map<ElementId, ElementId>& newIds,
                  ResourceId* refusal = nullptr);
// The same, with a step that puts the copies in their place before they look for their parents. It may name what stands
// there for a parent that stayed behind.
using PlaceCopies =
    std::function<Err(const crs::Map<ElementId, ElementId>& copies, crs::Map<ElementId, ElementId>& standIns)>;
Err pasteElements(ADocument* document, const ElementIdSet& ids, const PlaceCopies& place, const Trf& trf,
                  crs::Map<ElementId, ElementId>& newIds, ResourceId* refusal);

namespace ElementCutting {
// The stand-in of a parent in a clipboard. A paste stays within its document, where all parents are real.
inline bool isDummyParent(const ADocument*, ElementId) { return false; }
}  // namespace ElementCutting

// Each of the parameters that both have. The first refusal of the target is the answer; the others are still copied.
Err copyParams(const Element& source, Element& target, const Arr<ElementId>& ids);
void copyParams(const ParamSet& source, ParamSet& target, const Arr<ElementId>& ids);
