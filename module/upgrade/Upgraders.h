#pragma once
#include <optional>

#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/DocumentUpgrade.h"
#include "TolvaneDB/Element.h"

// What the upgraders share. An element that refuses its upgrade is named in a debug warning and in the journal, and the
// upgrade goes on with the others. What throws outside the work on one element ends the load.

// The element may be gone afterwards. False when the work threw.
bool upgradeGuarded(const Element& element, const std::function<void()>& work);

// In ascending order of the ids, for those that were there at the start and still are.
template <class T, class Work>
void upgradeEach(ADocument& document, const Work& work) {
  for (ElementId id : document.idsOf(T::s_GetARunTimeClass()))
    if (T* element = document.get<T>(id)) upgradeGuarded(*element, [&] { work(*element); });
}

// For each member of each of the user's groups, with that group's helper.
void upgradeGroupMembers(ADocument& document, const char* failure,
                         const std::function<Err(Element& member, GroupHelper& group)>& work);

class WholeDocumentUpgrader : public DocumentUpgrader {
 public:
  int documentUpgrade(DocumentUpgradeContext& context) final;

 protected:
  virtual void upgrade(ADocument& document) = 0;
};

template <class T>
class UpgraderOfEach : public WholeDocumentUpgrader {
 protected:
  virtual void upgradeOne(T& element) = 0;
  void upgrade(ADocument& document) override {
    upgradeEach<T>(document, [this](T& element) { upgradeOne(element); });
  }
};

// A numbered upgrade in one static object; its upgrader is made anew for each load.
template <class Upgrader>
class NumberedUpgrade {
 public:
  explicit NumberedUpgrade(int number, int subNumber = 0) : m_registration(number, subNumber, {m_keeper}) {}

 private:
  DocumentUpgradeKeeper m_keeper{[] { return makeOwner<Upgrader>(); }};
  RegisterDocumentUpgrade m_registration;
};

// -- Values in the store of an element's parameters; none when absent or of another kind
std::optional<double> storedDouble(const Element& element, std::int64_t parameter);
std::optional<int> storedInteger(const Element& element, std::int64_t parameter);
// An absent length counts as 0.
void raiseToShortestCurve(Element& type, std::int64_t parameter);

// The geometry of these elements now lies one level deeper, in their symbols: the holder's references follow.
void leadReferencesIntoSymbols(Element& holder, const std::function<bool(const Element*)>& hasSymbolNow);
// The symbol's step takes over the ids that the element's own step gave, and that step goes.
void handOverGeometryStep(Element& element, int stepNumber, GeomStep* stepOfSymbol);
