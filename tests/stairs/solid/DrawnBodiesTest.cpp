// Drawn coordinates are rounded. Cast stairs on any axis have the bodies that exact ones have on the X axis.
// DRAWN_TURNS is how often each is drawn in every accuracy.
#include "fixtures/Settings.h"
#include "fixtures/ShapedRuns.h"
#include "stairs/solid/SolidHouse.h"

namespace {

constexpr double millimetre = 1 / 304.8;  // feet

// Where the stairs is drawn, and in whole multiples of what.
struct Drawing {
  double turn = 0, unit = 0;

  XYZ operator()(const XYZ& point) const {
    const XYZ turned = rotatePtAboutAxis(point, {}, zAxis, turn);
    if (unit == 0) return turned;
    return {std::round(turned.x / unit) * unit, std::round(turned.y / unit) * unit, turned.z};
  }
};

class DrawnBodies : public ShapedRunsTest {
 protected:
  DrawnBodies() : ShapedRunsTest(0.5) {}

 public:
  void cast(StairsConstructionMethod::Enum method, bool hasTabs, bool isStepped = false) {
    edit([&] {
      for (const StairsType* other : document.all<StairsType>())
        if (other->getConstructionMethod() == method) stairs->changeTypeId(other->getId());
      type().setMinRunWidth(3);
      type().setMinTreadDepth(1);
      type().setMaxRiserHeight(0.5);
      stairs->setDesiredNumberOfRisers(20);
      stairs->setActualTreadDepth(1);
      if (isStepped)
        document.get<StairsRunType>(type().getRunTypeId())
            ->setUndersideSurfaceType(StairsUndersideSurfaceType::Stepped);
      m_hasTabs = hasTabs;
      if (!hasTabs) return;
      document.get<StairsLandingType>(type().getLandingTypeId())->setThickness(1);
      type().setGeomUnjoinedEndCutStyle(StairsGeomUnjoinedEndCutStyle::Notch);
      type().setNotchExtension(0.3);
      type().setNotchThickness(0.5);
      type().setNotchHorizontalGap(0.02);
      type().setNotchVerticalGap(0.03);
    });
  }

  // The last two runs get a landing.
  void flight(const XYZ& from, const XYZ& to, bool isJoined = true) {
    join(addRun(drawing(from), drawing(to)), isJoined);
  }
  void spiral(const XYZ& centre, double radius, double start, double angle) {
    StairsRun* run = nullptr;
    edit([&] {
      run = StairsRun::createSpiralRun(&document, stairs->getId(), drawing(centre), radius, start + drawing.turn, angle,
                                       false, Justification::Center);
    });
    join(*run, true);
  }
  void drawnFlight(const std::vector<XYZ>& left, const std::vector<XYZ>& right,
                   const std::vector<std::array<XYZ, 2>>& risers, double bottom, bool isJoined = true) {
    RunSketch sketch;
    const auto draw = [&](const std::vector<XYZ>& points, CurveLoop& lines) {
      std::vector<XYZ> drawn;
      for (const XYZ& point : points) drawn.push_back(drawing(point));
      const CurveLoop path = polyline(drawn);
      for (const auto& line : path.getCurveArray()) lines.appendCopy(*line);
    };
    draw(left, sketch.boundaries);
    draw(right, sketch.boundaries);
    for (const auto& [from, to] : risers) draw({from, to}, sketch.risers);
    const auto middle = [&](const std::array<XYZ, 2>& riser) { return (drawing(riser[0]) + drawing(riser[1])) / 2; };
    sketch.path = polyline({middle(risers.front()), middle(risers.back())});
    join(addSketched(sketch, bottom), isJoined);
  }
  void flightAfterATread(const XYZ& from, const XYZ& to) {
    edit([&] { m_last->setEndWithRiser(false); });
    const double start = m_last->getTopElevation();
    flight(atHeight(from, start), atHeight(to, start));
  }
  // The volume and the height of each body, in the order in which their components were made; none when a part is
  // refused.
  std::vector<double> sizesWhenDrawn(void (*build)(DrawnBodies&), const Drawing& as) {
    ElementIdSet former;
    for (const ElementId id : stairs->getStairsRunsAndLandings()) former.insert(id);
    edit([&] { document.deleteElementsAndChildren(former); });
    m_last = nullptr;
    drawing = as;
    try {
      build(*this);
    } catch (const std::exception&) {
      return {};
    }
    std::vector<double> sizes;
    for (const ElementId id : stairs->getStairsRunsAndLandings()) {
      const Geometry* body = document.get<StairsRunAndLanding>(id)->getGeometry();
      const std::optional<Outline> box = body ? body->computeBBox() : std::nullopt;
      sizes.push_back(body ? volumeOf(*body) : 0);
      sizes.push_back(box ? box->getMax().z - box->getMin().z : 0);
    }
    return sizes;
  }

