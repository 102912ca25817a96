/*
 * Checks the questions about stairs, railings and ramps that DLLAccess_AscendraDB answers, and the
 * default types it adds to a document. Two tests are driven by tables that pair elements or
 * predicates with the expected answers, and they include elements for which the answer has to be
 * no. The last test lets the service fill a document with types and then repair a default that was
 * deleted.
 */
#include "TolvaneDB/ElemRecAccess.h"
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"
#include "legacy/railing/LegacyRailing.h"
#include "legacy/ramp/Ramp.h"
#include "legacy/ramp/RampAttributes.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "stairs/element/StairsFixture.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/run/StairsRunType.h"

namespace {

using StairsService = StairsTest;

// StairsService is another name for the StairsTest fixture, which gives these tests a suite of
// their own.
TEST_F(StairsService, LeadsFromAComponentToItsStairs) {
  const DLLAccess_AscendraDB& service = *DLLAccess_AscendraDB::getInstance();
  StairsElement& stairs = stairsBetween(*ground, *upper);
  const TestComponent& component = run(stairs, 0, 5);
  const struct {
    const Element* element;
    bool isStairs;
    // stairsOfComponent is valid for a component only, whereas forEdit leads from the stairs
    // itself as well as from its component to the stairs.
    ElementId stairsOfComponent, forEdit;
  } cases[] = {{&stairs, true, invalidElementId, stairs.getId()},
               {&component, false, stairs.getId(), stairs.getId()},
               {ground, false, invalidElementId, invalidElementId},
               {nullptr, false, invalidElementId, invalidElementId}};
  for (const auto& [element, isStairs, stairsOfComponent, forEdit] : cases) {
    // The null case is carried on as an invalid id, so the calls that take an id are tried without
    // an element too.
    const ElementId id = element ? element->getId() : invalidElementId;
    EXPECT_EQ(service.isStairsElement(element), isStairs) << id.asInteger64();
    EXPECT_EQ(service.getStairsIdOfComponent(element), stairsOfComponent) << id.asInteger64();
    EXPECT_EQ(service.isStairsComponentOrSupport({&document, id}), element == &component) << id.asInteger64();
    EXPECT_EQ(service.getStairsIdForEdit(&document, invalidElementId, id), forEdit) << id.asInteger64();
    // With a valid second argument no stairs is offered for editing, not even when the stairs
    // itself is picked.
    EXPECT_EQ(service.getStairsIdForEdit(&document, component.getId(), id), invalidElementId) << "picked in the group";
  }
  getStairsEditModeMgrForWrite(&document)->startEditing(&document, stairs.getId(), "edit", false, true);
  // The component leads to its stairs in the loop above, but no longer once that stairs is being
  // edited.
  EXPECT_EQ(service.getStairsIdForEdit(&document, invalidElementId, component.getId()), invalidElementId) << "open now";
}

TEST_F(StairsService, TellsTheKindsOfElementsApart) {
  using Service = DLLAccess_AscendraDB;
  const struct {
    bool (Service::*isOfKind)(const Element*) const;
    // Lists the class names that the predicate must accept, in the order of the elements array and
    // each followed by a space. A Ramp also counts as legacy stairs, while a landing does not
    // count for the temporary dimension cache.
    const char* classes;
  } kinds[] = {{&Service::isStairsElement, "StairsElement "},
               {&Service::isStairsRun, "StairsRun "},
               {&Service::isStairsLanding, "StairsLanding "},
               {&Service::isStairsType, "StairsType "},
               {&Service::isStairsComponentForTempDimCache, "StairsRun "},
               {&Service::isMultistoryStairs, "MultistoryStairs "},
               {&Service::isBaseRailing, "BaseRailing "},
               {&Service::isLegacyRailing, "Railing "},
               {&Service::isLegacyStairs, "Stairs_Legacy Ramp "},
               {&Service::isLegacyStairsType, "StairsAttributes "},
               {&Service::isLegacyStairsSymbol, "StairsSym_Legacy "},
               {&Service::isRamp, "Ramp "},
               {&Service::isRampType, "RampAttributes "}};
  // The elements belong to no document, so the predicates have to judge by the class alone.
  // Reordering them would break the expectation "Stairs_Legacy Ramp ".
  const Owner<Element> elements[] = {makeOwner<StairsElement>(),
                                     makeOwner<StairsRun>(),
                                     makeOwner<StairsLanding>(),
                                     makeOwner<StairsType>(),
                                     makeOwner<MultistoryStairs>(),
                                     makeOwner<BaseRailing>(),
                                     makeOwner<Railing>(),
                                     makeOwner<Stairs_Legacy>(),
                                     makeOwner<StairsAttributes>(),
                                     makeOwner<StairsSym_Legacy>(),
                                     makeOwner<Ramp>(),
                                     makeOwner<RampAttributes>()};
  // Every predicate sees all twelve elements, so one that accepts too much fails just like one
  // that misses its own class.
  for (const auto& [isOfKind, classes] : kinds) {
    std::string found;
    for (const Owner<Element>& element : elements)
      if ((Service::getInstance()->*isOfKind)(element.get()))
        found += std::string(element->getRuntimeClass_()->getClassName()) + " ";
    EXPECT_EQ(found, classes);
  }
}

TEST_F(StairsService, AddsWhatADocumentLacks) {
  DLLAccess_AscendraDB& service = *DLLAccess_AscendraDB::getInstance();
  edit([&] {
    StairsUtils::ensureStairsRelatedTypesExist(&document);
    service.addDefaultStairsType(&document);
    service.addDefaultRampType(&document);
    service.addDefaultStairsRailingType(&document);
    // Deletes the default run type on purpose, so that the correction on the next line has
    // something to mend. It runs after the types were ensured, as there would be no default to
    // delete before.
    document.deleteElementAndChildren(StairsUtils::getDefaultStairsRunTypeId(&document));
    service.correctDefaultStairsRunType(&document);
  });
  EXPECT_EQ(document.all<StairsAttributes>().count(), 1);
  EXPECT_EQ(document.all<RampAttributes>().front()->getName(), "Ramp 1");
  // The corrected default has to be a run type that the document really holds, namely the first
  // one it lists.
  EXPECT_EQ(StairsUtils::getDefaultStairsRunTypeId(&document), document.all<StairsRunType>().front()->getId());
}

}  // namespace
