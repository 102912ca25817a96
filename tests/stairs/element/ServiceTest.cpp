#include "TolvaneDB/ElemRecAccess.h"
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"
#include "stairs/element/StairsFixture.h"

namespace {

using StairsService = StairsTest;

TEST_F(StairsService, LeadsFromAComponentToItsStairs) {
  const DLLAccess_AscendraDB& service = *DLLAccess_AscendraDB::getInstance();
  StairsElement& stairs = stairsBetween(*ground, *upper);
  const TestComponent& component = run(stairs, 0, 5);
  const struct {
    const Element* element;
    bool isStairs;
    ElementId stairsOfComponent, forEdit;
  } cases[] = {{&stairs, true, invalidElementId, stairs.getId()},
               {&component, false, stairs.getId(), stairs.getId()},
               {ground, false, invalidElementId, invalidElementId},
               {nullptr, false, invalidElementId, invalidElementId}};
  for (const auto& [element, isStairs, stairsOfComponent, forEdit] : cases) {
    const ElementId id = element ? element->getId() : invalidElementId;
    EXPECT_EQ(service.isStairsElement(element), isStairs) << id.asInteger64();
    EXPECT_EQ(service.getStairsIdOfComponent(element), stairsOfComponent) << id.asInteger64();
    EXPECT_EQ(service.isStairsComponentOrSupport({&document, id}), element == &component) << id.asInteger64();
    EXPECT_EQ(service.getStairsIdForEdit(&document, invalidElementId, id), forEdit) << id.asInteger64();
    EXPECT_EQ(service.getStairsIdForEdit(&document, component.getId(), id), invalidElementId) << "picked in the group";
  }
  getStairsEditModeMgrForWrite(&document)->startEditing(&document, stairs.getId(), "edit", false, true);
  EXPECT_EQ(service.getStairsIdForEdit(&document, invalidElementId, component.getId()), invalidElementId) << "open now";
}

}  // namespace
