// Projects from before continuous rails get their rail types, and documents lose those that do not belong in them.
#include "TolvaneDB/DocumentUpgrade.h"
#include "railing/type/HandRailType.h"
#include "railing/type/TopRailType.h"

namespace {

// The work is a template argument, so each upgrade below is its own type built from one function,
// and no class has to be written for it. The upgrader goes on whatever the function did, as the
// function returns nothing.
template <void (*work)(ADocument*)>
struct RailTypeUpgrader : DocumentUpgrader {
  int documentUpgrade(DocumentUpgradeContext& context) override {
    work(context.getDocument());
    return UpgradeControl::goOn;
  }
};

// Binds the kind at compile time, which leaves the plain one-argument function that
// RailTypeUpgrader takes. A kind given here must be an object with static storage, since it is
// bound by reference.
template <const TypeKind& kind>
void removeRailTypesInFamily(ADocument* document) {
  ContinuousRailType::removeRailTypeInFamilies(document, kind);
}

const NamedUpgrade<RailTypeUpgrader<&TopRailType::addDefaultTopRailType>> addTopRailType(
    {"AddTopRailType", 6, "F0A19665-31BD-4BA9-B67C-FDAEDD6A76C1"}, {DocUpgrades::Add2013RailingSubCategories.name});
const NamedUpgrade<RailTypeUpgrader<&removeRailTypesInFamily<TypeKinds::topRail>>> removeTopRailTypesInFamilies(
    {"RemoveTopRailTypesInFamilies", 6, "8C4D725E-D01F-403F-A7FF-C3B78C0FFF8A"}, {"AddTopRailType"});

const NamedUpgrade<RailTypeUpgrader<&HandRailType::addDefaultHandRailType>> addHandRailType(
    {"AddHandRailType", 6, "5D0F77AE-65C5-4DF2-AAD1-D6B01D90A418"}, {DocUpgrades::Add2013RailingSubCategories.name});
const NamedUpgrade<RailTypeUpgrader<&removeRailTypesInFamily<TypeKinds::handRail>>> removeHandRailTypesInFamilies(
    {"RemoveHandRailTypesInFamilies", 6, "71470011-380B-4490-9263-359A868260F6"}, {"AddHandRailType"});

// No kind is bound here: the function gets the document alone.
const NamedUpgrade<RailTypeUpgrader<&ContinuousRailType::removeBadRailTypeInProject>> removeBadTopRailTypesInProject(
    {"RemoveBadTopRailTypesInProject", 8, "48365942-61B3-424D-8D24-A5CFB7AC3764"});

}  // namespace
