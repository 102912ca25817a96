// Every parameter of every type: what a new type shows, what it takes and refuses, and that the value is announced,
// undone and stored.
#include <array>

#include "Tarvek/ParameterValue.h"
#include "TolvaneDB/ParamDef.h"
#include "TolvaneDB/ParamEditing.h"
#include "fixtures/RailingFamilies.h"
#include "frame/AtomKinds.h"
#include "railing/type/HandRailType.h"
#include "railing/type/StairsRailingAttr.h"
#include "railing/type/TopRailType.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/types/Types.h"

namespace {

// A text names a type of the document; an empty one is the invalid id.
using Value = std::variant<std::monostate, double, int, const char*>;

// One row of the tables below. The value of a new type is compared before makeAllApplicable has
// run, the other two are tried after it.
struct Case {
  int parameter;
  Value ofNewType, allowed;  // none: it shows nothing, or takes nothing
  // Left out, no wrong value of the right kind is tried; a text is refused in any case.
  Value refused = {};
  // What the attempt must yield: the text of the exception thrown, or "Err " and the number where
  // an error code is returned.
  std::string refusal = "";
  // Kind of the atom by which a change is announced. A kind other than parameter stands without
  // the number of the parameter.
  int atomKind = AtomKind::parameter;
};

struct Kind {
  const char* name;
  TypeWithProperties* (*create)(ADocument*);
  // Brings the type into a state in which each parameter of its cases shows a value, since the
  // test dereferences that value. A new row that depends on another setting needs that setting
  // made here.
  void (*makeAllApplicable)(TypeWithProperties& type);
  const TypeProperties& table;
  std::vector<Case> cases;
};

// The argument is named twice, as in "Range height: The given value for height must be ...". It is
// the name used by the setter and not that of the parameter, so it has to change along with the
// setter.
std::string notPositive(const std::string& argument) {
  return "Range " + argument + ": The given value for " + argument +
         " must be greater than 0 and no more than 30000 feet.";
}
// Differs from notPositive in that 0 is allowed, so the rows that use it try a negative number.
std::string negative(const std::string& argument) {
  return "Range " + argument + ": The given value for " + argument + " must be between 0 and 30000 feet.";
}
std::string unknown(const std::string& argument, const std::string& enumeration) {
  return "Range " + argument + ": Please refer to " + enumeration + ".";
}

const char* const zigzag = "Single Zigzag";

// Of both types of continuous rails.
std::vector<Case> railCasesAnd(std::vector<Case> cases) {
  // The shared rows go behind the type's own. The profile row refuses "Baluster", an existing
  // symbol of the wrong category. The two offset rows are announced by an atom of their own kind.
  // The row refused with "Err 11" takes the integer 1 but not the double 1.0, so the form of the
  // literal matters there.
  cases.insert(cases.end(),
               {
                   {-1150337, 0, 1, 2, unknown("defaultContinuousRailJoinType", "RailTypeDefaultJoinOption")},
                   {-1150338, 0.0, 0.5},
                   {-1150342, -1.0 / 12, 0.25, {}, "", RailTypeAtom::offset},
                   {-1150341, 1.0 / 12, 0.25, {}, "", RailTypeAtom::offset},
                   {-1150339, "", "Profile", "Baluster",
                    "Argument profileId: The profileId is not a valid profile symbol for continuous rail."},
                   {-1150343, 1, 2, 3, unknown("transitionType", "RailTransitionOption")},
                   {-1150345, "", "Bracket"},
                   {-1150346, "", "Bracket"},
                   {-1150347, 0, 3, 4, unknown("beginningAttachment", "RailExtensionStyle")},
                   {-1150348, 0.0, 1.0, -1.0, negative("startExtensionLength")},
                   {-1150349, 0, 2, -1, unknown("endAttachment", "RailExtensionStyle")},
                   {-1150350, 0.0, 1.0, -1.0, negative("endExtensionLength")},
                   {-1150361, 0, 1, 1.0, "Err 11"},
                   {-1150344, "", "Wood"},
               });
  return cases;
}

// A row reads: parameter, value of a new type, value it takes, value it refuses, text of the
// refusal. The riser height, for example, starts at 7/12, takes 0.5 and refuses 0.0. Whether a
// value is written as 0 or 0.0 decides if an integer or a double is passed. Names in quotes must
// be those of elements that the fixture has put into the document.
const Kind kinds[] = {
    {"StairsType",
     [](ADocument* document) -> TypeWithProperties* { return StairsType::create(document); },
     [](TypeWithProperties& type) {
       // The cast holds because this function is called on the object that create of the same
       // entry returned.
       auto& stairs = static_cast<StairsType&>(type);
       stairs.setConstructionMethod(StairsConstructionMethod::Precast);
       stairs.setGeomUnjoinedEndCutStyle(StairsGeomUnjoinedEndCutStyle::Notch);
       // With carriages on both sides, the side rows take "Second Carriage". One of them refuses
       // "Stringer - Default", which is a support type too, so more than the class of the element
       // is checked.
       stairs.setLeftSupportStyle(StairsSupportStyle::Carriage);
       stairs.setRightSupportStyle(StairsSupportStyle::Carriage);
       stairs.setHasIntermediateSupport(true);
     },
     StairsType::propertyTable(),
     {
         {-1151233, 0, 1, 3, unknown("constructionMethod", "StairsConstructionMethod")},
         {-1007202, 7.0 / 12, 0.5, 0.0, notPositive("maxRiserHeight")},
         {-1007203, 11.0 / 12, 1.0, -1.0, notPositive("minTreadDepth")},
         {-1151216, 3.0, 4.0, 30001.0, notPositive("minRunWidth")},
         {-1151207, "Monolithic Run", "Wood Run", "Wood Landing",
          "Argument runTypeId: The specified runTypeId is not a valid run type."},
         {-1151208, "Concrete Landing", "Wood Landing", "",
          "Argument landingTypeId: The specified landingTypeId is not a valid landing type."},
         {-1151234, zigzag, ""},
         {-1151232, 0, 1, 3, unknown("rightSupportStyle", "StairsSupportStyle")},
         {-1151209, "", "Second Carriage", "Stringer - Default", "Err 1"},
         {-1151235, 0.0, 0.25, -0.5, negative("offset")},
         {-1151231, 0, 1, -1, unknown("leftSupportStyle", "StairsSupportStyle")},
         {-1151210, "", "Second Carriage", "Wood Run", "Err 1"},
         {-1151236, 0.0, 0.25, -0.5, negative("offset")},
         {-1151237, 0, 0},
         {-1151211, "", "Second Carriage"},
         {-1151217, 0, 3},
         {-1151224, 0, 0, 2, unknown("geomUnjoinedEndCutStyle", "StairsGeomUnjoinedEndCutStyle")},
         {-1151225, 0.5, -0.1, 30001.0,
          "Range notchExtension: The given value for notchExtension must be no more than 30000 feet in absolute "
          "value."},
         {-1151226, 0.3, 0.2, -0.1, negative("notchThickness")},
         {-1151228, 0.0, 0.2, -0.1, negative("notchHorizontalGap")},
         {-1151229, 0.0, 0.2, -0.1, negative("notchVerticalGap")},
         {-1151205, 0.0, 0.5},
         {-1151215, 0, 1, 2, unknown("winderStepFrontMeasurement", "StairsWinderStepFrontMeasurement")},
         {-1151219, 2, 3},
         {-1151220, 1, 2},
         {-1151221, 25.5 / 12, 2.0},
         {-1151222, 23.0 / 12, 1.8},
         {-1151223, 0.0, 1.9},
     }},
    {"StairsRunType",
     [](ADocument* document) -> TypeWithProperties* { return StairsRunType::create(document); },
     [](TypeWithProperties&) {},
     StairsRunType::propertyTable(),
     {
         {-1151401, 1, 0},
         {-1151402, 1, 0, 3, unknown("undersideSurfaceType", "StairsUndersideSurfaceType")},
         {-1151404, 1.0, 0.5},
         {-1151406, "", "Wood"},
         {-1152151, 1, 0},
         {-1152152, 0.1, 0.2},
         {-1152164, "", "Wood"},
         {-1152154, 0.05, 0.1},
         {-1152153, "", "Wood"},
         {-1152175, 0, 3, 4, unknown("nosingPlacement", "StairsNosingPlacement")},
         {-1152176, 1, 0},
         {-1152177, 0, 1},
         {-1152160, 0.03, 0.02},
         {-1152174, "", "Wood"},
         {-1152161, 0, 2, 3, unknown("riserTreadConnection", "StairsRiserToTreadConnection")},
         {-1152162, "", "Wood"},
         {-1152163, "", "Wood"},
     }},
    {"StairsLandingType",
     [](ADocument* document) -> TypeWithProperties* { return StairsLandingType::create(document); },
     [](TypeWithProperties& type) {
       auto& landing = static_cast<StairsLandingType&>(type);
       // Both settings are made before any row is tried, so the landing's rows are tested under
       // them and not under those of a new type.
       landing.setHasMonolithicSupport(true);
       landing.setUseSameTriserAsRun(false);
     },
     StairsLandingType::propertyTable(),
     {
         {-1151601, 0, 0},
         {-1151603, 0.0, 0.4},
         {-1151604, 1, 1},
         {-1152151, 1, 0},
         {-1152152, 0.1, 0.2},
         {-1152154, 0.05, 0.1},
         {-1152153, "", "Wood"},
         {-1152175, 0, 1, 4, unknown("nosingPlacement", "StairsNosingPlacement")},
         {-1152162, "", "Wood"},
         {-1151606, "", "Wood"},
     }},
    {"StairsSupportType",
     [](ADocument* document) -> TypeWithProperties* { return StairsSupportType::create(document); },
     [](TypeWithProperties& type) {
       // The topside row below is therefore judged against Closed, and not against the value that
       // a new type shows.
       static_cast<StairsSupportType&>(type).setTopsideSurfaceType(StairsSupportTopsideSurfaceType::Closed);
     },
     StairsSupportType::propertyTable(),
     {
         {-1151801, "", "Wood"},
         {-1151811, 0, 1},
         {-1151809, 0.3, 0.4},
         {-1151810, 0.3, 0.4},
         {-1151806, 1.0, 0.8},
         {-1151807, 0.2, 0.1},
         {-1151808, "", "Wood"},
         {-1151803, 1, 1, 2, unknown("topsideSurfaceType", "StairsSupportTopsideSurfaceType")},
         {-1151804, 1, 2, 3, unknown("undersideSurfaceType", "StairsUndersideSurfaceType")},
     }},
    {"CutMarkType",
     [](ADocument* document) -> TypeWithProperties* {
       // Built by hand and handed over to the document, then fetched back by its id, so the
       // pointer returned is to the element that the document owns.
       return document->get<CutMarkType>(document->addSymbol(makeOwner<CutMarkType>(ControlledDocAccess(document))));
     },
     [](TypeWithProperties& type) { static_cast<CutMarkType&>(type).setCutLineType(CutLineType::DoubleLine); },
     CutMarkType::propertyTable(),
     {
         {-1006620, 0, 0, 2, unknown("cutLineType", "CutLineType")},
         {-1006617, 1.0 / 120, 0.01, 0.0, notPositive("distanceBetweenTwoLines")},
         {-1006618, 0.0, 0.01, -0.01, negative("extensionDistanceToBoundary")},
         {-1006619, 0.0, -0.5, std::nan(""), "Argument rotationAngle: The given value for rotationAngle is not finite"},
         {-1006616, 0, 2, 3, unknown("cutMarkSymbol", "CutMarkSymbol")},
         {-1006621, 1.0 / 120, 0.01, 0.0, notPositive("cutMarkSymbolSize")},
     }},
    {"TopRailType", [](ADocument* document) -> TypeWithProperties* { return TopRailType::create(document, {}); },
     [](TypeWithProperties&) {}, TopRailType::propertyTable(), railCasesAnd({})},
    {"HandRailType",
     [](ADocument* document) -> TypeWithProperties* { return HandRailType::create(document, {}, 3, {}); },
     [](TypeWithProperties& type) {
       auto& rail = static_cast<HandRailType&>(type);
       // Starts from a support type other than "Bracket", so that the row which takes "Bracket"
       // makes a real change.
       rail.setSupportTypeId(addBarSymbol(*type.getDocument(), FamilySymbol::railSupportCategory, "Other"));
       // Under this layout the spacing can be set. The support number has no allowed value in its
       // row, but a negative one must still be refused with its own message.
       rail.setSupportLayout(RailSupportsLayout::FixedDistance);
     },
     HandRailType::propertyTable(),
     railCasesAnd({
         {-1150340, 3.0, 2.5, -1.0, negative("height")},
         {-1150351, "", "Bracket", "Baluster",
          "Argument supportTypeId: The supportTypeId is not a valid rail support or invalidElementId."},
         {-1150352, 0, 5, 6, unknown("supportLayout", "RailSupportsLayout")},
         {-1150353, 0.0, 4.0, -1.0, negative("supportSpacing")},
         {-1150355, 0, 2, 3, unknown("supportJustification", "RailSupportJustification")},
         {-1150354, 0, {}, -1, "Range supportNumber: The given value for supportNumber is negative."},
     })},
    {"StairsRailingAttr",
     [](ADocument* document) -> TypeWithProperties* {
       // The document owns the new element, and the pointer is fetched by the id that addSymbol
       // returns.
       return document->get<StairsRailingAttr>(
           document->addSymbol(makeOwner<StairsRailingAttr>(document, 3.0, 0, 0.5, 2, 0.1, true)));
     },
     [](TypeWithProperties& type) {
       auto& railing = static_cast<BaseRailingAttr&>(type);
       // Serves as primary and as secondary hand rail. The rows with {} for both values show
       // nothing on a new type; with hand rails assigned they must show something, though no value
       // is tried on them.
       const ElementId handRail = HandRailType::create(type.getDocument(), {}, 2, {})->getId();
       railing.setPrimaryHandRailTypeId(handRail);
       railing.setSecondaryHandRailTypeId(handRail);
       // The lists run in parallel, so one rail takes one entry in each of them.
       railing.setRails({1.0}, {0.0}, {invalidElementId}, {invalidElementId}, {"Rail"});
     },
     StairsRailingAttr::propertyTable(),
     {
         {-1008602, 3.0, 2.5},
         {-1008603, 1.0 / 6, 0.1},
         {-1008604, 0.25, 0.1},
         {-1008605, 0, 2},
         {-1008608, 0, 1},
         {-1008609, 0.5, 0.4},
         {-1008610, 2, 3},
         {-1008611, 1.0 / 6, 0.1},
         {-1008612, 1.0 / 6, 0.1},
         {-1008614, 0, 1},
         {-1008617, 0.0, -0.1, 30001.0,
          "Range offset: The given value for offset must be no more than 30000 feet in absolute value."},
         {-1008618, "Baluster", ""},
         {-1008619, 0.1, -0.1, 1, "Err 5"},
         {-1008628, 0, 1},
         {-1008629, 0.0, 0.2},
         {-1008630, 0, 2},
         {-1008631, 0, 1},
         {-1008632, 0, 1},
         {-1150327, "Top Rail Type", "Second Top Rail", "Handrail Type",
          "Argument topRailType: The topRailType is not a valid top rail type."},
         {-1150328, 3.0, 0.0, -0.5, negative("height")},
         {-1150380, 1, 0},
         {-1150329, "", "Handrail Type", "Top Rail Type",
          "Argument handRailTypeId: The handRailTypeId is not a valid hand rail type."},
         {-1150330, 0, 3, 4, unknown("primaryHandRailPosition", "HandRailPosition")},
         {-1150333, "", ""},
         {-1150334, 0, 1, 4, unknown("secondaryHandRailPosition", "HandRailPosition")},
         {-1150331, {}, {}},
         {-1150332, {}, {}},
         {-1150335, {}, {}},
         {-1150336, {}, {}},
     }},
};

class Parameters : public testing::TestWithParam<Kind> {
 protected:
  // Adds the elements that the tables refer to by name, on top of the default types. A name used
  // in a row has to exist once this has run, or the lookup throws.
  Parameters() {
    auto* second = StairsSupportType::create(&document());
    second->setName("Second Carriage");
    addMaterialNamed(document(), "Wood");
    RailingUtils::addDefaultNewRailingSystemType(&document());
    TopRailType::create(&document())->setName("Second Top Rail");
    addRailProfile(document(), "Profile", 0.2);
    addBarSymbol(document(), FamilySymbol::balusterCategory, "Baluster");
    addBarSymbol(document(), FamilySymbol::railSupportCategory, "Bracket");
  }

