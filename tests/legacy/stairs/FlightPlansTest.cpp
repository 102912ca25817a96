// Ordinary plans of two and more flights, to either hand and in other widths.
#include "Orbisk/Geometry.h"
#include "fixtures/OlderStairs.h"
#include "frame/StairsRailsWarningsTable.h"
#include "legacy/ramp/Ramp.h"

namespace {

// Each pair runs from the start of a flight to its end, and the flights stand in the order they
// are drawn. The name shows up in the failure messages.
struct FlightLines {
  const char* name;
  std::vector<std::pair<XYZ, XYZ>> lines;  // in the middle of each
};

// The lines are laid out for flights 3 wide, whose edges lie 1.5 to either side. In "L" the first
// flight ends at x = 3; the second, centred on x = 4.5, has its near edge there too and starts at
// y = 1.5, level with the first one's edge, which leaves a square landing. In "U without a well"
// the centre lines are 3 apart, so the edges meet at y = 1.5. A new plan runs through all four
// tests, but a name that starts with "back above" keeps it out of the one with risers drawn by
// hand.
const FlightLines plans[] = {
    {"L", {{{0, 0, 0}, {3, 0, 0}}, {{4.5, 1.5, 0}, {4.5, 4.5, 0}}}},
    {"L with gaps", {{{0, 0, 0}, {3, 0, 0}}, {{5, 2, 0}, {5, 5, 0}}}},
    {"L, a hair apart", {{{0, 0, 0}, {3, 0, 0}}, {{4.51, 1.5, 0}, {4.51, 4.5, 0}}}},
    {"L that begins beside the lower flight", {{{0, 0, 0}, {3, 0, 0}}, {{4.2, 1.5, 0}, {4.2, 4.5, 0}}}},
    {"L that begins over the lower flight", {{{0, 0, 0}, {3, 0, 0}}, {{4.5, 1.2, 0}, {4.5, 4.2, 0}}}},
    {"U", {{{0, 0, 0}, {3, 0, 0}}, {{3, 4, 0}, {0, 4, 0}}}},
    {"U, a hair apart", {{{0, 0, 0}, {3, 0, 0}}, {{3.01, 4, 0}, {0.01, 4, 0}}}},
    {"U without a well", {{{0, 0, 0}, {4, 0, 0}}, {{4, 3, 0}, {2, 3, 0}}}},
    {"U that reaches back", {{{0, 0, 0}, {2, 0, 0}}, {{2, 3, 0}, {-2, 3, 0}}}},
    {"three flights", {{{0, 0, 0}, {3, 0, 0}}, {{3, 3, 0}, {2, 3, 0}}, {{0.5, 4.5, 0}, {0.5, 6.5, 0}}}},
    {"equal flights", {{{0, 0, 0}, {4, 0, 0}}, {{4, 3, 0}, {0, 3, 0}}}},
    {"on from equal flights", {{{0, 0, 0}, {3, 0, 0}}, {{3, 3, 0}, {0, 3, 0}}, {{-3, 3, 0}, {-5, 3, 0}}}},
    {"on above the start", {{{0, 0, 0}, {4, 0, 0}}, {{4, 3, 0}, {2, 3, 0}}, {{0, 3, 0}, {-4, 3, 0}}}},
    {"landings that share a corner",
     {{{0, 0, 0}, {2, 0, 0}}, {{2, 4, 0}, {1, 4, 0}}, {{1, 7, 0}, {5, 7, 0}}, {{6, 7, 0}, {9, 7, 0}}}},
    {"landings side by side",
     {{{0, 0, 0}, {1, 0, 0}},
      {{2.5, -1.5, 0}, {2.5, -2.5, 0}},
      {{5.5, -2.5, 0}, {5.5, 1.5, 0}},
      {{9.5, 1.5, 0}, {9.5, 0.5, 0}}}},
    {"ends beside the first", {{{0, 0, 0}, {3, 0, 0}}, {{6.5, 1.5, 0}, {6.5, 5.5, 0}}, {{1.5, 5.5, 0}, {1.5, 1.5, 0}}}},
    {"ends at the start", {{{0, 0, 0}, {5, 0, 0}}, {{5, -5, 0}, {0, -5, 0}}, {{-1.5, -3.5, 0}, {-1.5, 1.5, 0}}}},
    {"ends at a landing", {{{0, 0, 0}, {1, 0, 0}}, {{1, 3, 0}, {-4, 3, 0}}, {{-4, -3, 0}, {1, -3, 0}}}},
    {"ends beside the first, on the way up",
     {{{0, 0, 0}, {3, 0, 0}}, {{3, -3, 0}, {-2, -3, 0}}, {{-2, 3, 0}, {1, 3, 0}}}},
    {"round the line of a riser", {{{0, 0, 0}, {2, 0, 0}}, {{3.5, 2.5, 0}, {3.5, 5.5, 0}}, {{5, 9, 0}, {7, 9, 0}}}},
    {"passes the start", {{{0, 0, 0}, {2, 0, 0}}, {{2, -3, 0}, {0, -3, 0}}, {{-1.5, 1.5, 0}, {-1.5, 5.5, 0}}}},
    {"a landing over the first flight and its landing",
     {{{0, 0, 0}, {4, 0, 0}},
      {{5.5, 1.5, 0}, {5.5, 3.5, 0}},
      {{2.5, 3.5, 0}, {2.5, 1.5, 0}},
      {{-0.5, 1.5, 0}, {-0.5, 4.5, 0}}}},
    {"a landing over the foot of the first flight",
     {{{0, 0, 0}, {3, 0, 0}},
      {{5.5, -1.5, 0}, {5.5, -5.5, 0}},
      {{1.5, -5.5, 0}, {1.5, -1.5, 0}},
      {{-2, -1.5, 0}, {-2, -6.5, 0}}}},
    {"back above the first", {{{0, 0, 0}, {4, 0, 0}}, {{4, 4, 0}, {0, 4, 0}}, {{0, 0, 0}, {4, 0, 0}}}},
    {"back above the first and on",
     {{{-8, 0, 0}, {2, 0, 0}}, {{2, 3.5, 0}, {-7, 3.5, 0}}, {{-7, 0, 0}, {2, 0, 0}}, {{4.5, 1.5, 0}, {4.5, 6.5, 0}}}},
};

// The constructor does the whole job, from type to regenerated stairs, so a test can make one as a
// temporary, call describe() and compare the texts of two builds.
struct Built : OlderStairsSite {
  Built(const FlightLines& plan, int hand, double width, bool isCast, double turn = 0, bool hasRisersByHand = false) {
    type().setMonolithicStairs(isCast);
    stairs().setTreadWidth(width);
    Trf place;
    place.setToRotation(zAxis, turn);
    // Mirrors first and turns afterwards. With hand -1 the point (4.5, 1.5) becomes (4.5, -1.5),
    // so a left turn becomes a right one while the first flight, lying on the x axis, stays where
    // it is.
    const auto draw = [&](const XYZ& point) { return place.transformPoint({point.x, point.y * hand, 0}); };
    for (const auto& [from, to] : plan.lines) sketch().run(GLine(draw(from), draw(to)));
    if (hasRisersByHand) drawRisersByHand();
    // Kept rather than asserted, so that describe() can report a failed build as text.
    isFinished = sketch().finish() == ErrCode::ok;
    document.regenerate();
  }
  // One in the middle of each flight, which then does not know it.
  void drawRisersByHand() {
    for (int i = 0; i < stairs().getNumRuns(); ++i) {
      const Arr<ElementId>& risers = stairs().getRunInfo(i)->m_orderedRiserIds;
      // Two risers are the two ends of a flight, with none between them to replace.
      if (risers.count() == 2) continue;
      const ElementId riser = risers[1];
      // The ends are read before the deletion, because the curve goes with its element and the new
      // riser is drawn from the same two points.
      const auto [left, right] = document.get<CurveElem>(riser)->getGeomCurve()->getEnds();
      document.deleteElementAndChildren(riser);
      sketch().riser(left, right);
    }
  }
  // Changes the width of a stairs that is already finished, through its parameter, whereas the
  // constructor sets it before anything is drawn. Without regenerating, describe() would not
  // measure the new shape.
  void takeWidth(double width) {
    stairs().setParameterValue(ElementId(LegacyStairsParameter::width), DoubleParameterValue(width));
    document.regenerate();
  }
  // With the flags of what is missing.
  std::string describe() {
    // The element is looked up as well, since the geometry and the warnings below can be asked for
    // only while the stairs is in the document.
    if (!isFinished || !document.get<Stairs_Legacy>(stairsId)) return "refused";
    double volume = 0;
    symbol().getGeometry()->computeVolume(volume);
    std::ostringstream text;
    // Rounding to four decimals hides numeric noise, and the stream then prints six significant
    // digits: 123.45678 is rounded to 123.4568 and shown as 123.457.
    text << std::round(volume * 1e4) / 1e4;
    const StairsRailsWarningsTable& table = *document.get<StairsSym_Legacy>(symbol().getId())->getWarningsTable();
    for (int i = 0; i < table.numWarnings; ++i)
      if (table.getWarning(i)) text << ", flag " << i;
    return text.str();
  }
  bool isFinished = false;
};

TEST(FlightPlans, AreBuiltToEitherHand) {
  for (const bool isCast : {false, true})
    for (const FlightLines& plan : plans) {
      const std::string left = Built(plan, 1, 3, isCast).describe();
      EXPECT_EQ(left, Built(plan, -1, 3, isCast).describe()) << plan.name << isCast;
      // Guards against two builds that agree because both went wrong: "refused" has letters, and a
      // raised flag adds a comma and the word "flag", so only a bare volume passes.
      EXPECT_EQ(left.find_first_not_of("0123456789."), std::string::npos) << plan.name << isCast << ": " << left;
    }
}

// Compares volumes only, within a tolerance, because std::stod stops at the first character that
// is not part of the number. A "refused" would make it throw.
TEST(FlightPlans, AreTheSameHoweverTheyAreTurned) {
  constexpr double ofOneJoint = 0.02;  // cubic feet
  for (const bool isCast : {false, true})
    for (const FlightLines& plan : plans)
      for (const double turn : {1.48, 2.22})
        EXPECT_NEAR(std::stod(Built(plan, 1, 3, isCast).describe()),
                    std::stod(Built(plan, 1, 3, isCast, turn).describe()), ofOneJoint)
            << plan.name << isCast << " " << turn;
}

// The whole text is compared with that of the same plan left as drawn, so both the volume and the
// flags have to agree.
TEST(FlightPlans, MayHaveRisersThatAreDrawnByHand) {
  for (const bool isCast : {false, true})
    for (const FlightLines& plan : plans)
      if (!std::string_view(plan.name).starts_with("back above"))  // where a line does not tell for which flight it is
        EXPECT_EQ(Built(plan, 1, 3, isCast, 0, true).describe(), Built(plan, 1, 3, isCast).describe())
            << plan.name << isCast;
}

TEST(FlightPlans, InAnotherWidthAreAsIfDrawnSo) {
  for (const bool isCast : {false, true})
    for (const FlightLines& plan : plans) {
      Built stairs(plan, 1, 3, isCast);
      const std::string drawn = stairs.describe();
      // The widths follow one another on the same stairs, so each change starts from what the last
      // one left. The closing 3 has to bring back the text taken before the first change.
      for (const double width : {2.5, 3.6, 3.9, 3.}) {
        stairs.takeWidth(width);
        EXPECT_EQ(stairs.describe(), width == 3 ? drawn : Built(plan, 1, width, isCast).describe())
            << plan.name << isCast << " " << width;
      }
    }
}

}  // namespace
