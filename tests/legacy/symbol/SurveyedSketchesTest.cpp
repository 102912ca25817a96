// The sides and risers of an existing stairs are drawn where they were measured, some millimetres askew. Its cast body
// is that of the exact one all the same: a plane under each flight, and whole.
#include <random>

#include "SketchedSolids.h"

namespace {

enum class Body { Cast, CastWithSteppedWinders, OnCarriages };

// Two flights of four risers, 3 wide and 3 long, with a landing between them.
class Surveyed : public SketchedSolids {
 public:
  Surveyed(bool turnsBack, Body body, unsigned seed, double error) : m_random(seed), m_error(error) {
    type().setMonolithicStairs(body != Body::OnCarriages);
    type().setStairsBottomSurfaceType(body != Body::CastWithSteppedWinders);
    if (body == Body::OnCarriages) setStringers(2, 2, 1);
    const auto [left, right] =
        turnsBack ? std::pair(measure({{0, 3, 0}, {3, 3, 0}, {3, 4, 0}, {0, 4, 0}}),
                              measure({{0, 0, 0}, {3, 0, 0}, {6, 0, 0}, {6, 7, 0}, {3, 7, 0}, {0, 7, 0}}))
                  : std::pair(measure({{0, 3, 0}, {3, 3, 0}, {3, 6, 0}}),
                              measure({{0, 0, 0}, {3, 0, 0}, {6, 0, 0}, {6, 3, 0}, {6, 6, 0}}));
    drawSide(left);
    drawSide(right);
    drawRisers({left[0], left[1]}, {right[0], right[1]});
    drawRisers({left[left.size() - 2], left.back()}, {right[right.size() - 2], right.back()});
    finish();
  }

  double volume() const {
    double volume = 0;
    symbol().getGeometry()->computeVolume(volume);
    return volume;
  }
  using SketchedSolids::flags;
  void TestBody() override {}

 private:
  double miss() { return m_error * std::uniform_real_distribution(-1., 1.)(m_random); }
  std::vector<XYZ> measure(std::vector<XYZ> points) {
    for (XYZ& point : points) point += XYZ(miss(), miss(), 0);
    return points;
  }
  void drawSide(const std::vector<XYZ>& corners) const {
    for (std::size_t i = 1; i < corners.size(); ++i) sketch().boundary(corners[i - 1], corners[i]);
  }
  // The first and the last one between the corners, the others where they were measured along the sides.
  void drawRisers(const std::array<XYZ, 2>& left, const std::array<XYZ, 2>& right) {
    const auto place = [&](const std::array<XYZ, 2>& side, int i) {
      return side[0] + (side[1] - side[0]) * (i / 3. + (i % 3 ? miss() / 3 : 0));
    };
    for (int i = 0; i < 4; ++i) {
      const XYZ from = place(left, i);
      sketch().riser(from, place(right, i));
    }
  }

  std::mt19937 m_random;
  double m_error;
};

TEST(SurveyedSketches, HaveTheBodyOfExactOnes) {
  constexpr double mm = 0.001 / metresPerFoot;
  for (const bool turnsBack : {false, true})
    for (const Body body : {Body::Cast, Body::CastWithSteppedWinders, Body::OnCarriages}) {
      const double exact = Surveyed(turnsBack, body, 0, 0).volume();
      for (unsigned seed = 0; seed < 12; ++seed) {
        SCOPED_TRACE((turnsBack ? "U " : "L ") + std::to_string(static_cast<int>(body)) + ", " + std::to_string(seed));
        Surveyed askew(turnsBack, body, seed, (1 + seed % 5) * mm);
        EXPECT_EQ(askew.flags(), std::vector<int>());
        EXPECT_NEAR(askew.volume() / exact, 1, 0.02);
      }
    }
}

}  // namespace
