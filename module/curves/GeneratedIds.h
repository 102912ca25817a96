#pragma once
#include <optional>

#include "Orbisk/GeomGenerator.h"
#include "Tarvek/ElementId.h"

class CurveElemIdTable;
class CurveLoop;
class Element;
class Face;

// While the geometry of a sketched stairs is made, keys that hold graphics tags of sketch lines are mapped to the
// indexes of these lines, which last longer. At most one table is installed; it is not owned.
namespace ElementIdToIndexHelper {
const CurveElemIdTable* getInstance();
void setInstance(const CurveElemIdTable* table);
}  // namespace ElementIdToIndexHelper

// The two ways in which generated curves and faces are found again: graphics tags that stand for sketch lines, and ids
// that a generator gives to keys. An id is the unsigned form of what the generator hands out; noCurveId is none.
namespace StairsRailingGRepConstructionUtils {
// -- Graphics tags. The first element registered for a tag stays.
int registerUniqueTagForElementId(ElementId id);
std::optional<ElementId> findElementIdForUniqueTag(int tag);

// -- Keys of curves. Of some types the indexes are graphics tags, which are mapped first.
int mapElementIdToIndex(unsigned value);
void makeCurveTagKey(int type, unsigned firstIndex, unsigned secondIndex, CurveHist* key);
unsigned getGeomGeneratorCurveId(GeomGenerator* generator, int type, unsigned firstIndex, unsigned secondIndex);
// Each curve's present id becomes the first index of its key.
void assignGeomGeneratorCurveIds(GeomGenerator* generator, CurveLoop* loop, int type, unsigned secondIndex);

// -- Faces by their key; null when there is none
const Face* getGeneratedFace(const GeomGenerator* generator, int type, int firstIndex, int secondIndex);
const Face* getElementFace(const Element* element, int type, int firstIndex, int secondIndex);
}  // namespace StairsRailingGRepConstructionUtils
