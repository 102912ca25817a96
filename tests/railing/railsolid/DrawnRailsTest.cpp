#include "RailSolids.h"
#include "Tarvek/DebugLog.h"
#include "TolvaneDB/MoveElements.h"
#include "frame/BuiltInParameters.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"

// Stairs as people draw them: turned, and with coordinates that were written down in whole micrometres.

namespace {

struct Drawing {
  double angle = 0;
  bool isRounded = false;

  Trf turn() const {
    Trf turn;
    turn.setToRotation(zAxis, angle);
    return turn;
  }
  XYZ place(const XYZ& point) const {
    constexpr double perFoot = 304800;  // micrometres
    const XYZ turned = turn().transformPoint(point);
    return isRounded
               ? XYZ(std::round(turned.x * perFoot), std::round(turned.y * perFoot), turned.z * perFoot) * (1 / perFoot)
               : turned;
  }
};

// Two flights with a landing between them. The second may wind to the left from there, with a radius of 5.
struct Flights {
  const char* name;
  std::array<XYZ, 2> lower, upper;
  bool isSpiral = false;
};
void PrintTo(const Flights& flights, std::ostream* out) { *out << flights.name; }

// From 0 to 10 with treads of 1, risers of 0.5 and runs 3 wide; it has railings.
class DrawnStairs {
 public:
  DrawnStairs(const Flights& flights, const Drawing& drawing) : m_drawing(drawing) {
    debugWarnings().clear();
    ElementId ground, upper;
    edit([&] {
      StairsUtils::ensureStairsRelatedTypesExist(&document);
      auto* type = document.get<StairsType>(StairsUtils::getDefaultStairsTypeId(&document));
      type->setMaxRiserHeight(0.5);
      type->setMinTreadDepth(1);
      type->setMinRunWidth(3);
      ground = document.addElement(makeOwner<Level>(&document, 0.));
      upper = document.addElement(makeOwner<Level>(&document, 10.));
    });
    StairsEditScope scope(&document, "stairs");
    stairs = scope.start(ground, upper);
    edit([&] {
      constexpr auto centred = StairsRunLocationPathJustification::Center;
      const auto addRun = [&](const std::array<XYZ, 2>& ends) {
        const GLine line(drawing.place(ends[0]), drawing.place(ends[1]));
        return StairsRun::createStraightRun(&document, stairs, &line, centred)->getId();
      };
      const ElementId first = addRun(flights.lower);
      const ElementId second = flights.isSpiral
                                   ? StairsRun::createSpiralRun(&document, stairs, drawing.place(flights.upper[0]), 5,
                                                                drawing.angle - pi / 2, 1, false, centred)
                                         ->getId()
                                   : addRun(flights.upper);
      StairsLanding::createAutomaticLanding(&document, first, second);
    });
    EXPECT_EQ(scope.commit(), ErrCode::ok);
  }

  template <class Work>
  void edit(const Work& work) {
    Transaction transaction(&document, "edit");
    work();
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  }

  // Path and volume of each, as if the stairs were not turned, and what was reported.
  std::string describeRails() const {
    std::string text;
    Trf back = m_drawing.turn();
    back.invert();
    for (const ContinuousRail* rail : document.all<ContinuousRail>()) {
      CurveLoop path;
      for (Owner<GCurve>& curve : rail->getPath()) path.append(std::move(curve));
      path.transformLoop(back);
      text += show(path) + " " + show({volumeOf(*rail), 0, 0}) + "\n";
    }
    for (const auto& failure : document.reportedFailures()) text += failure->getDescriptionText().utf8() + "\n";
    return text;
  }

  std::vector<double> getLengths() const {
    std::vector<double> lengths;
    for (const BaseRailing* railing : document.all<BaseRailing>()) lengths.push_back(topRailOf(*railing).getLength());
    return lengths;
  }

  ADocument document;
  ElementId stairs;