  ADocument& document() { return m_types.document; }

  // The alternative held decides the kind of parameter value: 1.0 becomes a double, 1 an integer,
  // and a text the id of an element. The value must not be empty, since std::get would throw, so
  // callers check index() first.
  ParameterValue toParameter(const Value& value) {
    if (const auto* number = std::get_if<double>(&value)) return DoubleParameterValue(*number);
    if (const auto* number = std::get_if<int>(&value)) return IntegerParameterValue(*number);
    const AString name = std::get<const char*>(value);
    if (name.isEmpty()) return ElementIdParameterValue(invalidElementId);
    // The first element of that name wins, so names used in the tables should be unique in the
    // document.
    for (const auto& [id, element] : document().elements())
      if (element->getName() == name) return ElementIdParameterValue(id);
    // A misspelt name in a table ends the test with this message and is not mistaken for the
    // invalid id.
    throw std::runtime_error("no element " + name.utf8());
  }

  bool shows(const Element& type, int parameter, const Value& value) {
    const Owner<ParameterValue> shown = type.getParameterValue(ElementId(parameter));
    // index() is 0 for an empty value, and then the parameter must show nothing at all. Otherwise
    // it must show something, and that must be equal.
    return value.index() ? shown && shown->isEqual(toParameter(value)) : !shown;
  }

