/*
 * A test fixture owns a document and keeps a transaction open on it, so a test can change railing
 * types at once. Its members add the families, profile and material, then its constructor adds the
 * default types that the accessors look up. The free functions build a baluster and pick out
 * parameter ids for comparison.
 */
#pragma once
#include "TolvaneDB/ParamEditing.h"
#include "fixtures/RailingFamilies.h"
#include "railing/type/BalusterPlacement.h"
#include "railing/type/FloorRailingAttr.h"
#include "railing/type/HandRailType.h"
#include "railing/type/NonContinuousRailStructure.h"
#include "railing/type/StairsRailingAttr.h"
#include "railing/type/TopRailType.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/types/Types.h"

// Negative values, so neither can be mistaken for the id of a rail, which starts at 2.
constexpr int toHost = -1, toTopRail = -2;
constexpr ElementId noId = invalidElementId;

// A document with two baluster families, a profile 0.2 wide, a material, the default types, and an open transaction.
class RailingTypes : public testing::Test {
 protected:
  // Runs after the member initialisers, so the transaction is already open here.
  RailingTypes() { RailingUtils::addDefaultNewRailingSystemType(&document); }

  StairsRailingAttr& system() { return *document.all<StairsRailingAttr>()[0]; }
  TopRailType& topRail() { return *document.all<TopRailType>()[0]; }
  HandRailType& handRail() { return *document.all<HandRailType>()[0]; }

  // Without a top rail, 3 high, with balusters 0.5 apart.
  StairsRailingAttr& addOlderType(int version) {
    auto& type = *document.get<StairsRailingAttr>(
        document.addSymbol(makeOwner<StairsRailingAttr>(&document, 3.0, 0, 0.5, 1, 0.0, false)));
    type.setAttrVersion(version);
    return type;
  }

  // "Rail 1", "Rail 2", ... with the ids 2, 3, ...
  static void setRailsAt(BaseRailingAttr& type, const Arr<double>& heights, ElementId profileId = noId) {
    // Every list passed on needs one entry per height.
    const std::size_t count = heights.size();
    type.setRails(heights, Arr<double>(count, 0.0), Arr<ElementId>(count, profileId), Arr<ElementId>(count, noId),
                  NonContinuousRailStructure::createDefaultNames(heights.count()));
  }

  bool isTouched(const Element& type, int kind, std::int64_t third = -1) {
    return document.regeneration().pendingWork().isTouched.contains({kind, type.getId(), third});
  }

  // The order of these members matters: the transaction needs the document, and the additions
  // below need the open transaction.
  ADocument document;
  Transaction transaction{&document, "Test"};
  const ElementId square = addBarSymbol(document, FamilySymbol::balusterCategory, "Square", 0.1);
  const ElementId round = addBarSymbol(document, FamilySymbol::balusterCategory, "Round", 0.3);
  const ElementId profile = addRailProfile(document, "Flat", 0.2);
  const ElementId oak = addMaterialNamed(document, "Oak");
};

inline BalusterInfo balusterWith(const Arr<double>& spaces, ElementId family = noId, int top = toHost) {
  return {family, "Baluster", toHost, top, spaces, 0, 0, 0, false};
}

inline std::vector<std::int64_t> listedParameters(const Element& type) {
  std::vector<std::int64_t> ids;
  // Integer division drops the last two digits: -1008605 / 100 is -10086, so -1008600 to -1008699
  // pass, as do -1150300 to -1150399.
  for (ElementId id : type.listAllParams())
    if (const std::int64_t n = id.asInteger64(); n / 100 == -10086 || n / 100 == -11503) ids.push_back(n);
  return ids;
}