 private:
  Drawing m_drawing;
};

class DrawnRails : public testing::TestWithParam<Flights> {};
INSTANTIATE_TEST_SUITE_P(
    , DrawnRails,
    testing::Values(Flights{"without a well", {{{0, 0, 0}, {9, 0, 0}}}, {{{9, 3, 5}, {0, 3, 5}}}},
                    Flights{"with a well", {{{0, 0, 0}, {8, 0, 0}}}, {{{8, 3.5, 4.5}, {-2, 3.5, 4.5}}}},
                    Flights{"in line", {{{0, 0, 0}, {9, 0, 0}}}, {{{12, 0, 5}, {21, 0, 5}}}},
                    Flights{"into a spiral", {{{0, 0, 0}, {9, 0, 0}}}, {{{12, 5, 5}}}, true}));

TEST_P(DrawnRails, AreThoseOfTheExactStairs) {
  const auto describe = [](const Drawing& drawing) {
    DrawnStairs stairs(GetParam(), drawing);
    std::string text = stairs.describeRails();
    for (const TopRailType::Values& values :
         {TopRailType::Values{.transitionType = RailTransitionOption::Simple},
          TopRailType::Values{.filletRadius = 0.2, .defaultJoinType = RailTypeDefaultJoinOption::Fillet}}) {
      stairs.edit([&] { useTopRail(stairs.document, RailSection::Flat, values); });
      text += stairs.describeRails();
    }
    return text;
  };
  const std::string exact = describe({});
  for (const double angle : {0.1, 2.1}) EXPECT_EQ(describe({angle, true}), exact) << angle;
}

TEST_P(DrawnRails, StayOnTheirSideInAMirror) {
  for (const double angle : {1.1, 2.5}) {
    DrawnStairs drawn(GetParam(), {angle, true});
    const std::vector<double> before = drawn.getLengths();
    Trf mirror;
    mirror.x = -mirror.x;
    drawn.edit([&] { EXPECT_EQ(transformElements(drawn.document, {drawn.stairs}, mirror), ErrCode::ok); });
    const std::vector<double> after = drawn.getLengths();
    ASSERT_EQ(after.size(), before.size());
    for (std::size_t i = 0; i < after.size(); ++i) EXPECT_NEAR(after[i], before[i], 1e-4);
  }
}

// Where the upper flight begins its rail steps up by a riser, and a short steep piece bridges that. Where that flight
// opens by a degree or begins beside the lower one, the sides of the railing cross far away.
TEST(RailsOfExactFlights, AreUnbrokenBesideTheirRailing) {
  const std::array<XYZ, 2> lower{{{0, 0, 0}, {9, 0, 0}}};
  const Flights all[] = {{"without a well", lower, {{{9, 3, 5}, {0, 3, 5}}}},
                         {"opening by a degree", lower, {{{9, 3, 5}, {0, 3.15, 5}}}},
                         {"opening by three degrees", lower, {{{9, 3, 5}, {0, 3.45, 5}}}},
                         {"beginning beside", {{{0, 0, 0}, {8, 0, 0}}}, {{{9.52, 0.5, 4.5}, {9.52, 11.5, 4.5}}}},
                         {"hardly aside", lower, {{{12, 0.02, 5}, {21, 0.02, 5}}}},
                         {"a little aside", lower, {{{12, 0.1, 5}, {21, 0.1, 5}}}},
                         {"further aside", lower, {{{12, 0.14, 5}, {21, 0.14, 5}}}}};
  for (const Flights& flights : all) {
    DrawnStairs stairs(flights, {});
    EXPECT_EQ(stairs.document.reportedFailures().size(), 0u) << flights.name;
    for (const BaseRailing* railing : stairs.document.all<BaseRailing>()) {
      const ContinuousRail& rail = topRailOf(*railing);
      EXPECT_EQ(freeEndsOf(rail, 0.2).size(), 2u) << flights.name;
      const auto boxOf = [](const OwnerArr<GCurve>& path) {
        Outline box;
        for (const Owner<GCurve>& curve : path)
          for (const XYZ& end : curve->getEnds()) box.grow(atHeight(end, 0));
        return box;
      };
      const Outline box = boxOf(rail.getPath()), around = boxOf(railing->getPath());
      EXPECT_TRUE(vecDist(box.getMin(), around.getMin()) < 0.2 && vecDist(box.getMax(), around.getMax()) < 0.2)
          << flights.name << show(box.getMin()) << show(box.getMax());
    }
  }
}

// The slope of the upper flight would come down to the landing before the corner, at it or beyond it.
TEST(RailsOfExactFlights, AreUnbrokenWhenDrawnRoundAnInnerCorner) {
  for (const double beyond : {0.05, 0.4, 0.6, 0.8, 0.95, 1., 1.3}) {
    const double start = 1.5 + beyond;
    DrawnStairs stairs({"turning", {{{0, 0, 0}, {9, 0, 0}}}, {{{10.8, start, 5}, {10.8, start + 9, 5}}}}, {});
    for (const bool flipped : {false, true}) {
      BaseRailing* railing = nullptr;
      stairs.edit([&] {
        useTopRail(stairs.document, RailSection::Round);
        CurveLoop path = polyline({{0, 1.5, 0}, {9.3, 1.5, 0}, {9.3, start + 9, 0}});
        if (flipped) path.flip();
        railing = BaseRailing::create(&stairs.document, &path, defaultRailingType(stairs.document),
                                      stairs.document.all<Level>()[0]->getId());
        railing->setHostId(stairs.stairs);
      });
      EXPECT_EQ(freeEndsOf(topRailOf(*railing), 0.1).size(), 2u) << beyond << " " << flipped;
    }
  }
}

// Both short edges of the landing are used up then.
TEST(RailsOfExactFlights, TurnAtOneCornerHoweverFarInwardsTheyAreMoved) {
  DrawnStairs stairs({"short corner", {{{0, 0, 0}, {8, 0, 0}}}, {{{10, 2, 4.5}, {10, 10, 4.5}}}}, {});
  for (const double inwards : {0.3, 0.45, 0.55, 0.7}) {
    stairs.edit([&] {
      for (BaseRailing* railing : stairs.document.all<BaseRailing>())
        railing->setParameterValue(ElementId(RailingParameter::placementOffset), DoubleParameterValue(-inwards));
    });
    const auto railings = stairs.document.all<BaseRailing>();
    const BaseRailing& inner =
        **std::ranges::min_element(railings, {}, [](const auto* railing) { return topRailOf(*railing).getLength(); });
    for (const Owner<GCurve>& curve : topRailOf(inner).getPath())
      for (const XYZ& end : curve->getEnds()) {
        EXPECT_LT(end.x, 8.5 - inwards + 1e-6) << inwards;
        EXPECT_GT(end.y, 1.5 + inwards - 1e-6) << inwards;
      }
  }
}

}  // namespace