 private:
  void join(StairsRun& run, bool isJoined) {
    if (m_last && isJoined)
      edit([&] { StairsLanding::createAutomaticLanding(&document, m_last->getId(), run.getId()); });
    if (m_hasTabs && m_last) {
      edit([&] { m_last->setEndWithRiser(false); });
      edit([&] { run.setBeginWithRiser(false); });
    }
    m_last = &run;
  }

  Drawing drawing;
  StairsRun* m_last = nullptr;
  bool m_hasTabs = false;
};

// They have a side in common with the steps, and end where the next flight begins.
TEST_F(DrawnBodies, CarriagesUnderTheEdgesOfASquareCornerAreMade) {
  cast(StairsConstructionMethod::Assembled, false);
  edit([&] {
    type().setLeftSupportStyle(StairsSupportStyle::Carriage);
    type().setRightSupportStyle(StairsSupportStyle::Carriage);
    type().setLeftSupportLateralOffset(0);
    type().setRightSupportLateralOffset(0);
  });
  const auto build = [](DrawnBodies& stairs) {
    stairs.flight({0, 0, 0}, {4, 0, 0});
    stairs.flightAfterATread({5.5, -1.5, 0}, {5.5, -4.5, 0});
  };
  for (const Drawing& as :
       {Drawing{.turn = 4.33, .unit = 0.01 * millimetre}, Drawing{.turn = 4.967, .unit = 0.003 * millimetre}})
    EXPECT_FALSE(sizesWhenDrawn(build, as).empty()) << as.turn;
}

struct DrawnCase {
  const char* name;
  void (*build)(DrawnBodies&);
  StairsConstructionMethod::Enum method = StairsConstructionMethod::CastInPlace;
  bool hasTabs = false;
  double coarsest = 0.3;  // of the accuracies, in millimetres
  bool isStepped = false;
};
void PrintTo(const DrawnCase& test, std::ostream* out) { *out << test.name; }

void inLine(DrawnBodies& stairs) {
  stairs.flight({0, 0, 0}, {7, 0, 0});
  stairs.flight({10, 0, 4}, {21, 0, 4});
}
void squareCorner(DrawnBodies& stairs) {
  stairs.flight({0, 0, 0}, {7.33, 0, 0});
  stairs.flight({8.83, 1.5, 4}, {8.83, 12.5, 4});
}
void corner(DrawnBodies& stairs) {
  stairs.flight({0, 0, 0}, {7, 0, 0});
  stairs.flight({9, 2, 4}, {9, 13, 4});
}
void slightTurn(DrawnBodies& stairs) {
  const XYZ ahead(std::sqrt(0.5), std::sqrt(0.5), 0), start(10, 1, 4);
  stairs.flight({0, 0, 0}, {7, 0, 0});
  stairs.flight(start, start + ahead * 11);
}
void halfTurn(DrawnBodies& stairs) {
  stairs.flight({0, 0, 0}, {7, 0, 0});
  stairs.flight({7, 3.5, 4}, {-4, 3.5, 4});
}
void withoutWell(DrawnBodies& stairs) {
  stairs.flight({0, 0, 0}, {7, 0, 0});
  stairs.flight({7, 3, 4}, {-4, 3, 4});
}
void withoutWellAfterATread(DrawnBodies& stairs) {
  stairs.flight({0, 0, 0}, {7, 0, 0});
  stairs.flightAfterATread({7, 3, 0}, {-4, 3, 0});
}
void beforeSpiral(DrawnBodies& stairs) {
  stairs.flight({0, 0, 0}, {9, 0, 0});
  stairs.spiral({12, 5, 5}, 5, -pi / 2, 2);
}
void throughThreeFlights(DrawnBodies& stairs) {
  stairs.flight({0, 0, 0}, {5, 0, 0});
  stairs.flight({6.5, 1.5, 3}, {6.5, 6.5, 3});
  stairs.flight({5, 8, 6}, {-2, 8, 6});
}
void aroundSquare(DrawnBodies& stairs) {
  stairs.flight({0, 0, 0}, {4, 0, 0});
  stairs.flight({5.5, 1.5, 2.5}, {5.5, 5.5, 2.5});
  stairs.flight({4, 7, 5}, {0, 7, 5});
  stairs.flight({-1.5, 5.5, 7.5}, {-1.5, 1.5, 7.5});
}
void drawnFlight(DrawnBodies& stairs) {
  std::vector<std::array<XYZ, 2>> risers;
  for (int i = 0; i <= 6; ++i) risers.push_back({XYZ(i, 1.5, 0), XYZ(i, -1.5, 0)});
  stairs.drawnFlight({{0, 1.5, 0}, {6, 1.5, 0}}, {{0, -1.5, 0}, {6, -1.5, 0}}, risers, 0);
  stairs.flight({9, 0, 3.5}, {21, 0, 3.5});
}
void drawnWithLanding(DrawnBodies& stairs) {
  std::vector<std::array<XYZ, 2>> risers;
  for (const double x : {0, 1, 2, 3, 6, 7, 8, 9}) risers.push_back({XYZ(x, 1.5, 0), XYZ(x, -1.5, 0)});
  stairs.drawnFlight({{0, 1.5, 0}, {9, 1.5, 0}}, {{0, -1.5, 0}, {9, -1.5, 0}}, risers, 0);
}

// The landing has a recess for each tab, or a nib for each notch. Where their backs were a hair apart, slivers would
// stand between them.
TEST_F(DrawnBodies, FlightsWithoutAWellEndAtOneSideOfTheirLanding) {
  cast(StairsConstructionMethod::Precast, true);
  const auto countFaces = [&](const Drawing& as) {
    sizesWhenDrawn(withoutWell, as);
    return bodyOf(*document.get<StairsLanding>(*stairs->getStairsLandings().begin())).getFaces().size();
  };
  for (const double extension : {0.3, -0.3}) {
    edit([&] { type().setNotchExtension(extension); });
    const std::size_t exact = countFaces({});
    for (const double turn : {2., 3.})
      EXPECT_EQ(countFaces({.turn = turn, .unit = 0.03 * millimetre}), exact) << extension << " " << turn;
  }
}

class BodiesOfDrawnStairs : public DrawnBodies, public testing::WithParamInterface<DrawnCase> {};

TEST_P(BodiesOfDrawnStairs, AreThoseOfExactOnes) {
  cast(GetParam().method, GetParam().hasTabs, GetParam().isStepped);
  const std::vector<double> exact = sizesWhenDrawn(GetParam().build, {});
  double turn = 0.3;
  for (int i = 0; i < setting("DRAWN_TURNS", 1); ++i)
    for (const double unit : {0.001, 0.003, 0.01, 0.03, 0.1, 0.3}) {
      if (unit > GetParam().coarsest) continue;
      const Drawing as{.turn = turn += 0.71, .unit = unit * millimetre};
      const std::vector<double> drawn = sizesWhenDrawn(GetParam().build, as);
      SCOPED_TRACE("turned by " + std::to_string(turn) + ", rounded to " + std::to_string(unit) + " mm");
      ASSERT_EQ(drawn.size(), exact.size());
      // A point that moves takes the sides of a flight along. Where corners are drawn more than a vertex apart, slivers
      // without volume may hang below.
      for (std::size_t c = 0; c<exact.size(); c += unit> 0.1 ? 2 : 1)
        EXPECT_NEAR(drawn[c], exact[c], 0.002 + 60 * as.unit) << c;
    }
}

constexpr auto precast = StairsConstructionMethod::Precast;

INSTANTIATE_TEST_SUITE_P(
    Shapes, BodiesOfDrawnStairs,
    testing::Values(DrawnCase{"InLine", inLine}, DrawnCase{"SquareCorner", squareCorner}, DrawnCase{"Corner", corner},
                    DrawnCase{"SlightTurn", slightTurn}, DrawnCase{"HalfTurn", halfTurn},
                    DrawnCase{"WithoutWell", withoutWell}, DrawnCase{"WithoutWellAfterATread", withoutWellAfterATread},
                    DrawnCase{.name = "SteppedWithoutWell", .build = withoutWell, .isStepped = true},
                    DrawnCase{"BeforeSpiral", beforeSpiral}, DrawnCase{"ThroughThreeFlights", throughThreeFlights},
                    DrawnCase{"AroundSquare", aroundSquare},
                    DrawnCase{.name = "DrawnFlight", .build = drawnFlight, .coarsest = 0.1},
                    DrawnCase{"DrawnWithLanding", drawnWithLanding}, DrawnCase{"PrecastInLine", inLine, precast},
                    DrawnCase{"PrecastCorner", squareCorner, precast}, DrawnCase{"PrecastHalfTurn", halfTurn, precast},
                    DrawnCase{"TabsInLine", inLine, precast, true}, DrawnCase{"TabsAtCorner", corner, precast, true},
                    DrawnCase{"TabsAtHalfTurn", halfTurn, precast, true}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