 private:
  TypesDocument m_types;
};

TEST_P(Parameters, ShowTakeAnnounceUndoAndStore) {
  const Kind& kind = GetParam();
  TypeWithProperties& type = *kind.create(&document());
  // Goes through all rows before the first setting is changed, because makeAllApplicable alters
  // some of the values checked here.
  for (const Case& c : kind.cases) EXPECT_TRUE(shows(type, c.parameter, c.ofNewType)) << "new type, " << c.parameter;

  kind.makeAllApplicable(type);
  // Works off what creating and setting up the type has left pending. Otherwise an atom touched by
  // the setup could be taken for the announcement of a change below.
  document().regenerate();
  for (const Case& c : kind.cases) {
    SCOPED_TRACE(c.parameter);
    const ElementId id(c.parameter);
    // A copy, so it keeps the old value for the comparisons after the parameter has been set.
    const ParameterValue before = *type.getParameterValue(id);

    const auto set = [&](const ParameterValue& value) {
      std::string outcome;
      // A refusal arrives either as an exception or as an error code, and both end up in one text.
      // An empty text means that the value was taken; a returned 1 gives "Err 1".
      const std::string thrown = thrownBy([&] {
        if (const Err err = type.setParameterValue(id, value)) outcome = "Err " + std::to_string(err);
      });
      return thrown + outcome;
    };
    if (c.refused.index()) {
      EXPECT_EQ(set(toParameter(c.refused)), c.refusal);
    }
    // No parameter in the tables takes a text. How it is refused is left open, only that it is.
    EXPECT_NE(set(StringParameterValue("text")), "");
    // Covers both attempts above: a refused value must leave the old one in place.
    EXPECT_TRUE(type.getParameterValue(id)->isEqual(before));

    // Rows without an allowed value have been tested for refusal and are done.
    if (!c.allowed.index()) continue;

    // Rolled back at the end of each round, so every row starts from the state that
    // makeAllApplicable has left.
    SubTransaction change(&document());
    change.start();
    // Determined before the value is set. An allowed value may equal the present one, and then
    // nothing may be announced.
    const bool changes = !toParameter(c.allowed).isEqual(before);
    EXPECT_EQ(set(toParameter(c.allowed)), "");
    EXPECT_TRUE(shows(type, c.parameter, c.allowed));
    // An atom of kind parameter carries the number of the parameter, one of another kind carries
    // -1.
    const Atom atom(c.atomKind, type.getId(), c.atomKind == AtomKind::parameter ? c.parameter : -1);
    EXPECT_EQ(document().regeneration().pendingWork().isTouched.contains(atom), changes);
    // Written while the change is still in force, so the loaded document must hold the new value.
    const auto loaded = ADocument::fromBytes(document().toBytes());
    // Names are looked up in the original document, so for a reference this also requires that the
    // element kept its id when stored.
    EXPECT_TRUE(shows(*loaded->getElement(type.getId()), c.parameter, c.allowed));
    change.rollBack();
    EXPECT_TRUE(type.getParameterValue(id)->isEqual(before));
  }
}

// Guards the tables against a property that is added to a type without a case for it. The reverse,
// a case for a parameter that the type lacks, is not looked for here.
TEST_P(Parameters, AllStandInTheCasesAbove) {
  const Kind& kind = GetParam();
  for (const TypeProperty& row : kind.table.rows()) {
    // Properties that are not answered, or that are neither read by a function nor kept, need no
    // case.
    if (!row.isAnswered || !(row.read || row.isKept)) continue;
    EXPECT_TRUE(std::any_of(kind.cases.begin(), kind.cases.end(), [&](const Case& c) {
      return ElementId(c.parameter) == row.parameter;
    })) << row.parameter.asInteger64();
  }
}

// The name of the entry becomes part of the test's name, so it must be unique and consist of
// letters, digits and underscores, as GoogleTest requires.
INSTANTIATE_TEST_SUITE_P(All, Parameters, testing::ValuesIn(kinds),
                         [](const auto& kind) { return std::string(kind.param.name); });

TEST(EnteredValues, AreElementsOfTheRightKindAndLengthsThatABuildingCanHave) {
  TypesDocument types;
  auto& stairs = *types.document.all<StairsType>().front();
  auto& run = *types.document.get<StairsRunType>(stairs.getRunTypeId());
  // Turns the tread on first, so that the refusal below is about the id, which belongs to a stairs
  // type and not to a material.
  run.setHasTread(true);
  const ElementId treadMaterial(-1152162), cutMarkType(-1151234);
  EXPECT_EQ(editParameter(run, treadMaterial, ElementIdParameterValue(stairs.getId())), ErrCode::badArgument);
  // The id exists, but it is that of a run type, so being an element of the document is not
  // enough.
  EXPECT_EQ(editParameter(stairs, cutMarkType, ElementIdParameterValue(run.getId())), ErrCode::badArgument);
  // Even where any value is allowed, a length has bounds, which -1e12 exceeds.
  EXPECT_FALSE(ParamDefValue({}, SpecTypeId::Length, AllowedValues::Any).allows(DoubleParameterValue(-1e12)));
  // 1e-10 is greater than 0 but too small to count as a positive length.
  EXPECT_FALSE(ParamDefValue({}, SpecTypeId::Length, AllowedValues::Positive).allows(DoubleParameterValue(1e-10)));
}

}  // namespace
