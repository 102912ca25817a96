/*
 * Runs posted warnings, helper factories and parameter edits against a real document. The fixture
 * commits two steps, and each call of update has a transaction of its own, so that one undo takes
 * back one change. What the document keeps is read back as a string of types and element ids,
 * which checks the order as well. The expected strings rely on the two elements having the ids 1
 * and 2.
 */
#include <gtest/gtest.h>

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/HelperFactory.h"
#include "TolvaneDB/ParamEditing.h"
#include "TolvaneDB/ParamTable.h"
#include "TolvaneDB/Transaction.h"

namespace {

class Step : public Element {
  RUNTIME_CLASS(Step, Element)
 public:
  using Element::Element;
};
class Landing : public Step {
  RUNTIME_CLASS(Landing, Step)
};

// Helpers are made by the factory registered for the class of an element or, failing that, for its
// nearest base class that has one.
struct HeightHelper {
  using FactorySlot = HelperFactorySlot<HeightHelper>;
  virtual ~HeightHelper() = default;
  virtual double getHeight() const = 0;
};
template <int Height>
struct FixedHeight : HeightHelper {
  // The factory hands over the element, which a fixed height has no use for.
  explicit FixedHeight(Element&) {}
  double getHeight() const override { return Height; }
};

}  // namespace

RUNTIME_CLASS_IMPL(Step, 1)
RUNTIME_CLASS_IMPL(Landing, 1)
REGISTERED_LIST(HelperFactorySlot<HeightHelper>)

namespace {

struct Warnings : testing::Test {
  ADocument document;
  ElementId first, second;

  Warnings() {
    Transaction transaction(&document, "steps");
    first = document.addElement(makeOwner<Step>(ControlledDocAccess(&document)));
    second = document.addElement(makeOwner<Step>(ControlledDocAccess(&document)));
    transaction.commit();
  }
  // A false condition is committed too, since taking a warning away is a change that undo must be
  // able to reverse.
  void update(const BasicWarning& warning, bool condition) {
    Transaction transaction(&document, "warning");
    EXPECT_EQ(warning.updateWarning(&document, condition), 0);
    transaction.commit();
  }
  // Kept warnings as "type:id".
  std::string kept() const {
    std::string out;
    // A document may have no warnings object, which counts as nothing kept.
    const ADocWarnings* warnings = ADocWarnings::get(&document);
    if (!warnings) return out;
    for (const auto& warning : warnings->getKept().getAll()) {
      ElementIdSet ids;
      warning->elemsPosted(ids);
      // The warnings posted in these tests name one element each, so the first id is enough.
      out += AString::format("%d:%d ", warning->getWarningType(), ids[0]).utf8();
    }
    return out;
  }
};

TEST_F(Warnings, KeptOnceWhileTheConditionHoldsAndUndone) {
  update(BasicWarning(second, BasicWarningType::RampMissesTop), true);
  update(BasicWarning(second, BasicWarningType::FlightsMissMultistoryTop), true);
  update(BasicWarning(first, BasicWarningType::RampMissesTop), true);
  // The same type for the same element is already kept, so this adds nothing.
  update(BasicWarning(first, BasicWarningType::RampMissesTop), true);
  // The order is by type and then by element, not by the time of posting, which was 17:2, 2:2,
  // 17:1.
  EXPECT_EQ(kept(), "2:2 17:1 17:2 ");
  update(BasicWarning(first, BasicWarningType::RampMissesTop), false);
  EXPECT_EQ(kept(), "2:2 17:2 ");
  // Takes back the last transaction, the one that removed 17:1.
  EXPECT_TRUE(document.undo());
  EXPECT_EQ(kept(), "2:2 17:1 17:2 ");
  // Without a document the call does nothing and still returns 0.
  EXPECT_EQ(BasicWarning(first, BasicWarningType::StairsMissTop).updateWarning(nullptr, true), 0);
}

TEST_F(Warnings, GoWithTheirElements) {
  update(BasicWarning(first, BasicWarningType::RampMissesTop), true);
  update(BasicWarning(second, BasicWarningType::RampMissesTop), true);
  Transaction transaction(&document, "delete");
  EXPECT_EQ(DeleteElements(first).execute(&document), 0);
  // This drops the warning of the deleted element while the transaction is still open.
  document.regenerate();
  EXPECT_EQ(kept(), "17:2 ");
  document.deleteElementAndChildren(second);  // which leaves nothing to regenerate
  transaction.commit();
  EXPECT_EQ(kept(), "");
  // Both deletions belong to one transaction, so a single undo brings back both warnings.
  document.undo();
  EXPECT_EQ(kept(), "17:1 17:2 ");
}

TEST_F(Warnings, NearestHelperFactoryWins) {
  const HelperImpl::HelperFactory<FixedHeight<1>, HeightHelper::FactorySlot> steps(Step::s_GetARunTimeClass());
  // Landing has no factory of its own yet, so the one for its base class Step answers with 1.
  Landing landing;
  EXPECT_EQ(HeightHelper::FactorySlot::createHelper(&landing)->getHeight(), 1);
  const HelperImpl::HelperFactory<FixedHeight<2>, HeightHelper::FactorySlot> landings(Landing::s_GetARunTimeClass());
  EXPECT_EQ(HeightHelper::FactorySlot::createHelper(&landing)->getHeight(), 2);
  // The factory for the derived class must not take over plain steps.
  EXPECT_EQ(HeightHelper::FactorySlot::createHelper(document.getElement(first))->getHeight(), 1);
  EXPECT_FALSE(HeightHelper::FactorySlot::createHelper(static_cast<const Element*>(nullptr)));
}

TEST_F(Warnings, EditorRefusesWhatTheDefinitionForbids) {
  const ElementId width(-77);
  const ParamTableInit registration([](ParamTable& table) {
    table.addParam(makeOwner<ParamDefValue>(ElementId(-77), SpecTypeId::Length, AllowedValues::Positive));
  });
  Transaction transaction(&document, "edit");
  Element& element = *document.getElement(first);
  element.addParamDouble(width, 3);
  // -1 breaks the Positive rule. 1e9 is positive and refused all the same, so the sign is not the
  // only limit.
  for (const double refused : {-1., 1e9}) {
    Owner<FailureMessage> failure;
    EXPECT_EQ(editParameter(element, width, DoubleParameterValue(refused), &failure), 5);
    EXPECT_TRUE(failure);
  }
  EXPECT_EQ(editParameter(element, width, DoubleParameterValue(4)), 0);
  EXPECT_EQ(element.getParameterValue(width)->asDouble(), 4);
  // The element has no parameter -78, which gives a different code from a refused value.
  EXPECT_EQ(editParameter(element, ElementId(-78), DoubleParameterValue(4)), 11);
}

}  // namespace
