#include "designs/changes/EditedCopy.h"

#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/UndoStack.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/Level.h"
#include "designs/building/Building.h"
#include "fixtures/Drawings.h"
#include "fixtures/RailingFamilies.h"
#include "frame/DocumentTypes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "railing/type/HandRailType.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/annotation/StairsPathType.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/run/StairsRun.h"

namespace {

// What no picture shows, whatever the order of the elements.
std::multiset<std::string> tellNumbers(const ADocument& document) {
  std::multiset<std::string> all;
  for (const auto* stairs : document.all<StairsElement>())
    all.insert(std::to_string(stairs->getActualNumberOfRisers()) + " of " +
               std::to_string(stairs->getDesiredNumberOfRisers()) + " risers");
  for (const auto* run : document.all<StairsRun>())
    all.insert("a flight of " + std::to_string(run->getActualNumberOfRisers()));
  const DBViewPlan plan(const_cast<ADocument*>(&document), document.all<Level>()[0]->getId());  // it does not change it
  for (const auto* stairs : document.all<Stairs_Legacy>()) {
    all.insert(std::to_string(stairs->getNumRisers()) + " risers");
    if (const auto graphics = plan.getGRep_Impl(stairs->getId()))
      for (const std::string& label : Drawing(*graphics).texts) all.insert("the label " + label);
  }
  if (const ADocWarnings* warnings = ADocWarnings::get(&document))
    for (const auto& warning : warnings->getKept().getAll())
      if (const auto message = warning->createBasicFailureMessage(&document, false))
        all.insert(message->getDescriptionText().utf8());
  return all;
}

// Numbers on each flight of the lowest storey and its walking line, in a plan.
void annotate(ADocument& document) {
  const StairsElement& stairs = *document.all<StairsElement>()[0];
  edit(document, "annotations", [&] {
    const ElementId plan = document.addElement(makeOwner<DBViewPlan>(&document, stairs.getBaseLevelId()));
    StairsPathElement::create(&document, HostOrLinkElementId(stairs.getId()),
                              getTrackedTypes(&document, TypeKinds::stairsPath)[0], plan);
    for (const ElementId run : stairs.getStairsRuns())
      NumberSystem::create(
          &document, plan, HostOrLinkElementId(run),
          *document.get<StairsRun>(run)->getNumberSystemReference(StairsNumberSystemReferenceOption::Left));
  });
}

void hangHandRails(ADocument& document) {
  edit(document, "supports of hand rails", [&] {
    const ElementId bracket = addBarSymbol(document, FamilySymbol::railSupportCategory, "bracket");
    for (HandRailType* type : document.all<HandRailType>()) {
      type->setSupportTypeId(bracket);
      type->setSupportLayout(RailSupportsLayout::FixedDistance);
      type->setSupportSpacing(2);
    }
  });
}

}  // namespace

Appearance::Appearance(const ADocument& document, const Trf& place)
    : m_portrait(document, place), m_numbers(tellNumbers(document)) {
  m_portrait.addCutPlan(document, *document.all<Level>()[0], 4);
  m_portrait.addAnnotations(document);
}

std::string Appearance::findDifferences(const Appearance& other) const {
  std::string differences = m_portrait.findDifferences(other.m_portrait);
  std::vector<std::string> gone, come;
  std::ranges::set_difference(m_numbers, other.m_numbers, std::back_inserter(gone));
  std::ranges::set_difference(other.m_numbers, m_numbers, std::back_inserter(come));
  for (const std::string& text : gone) differences += "no longer: " + text + "\n";
  for (const std::string& text : come) differences += "now: " + text + "\n";
  return differences;
}

EditedCopy::EditedCopy(const Design& design, const ADocument& document)
    : m_design(design), m_document(ADocument::fromBytes(document.toBytes())) {
  const bool isRepeated = design.numRisers % 3 == 0 && m_document->all<StairsElement>().count();
  if (isRepeated) repeatOnStoreys(*m_document, design);
  if (m_document->all<StairsElement>().count()) annotate(*m_document);
  if (design.railing.hasHandRail) hangHandRails(*m_document);
  if (design.element == Design::RailingsOnly && design.railing.balusterSpacing < 0.5)
    edit(*m_document, "floor", [&] { putRailingOnFloor(*m_document); });
  if (design.numRisers % 4 == 0)
    if (const auto change = takeRailingFromStairs({*m_document, design, design.numRisers}))
      edit(*m_document, "railing of its own", [&] { change->make(*m_document); });
}

std::vector<const ChangeKind*> EditedCopy::findChangeKinds() const {
  std::vector<const ChangeKind*> found;
  for (const ChangeKind& kind : allChangeKinds())
    if (prepare(kind, 0)) found.push_back(&kind);
  return found;
}

std::optional<Change> EditedCopy::prepare(const ChangeKind& kind, int choice) const {
  return kind.prepare({*m_document, m_design, choice});
}

void EditedCopy::carryOut(const ChangeKind& kind, const Change::Work& work) {
  const std::size_t before = numEntries();
  const auto editIt = [&] { edit(*m_document, kind.name, [&] { work(*m_document); }); };
  const Arr<StairsElement*> stairs = m_document->all<StairsElement>();
  try {
    if (kind.hasOwnTransactions) return work(*m_document);
    if (!kind.isInEditMode || !stairs.count()) return editIt();
    StairsEditScope scope(m_document.get(), kind.name);
    scope.start(stairs[0]->getId());
    editIt();
    if (scope.commit() != ErrCode::ok) throw RefusedDesign("the stairs cannot be finished\n");
  } catch (const RefusedDesign&) {
    undoTo(before);
    throw;
  }
}

Appearance EditedCopy::look() const { return {*m_document, m_design.place.trf()}; }

bool EditedCopy::areStairsFilled() const {
  return std::ranges::all_of(m_document->all<StairsElement>(), [](const StairsElement* stairs) {
    return stairs->getActualNumberOfRisers() == stairs->getDesiredNumberOfRisers();
  });
}

std::size_t EditedCopy::numEntries() const { return m_document->undoStack().numEntries(); }

void EditedCopy::undoTo(std::size_t numEntries) {
  while (m_document->undoStack().numEntries() > numEntries) m_document->undo();
}

void EditedCopy::saveAndLoad() { m_document = ADocument::fromBytes(m_document->toBytes()); }

void EditedCopy::replaceByCopies() {
  ElementIdSet all;
  const auto add = [&](const Element* element) { all.insert(element->getId()); };
  std::ranges::for_each(m_document->all<StairsElement>(), add);
  std::ranges::for_each(m_document->all<MultistoryStairs>(), add);
  std::ranges::for_each(m_document->all<Stairs_Legacy>(), add);
  std::ranges::for_each(m_document->all<BaseRailing>(), add);
  std::ranges::for_each(m_document->all<StairsPathElement>(), add);
  std::ranges::for_each(m_document->all<NumberSystem>(), add);
  edit(*m_document, "copy", [&] {
    crs::Map<ElementId, ElementId> newIds;
    if (pasteElements(m_document.get(), all, {}, newIds)) throw RefusedDesign("it cannot be copied\n");
  });
  edit(*m_document, "delete", [&] { m_document->deleteElementsAndChildren(all); });
}
