/*
 * Turns a type and two indexes into the key under which a generator hands out curve ids, and finds
 * generated faces again by such keys. Curve keys go through makeKey, which replaces graphics tags
 * by the indexes of the installed table, so setInstance has to come before the first key of a
 * tagged type. Face lookups take their indexes as they are given. A separate table leads from tags
 * back to elements.
 */
#include "curves/GeneratedIds.h"

#include "Orbisk/Geometry.h"
#include "TolvaneDB/Element.h"
#include "curves/CurveElemIdTable.h"
#include "frame/Warn.h"

namespace {
// Lives as long as the module.
std::unordered_map<int, ElementId>& uniqueTagTable() {
  static std::unordered_map<int, ElementId> table;
  return table;
}

// Borrowed and read at each mapping, so another table or null must be installed before this one is
// destroyed.
const CurveElemIdTable* installedTable = nullptr;

constexpr int typeWithTwoTags = 39;
constexpr int typesWithTags[] = {16, 23, 25, typeWithTwoTags, 40, 43, 44, 45, 46};

// A tag without an index stays as it is: when the lookup of 812 gives -1, the key holds 812.
unsigned mapIfKnown(unsigned value) {
  const int index = StairsRailingGRepConstructionUtils::mapElementIdToIndex(value);
  return index == -1 ? value : static_cast<unsigned>(index);
}

// Of type 16 only the first index is mapped, of type 39 both, of a type outside the list neither.
CurveHist makeKey(int type, unsigned first, unsigned second) {
  if (std::ranges::find(typesWithTags, type) != std::end(typesWithTags)) first = mapIfKnown(first);
  if (type == typeWithTwoTags) second = mapIfKnown(second);
  return {type, static_cast<int>(first), static_cast<int>(second)};
}
}  // namespace

const CurveElemIdTable* ElementIdToIndexHelper::getInstance() { return installedTable; }
void ElementIdToIndexHelper::setInstance(const CurveElemIdTable* table) { installedTable = table; }

namespace StairsRailingGRepConstructionUtils {

int registerUniqueTagForElementId(ElementId id) {
  const int tag = GNode::uniqueTagFromElementId(id);
  uniqueTagTable().emplace(tag, id);
  return tag;
}

std::optional<ElementId> findElementIdForUniqueTag(int tag) {
  const auto found = uniqueTagTable().find(tag);
  return found == uniqueTagTable().end() ? std::nullopt : std::optional(found->second);
}

int mapElementIdToIndex(unsigned value) {
  if (installedTable) return installedTable->getIndexFromGraphicsTag(value);
  return warnAnd("the ElementIdToIndexHelper is not ready", static_cast<int>(value));
}

void makeCurveTagKey(int type, unsigned firstIndex, unsigned secondIndex, CurveHist* key) {
  if (key) *key = makeKey(type, firstIndex, secondIndex);
}

unsigned getGeomGeneratorCurveId(GeomGenerator* generator, int type, unsigned firstIndex, unsigned secondIndex) {
  if (!generator) return warnAnd("No GeomGenerator.", noCurveId);
  return static_cast<unsigned>(generator->updateForCurve(nullptr, makeKey(type, firstIndex, secondIndex)));
}

// Not to be repeated on the same loop, since the ids just assigned would then serve as first
// indexes. Without a generator each curve gets noCurveId.
void assignGeomGeneratorCurveIds(GeomGenerator* generator, CurveLoop* loop, int type, unsigned secondIndex) {
  if (!loop) return;
  for (Owner<GCurve>& curve : loop->getCurveArray())
    if (curve) curve->setId(getGeomGeneratorCurveId(generator, type, curve->getId(), secondIndex));
}

const Face* getGeneratedFace(const GeomGenerator* generator, int type, int firstIndex, int secondIndex) {
  if (!generator) return warnAnd("pGen is null", nullptr);
  return as<Face>(generator->getGeomFromId(generator->getFaceId({type, firstIndex, secondIndex})));
}

// An element without geometry gives null quietly; a missing element or generator also warns.
const Face* getElementFace(const Element* element, int type, int firstIndex, int secondIndex) {
  if (!element) return warnAnd("pElem is null", nullptr);
  const Geometry* geometry = element->getGeometry();
  if (!geometry) return nullptr;
  if (!geometry->getGeomGenerator()) return warnAnd("No GeomGenerator.", nullptr);
  return getGeneratedFace(geometry->getGeomGenerator(), type, firstIndex, secondIndex);
}

}  // namespace StairsRailingGRepConstructionUtils
