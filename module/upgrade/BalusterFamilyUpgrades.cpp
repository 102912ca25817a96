// The baluster families of older documents get the built-in parameters by which railings shape their balusters. A
// loaded symbol stands for its family; a parameter of the type is one that the instances do not hold.
#include "Sorvik/FamilyInstance.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Engine.h"
#include "upgrade/Upgraders.h"

namespace {

bool isOfBalusterCategory(const Element& element) { return element.getCategoryId() == FamilySymbol::balusterCategory; }

// The symbols and placed instances that are upgraded together. The upgrader makes an entry only by
// appending a symbol to it, so `symbols` is not empty and symbols[0] can be used without a test.
struct BalusterFamily {
  Arr<Element*> symbols, instances;  // the first symbol is the family

  // A value that a member holds already stays.
  void addInstanceParameter(ElementId parameter, double value) const {
    // Symbols and instances are treated alike here; whether a parameter belongs to the type is
    // settled by a later removal from the instances.
    for (const Arr<Element*>* members : {&symbols, &instances})
      for (Element* member : *members)
        if (!member->getParamStore().get(parameter)) member->addParamDouble(parameter, value);
  }

  // False when the family has no parameter of its own with that name.
  bool replaceByBuiltIn(const AString& name, ElementId builtIn) const {
    // The first symbol alone decides whether the family has the parameter; its members are then
    // all converted. Only the first parameter with the name is replaced.
    ADocument& document = *symbols[0]->getDocument();
    for (ElementId own : symbols[0]->getParamStore().getIds()) {
      const Element* parameter = document.getElement(own);
      if (!parameter || parameter->getName() != name) continue;
      for (const Arr<Element*>* members : {&symbols, &instances})
        for (Element* member : *members) {
          member->preTouchElement();
          // The remap turns the id `own` into the built-in one. A value already stored under the
          // built-in id has to go first, or the member would have two values for one id. A member
          // without `own` keeps its built-in value.
          if (member->getParamStore().get(own)) member->removeParam(builtIn);
          remapElementIds(*member, {{own, builtIn}});
        }
      // Only now does no member refer to the parameter any more; deleted earlier, it would leave
      // their values under the id of a missing element.
      document.deleteElementAndChildren(own);
      return true;
    }
    return false;
  }
};

// Sorts the baluster symbols and instances of the document by family and hands each family to
// upgradeFamily, which a subclass supplies.
class BalusterFamilyUpgrader : public WholeDocumentUpgrader {
  virtual void upgradeFamily(const BalusterFamily& family) = 0;

  void upgrade(ADocument& document) override {
    std::map<ElementId, BalusterFamily> families;
    // Symbols come before instances, since an instance is taken only into a family that is already
    // in the map.
    for (FamilySymbol* symbol : document.all<FamilySymbol>())
      if (isOfBalusterCategory(*symbol)) families[symbol->getPrimarySymbolId()].symbols.append(symbol);
    for (FamilyInstance* instance : document.all<FamilyInstance>())
      if (const auto family = families.find(instance->getTypeId()); family != families.end())
        family->second.instances.append(instance);
    for (const auto& entry : families) upgradeGuarded(*entry.second.symbols[0], [&] { upgradeFamily(entry.second); });
  }
};

// The values of a parameter found by name move to the built-in one. The defaults, 2.5 for the
// height and 0 for the top angle, go only to families without such a parameter, and there only to
// members without a value.
class balustersParameterIdsToBuiltInUpgrade : public BalusterFamilyUpgrader {
  void upgradeFamily(const BalusterFamily& family) override {
    if (!family.replaceByBuiltIn("Baluster Height", FamilyInstance::heightParameter))
      family.addInstanceParameter(FamilyInstance::heightParameter, 2.5);
    if (!family.replaceByBuiltIn("Top Angle", FamilyInstance::topAngleParameter))
      family.addInstanceParameter(FamilyInstance::topAngleParameter, 0);
    // For these two angles no parameter of the family is looked up, so members without a value get
    // 0.
    family.addInstanceParameter(FamilyInstance::bottomAngleParameter, 0);
    family.addInstanceParameter(FamilyInstance::slopeAngleParameter, 0);
  }
};

// Only symbols get the parameter, and one that has it keeps its value.
class balustersParameterAddPostParam : public BalusterFamilyUpgrader {
  void upgradeFamily(const BalusterFamily& family) override {
    for (Element* symbol : family.symbols)
      if (!symbol->getParamStore().get(FamilySymbol::postParameter))
        symbol->addParamInt(FamilySymbol::postParameter, 0);
  }
};

// The symbols keep their value; taking it from the instances is what makes it a parameter of the
// type.
class makePostParameterForBalustersTypeUpgrade : public BalusterFamilyUpgrader {
  void upgradeFamily(const BalusterFamily& family) override {
    for (Element* instance : family.instances) instance->removeParam(FamilySymbol::postParameter);
  }
};

// Goes by the category of the instance itself, without the grouping by family that the other
// upgrades use.
class upgradeHideBalusterInstances : public UpgraderOfEach<FamilyInstance> {
  void upgradeOne(FamilyInstance& instance) override {
    if (isOfBalusterCategory(instance)) instance.changeAppearance();
  }
};

const NumberedUpgrade<upgradeHideBalusterInstances> hideBalusters(608);
const NumberedUpgrade<balustersParameterIdsToBuiltInUpgrade> builtInBalusterParameters(719);
const NumberedUpgrade<balustersParameterAddPostParam> addPostParameter(734);
const NumberedUpgrade<makePostParameterForBalustersTypeUpgrade> postParameterOfType(735);

}  // namespace
