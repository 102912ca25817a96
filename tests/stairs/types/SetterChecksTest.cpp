// The operations of the API refuse in a fixed order with fixed texts, and change nothing then.
#include "stairs/types/Types.h"

namespace {

// One row of the table. The label is printed when the row fails, the call gets the shared
// document, and the refusal is the text that thrownBy makes of the exception.
struct Checked {
  const char* what;
  // The fixed signature turns the generic lambdas of the table into calls on a TypesDocument.
  // Inside them d is a dependent type, which is why some rows have to write d.template named and
  // d.document.template all.
  std::function<void(TypesDocument&)> call;
  // Starts with the kind of exception, as in "Range notchThickness: ...". An empty text means that
  // the call has to return normally, so the table also holds the border cases that are accepted.
  const char* refusal;
};

// Expected for an assembled type even with a thickness of -1, which is out of range as well. The
// state is therefore checked before the value.
const char* const noNotch =
    "State: The construction method of the stairs type is not \"Precast\" or the StairsEndConnectionType of the stairs "
    "type is not \"Notch\", so this related data cannot be set.";

// The assembled type has stringers on both sides, the precast one none.
StairsType& assembled(TypesDocument& d) { return d.named<StairsType>("Assembled Stair - Default"); }
// Has the notch that the setters ask for, so wrong values get past the state check here and reach
// the range check.
StairsType& precast(TypesDocument& d) { return d.named<StairsType>("Precast Stair - Default"); }
ElementId carriage(TypesDocument& d) { return d.named<StairsSupportType>("Carriage - Default").getId(); }
// Also handed over as a material further down: a valid element of the wrong kind, unlike the
// unknown id 99999.
ElementId stringer(TypesDocument& d) { return d.named<StairsSupportType>("Stringer - Default").getId(); }
// Has treads too, so a tread thickness of 0 is refused for its range and not for the missing
// tread.
StairsRunType& monolithic(TypesDocument& d) { return d.named<StairsRunType>("Monolithic Run"); }
// Without monolithic support, treads and risers.
StairsRunType& bare(TypesDocument& d) {
  // Changes the shared type itself and not a copy. The caller has to run inside something that
  // takes the change back, as the loop in RefuseInOrder does.
  auto& type = d.named<StairsRunType>("Wood Run");
  type.setHasTread(false);
  type.setHasRiser(false);
  return type;
}

// Many rows break two rules at once, and the text they expect shows which check comes first. A
// count of -1 on a type without middle supports reports the state, so there the state goes first.
// A distance of 0 on a single cut line reports the range, so there the value goes first. The row
// after it passes 0.1 and then gets the state text. Swapping two checks in a setter fails such a
// row even though the call is still refused.
const Checked cases[] = {
    {"creation without a document", [](auto&) { StairsType::create(nullptr); }, "Null pADoc"},
    {"creation without a run type", [](auto& d) { StairsType::create(&d.document, {}, {}, {}, {}, {}); },
     "Argument runTypeId: The specified runTypeId is not a valid run type."},
    {"defaults without a document", [](auto&) { StairsType::addDefaultStairsTypes(nullptr); }, "Null pADoc"},
    {"a look-up without a document", [](auto&) { StairsUtils::getDefaultStairsRunTypeId(nullptr); }, "Null pADoc"},

    {"notch of an assembled stairs", [](auto& d) { assembled(d).setNotchThickness(-1); }, noNotch},
    {"notch of a precast stairs", [](auto& d) { precast(d).setNotchExtension(-0.1); }, ""},
    {"notch with a wrong thickness", [](auto& d) { precast(d).setNotchThickness(-0.1); },
     "Range notchThickness: The given value for notchThickness must be between 0 and 30000 feet."},
    {"notch with a wrong width", [](auto& d) { precast(d).setNotchCustomWidth(-0.1); },
     "Range notchCustomWidth: The given value for notchCustomWidth must be between 0 and 30000 feet."},
    {"an unknown notch width style",
     [](auto& d) { precast(d).setNotchWidthStyle(static_cast<StairsNotchWidthStyle::Enum>(1)); }, ""},

    {"support type: no support type", [](auto& d) { precast(d).setLeftSideSupportType(monolithic(d).getId()); },
     "Argument leftSideStringerTypeId: leftSideStringerTypeId is not a valid support type."},
    {"support type: no support", [](auto& d) { precast(d).setLeftSideSupportType(stringer(d)); },
     "State: The left support style is none, so this related data cannot be set."},
    {"support type: other style", [](auto& d) { assembled(d).setRightSideSupportType(carriage(d)); },
     "Argument rightSideStringerTypeId: The specified rightSideStringerTypeId doesn't match the desired style of the "
     "right side support."},
    {"support type: right style", [](auto& d) { assembled(d).setRightSideSupportType(stringer(d)); }, ""},
    {"offset of a stringer", [](auto& d) { assembled(d).setRightSupportLateralOffset(-0.5); },
     "State: The right support style is not carriage(open), so this related data cannot be set."},

    {"count of no middle supports", [](auto& d) { assembled(d).setNumberOfMiddleSupportsForAPI(-1); },
     "State: The stairs type has no middle support so the data being set is not applicable."},
    {"type of no middle supports", [](auto& d) { assembled(d).setMiddleSupportTypeForAPI({}); },
     "Argument supportType: supportType is not a valid support type."},
    {"count below 0",
     [](auto& d) {
       // Without this the state check would answer first, as in the row for the count of no middle
       // supports, and -1 would not reach the range check.
       assembled(d).setHasIntermediateSupport(true);
       assembled(d).setNumberOfMiddleSupportsForAPI(-1);
     },
     "Range supportsNumber: The given value for supportsNumber is negative."},

    {"depth of a run without a body", [](auto& d) { bare(d).setStructuralDepthForAPI(-1); },
     "State: The stairs run type is not a monolithic type so the data being set is not applicable."},
    {"material that is none", [](auto& d) { monolithic(d).setRunMaterialIdForAPI(stringer(d)); },
     "Argument materialId: The materialId is not a valid material element."},
    {"tread thickness without treads", [](auto& d) { bare(d).setTreadThicknessForAPI(0); },
     "State: The run type has no tread so the data being set is not applicable."},
    {"tread thickness 0", [](auto& d) { monolithic(d).setTreadThicknessForAPI(0); },
     "Range thickness: The given value for thickness must be greater than 0 and no more than 30000 feet."},
    {"tread profile that is no element", [](auto& d) { monolithic(d).setTreadProfileForAPI(ElementId(99999)); },
     "Argument profile: The profile is neither a valid element id nor invalidElementId."},
    {"tread profile for nosings",
     [](auto& d) { monolithic(d).setTreadProfileForAPI(d.addProfile(ParamDefProfileFamily::Nosing)); },
     "Argument profile: The profile is not a valid tread profile symbol."},
    {"nosing profile for nosings",
     [](auto& d) { monolithic(d).setNosingProfileForAPI(d.addProfile(ParamDefProfileFamily::Nosing)); }, ""},
    {"nosing length without treads", [](auto& d) { bare(d).setNosingLengthForAPI(0.1); }, ""},
    {"riser connection without risers",
     [](auto& d) { bare(d).setRiserToTreadConnectForAPI(static_cast<StairsRiserToTreadConnection::Enum>(3)); },
     "Range connect: Please refer to StairsRiserToTreadConnection."},

    {"thickness of a landing without a slab",
     [](auto& d) { d.template named<StairsLandingType>("Wood Landing").setThicknessForAPI(0); },
     "State: The landing type doesn't have monolithic support."},
    {"landing thickness 0",
     [](auto& d) { d.template named<StairsLandingType>("Concrete Landing").setThicknessForAPI(0); },
     "Range thickness: The given value for thickness must be greater than 0 and no more than 30000 feet."},
    {"distance of a single line, wrong value first",
     [](auto& d) { d.document.template all<CutMarkType>().front()->setDistanceBetweenTwoLines(0); },
     "Range distanceBetweenTwoLines: The given value for distanceBetweenTwoLines must be greater than 0 and no more "
     "than 30000 feet."},
    {"distance of a single line",
     [](auto& d) { d.document.template all<CutMarkType>().front()->setDistanceBetweenTwoLines(0.1); },
     "State: The cut mark type is not a double cut line type."},
};

TEST(SetterChecks, RefuseInOrder) {
  TypesDocument document;
  for (const Checked& c : cases) {
    // Started for each row and not committed, because rows work on one document and some of them
    // alter its types: bare() strips the wood run, and accepted calls leave their value behind. A
    // row must not depend on the rows before it.
    SubTransaction undone(&document.document);
    undone.start();
    // The left side is a std::string, so texts are compared and not pointers. An exception of a
    // kind that thrownBy does not catch leaves the loop, and the remaining rows are not run.
    EXPECT_EQ(thrownBy([&] { c.call(document); }), c.refusal) << c.what;
  }
}

// The table compares kind, argument and message. The function id that an exception carries is not
// part of that text, so it is looked at here.
TEST(SetterChecks, NameTheOperationThatRefused) {
  TypesDocument document;
  try {
    assembled(document).setMaxRiserHeight(0);
    // Reached when 0 is accepted as the largest riser height. It records the failure and returns,
    // so the test cannot pass without an exception.
    FAIL();
  } catch (const ArgumentException& e) {
    // Looks for a part of the signature, which leaves its return type and parameters open.
    EXPECT_NE(std::string(e.getFunctionId().getSignature()).find("StairsType::setMaxRiserHeight"), std::string::npos);
  }
}

}  // namespace
