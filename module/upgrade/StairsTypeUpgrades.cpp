// The types of component stairs in documents that have none yet, or whose types lack values.
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"
#include "frame/DocumentTypes.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunType.h"
#include "upgrade/Upgraders.h"

namespace {

// Tracks the types of each kind listed below. The result of trackTypes is ignored here, so a kind
// that cannot be tracked does not stop the others.
class TrackStairsRelatedTypesUpgrader : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override {
    using namespace TypeKinds;
    for (const TypeKind* kind : {&stairs, &run, &landing, &support, &stairsPath, &cutMark})
      trackTypes(&document, *kind);
  }
};

// Creates the types only in documents that are not family-owned and have none of them yet, so
// existing types are not doubled.
class AddComponentBasedStairsRelatedTypesUpgrader : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override {
    if (!document.isFamilyOwned() && !StairsUtils::doesStairsRelatedTypesExist(&document))
      StairsUtils::upgradeOldStairsTypes(&document, false);
  }
};

// What is switched off gets a value with which it can be switched on.
class AdjustStairsRelatedTypesDefaultParametersUpgrader : public WholeDocumentUpgrader {
  // The defaults come as a pair, feet and metres, chosen by the units of the document: a tread of
  // 2/12 ft, which is 2 inches, or 50 mm, and a riser of a quarter inch or 12.5 mm.
  void upgrade(ADocument& document) override {
    const double tread = document.getAUnits_().getUniversalUnits_(2.0 / 12, 0.05);
    const double riser = document.getAUnits_().getUniversalUnits_(0.25 / 12, 0.0125);
    // Only a type whose tread is off and whose stored thickness is practically zero is changed; a
    // thickness that somebody entered survives. The switch itself stays off.
    const auto adjustTread = [&](auto& type) {
      if (!type.getHasTread() && std::abs(type.getStoredTreadThickness()) <= almostZero) type.setTreadThickness(tread);
    };
    // The same idea for a count: 0 becomes 1 while intermediate supports remain switched off.
    upgradeEach<StairsType>(document, [](StairsType& type) {
      if (!type.getHasIntermediateSupport() && type.getNumberOfIntermediateSupports() == 0)
        type.setNumberOfIntermediateSupports(1);
    });
    upgradeEach<StairsRunType>(document, [&](StairsRunType& type) {
      adjustTread(type);
      if (!type.getHasRiser() && std::abs(type.getStoredRiserThickness()) <= almostZero) type.setRiserThickness(riser);
    });
    // Landing types have no riser to adjust, so the tread rule is all they need.
    upgradeEach<StairsLandingType>(document, adjustTread);
  }
};

class CorrectDefaultStairsRunTypeUpgrader : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override { StairsRunType::correctDefaultStairsRunType(&document); }
};

class InitializeTextTypeForStairsPathTypeUpgrader : public WholeDocumentUpgrader {
  void upgrade(ADocument& document) override {
    DLLAccess_AscendraDB::getInstance()->resetStairsPathTypeTextTypes(&document);
  }
};

const NamedUpgrade<InitializeTextTypeForStairsPathTypeUpgrader> pathTextTypeUpgrade(
    {"InitializeTextTypeForStairsPathType", 5, "47B733C0-782E-4CA8-999C-35F6AE11AABA"});
const NamedUpgrade<TrackStairsRelatedTypesUpgrader> trackStairsTypes({"TrackStairsRelatedTypes", 5,
                                                                      "5CDB140E-52F5-4819-B391-2E9061025D88", 2});
// The names in the last argument form a chain over this and the next registration: tracking, then
// adding, then adjusting. That way the adjustment also reaches types which the second upgrade has
// just added.
const NamedUpgrade<AddComponentBasedStairsRelatedTypesUpgrader> addComponentTypes(
    {"AddComponentBasedStairsRelatedTypes", 5, "9B0681FB-9AE1-48A5-98FC-046D0729F5E0", 2}, {"TrackStairsRelatedTypes"});
const NamedUpgrade<AdjustStairsRelatedTypesDefaultParametersUpgrader> adjustDefaults(
    {"AdjustStairsRelatedTypesDefaultParameters", 5, "94AC4884-F9CF-4108-A610-AB3E0909C1E0"},
    {"AddComponentBasedStairsRelatedTypes"});
const NamedUpgrade<CorrectDefaultStairsRunTypeUpgrader> correctDefaultRunType({"CorrectDefaultStairsRunType", 9,
                                                                               "008B3C5E-B46B-4B55-959B-491045E64493"});

}  // namespace
