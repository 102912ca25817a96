// Our own booleans against those of the kernel.
#include <map>
#include <random>

#include "Orbisk/Polyhedra.h"
#include "host/solid/SolidFixture.h"

namespace {

// Each test gets a fresh fixture, so it starts from the same seed and draws the same blocks on
// every run. An extra draw anywhere in a test changes all blocks that come after it.
class PolyhedraTest : public SolidTest {
 protected:
  int upTo(int highest) { return std::uniform_int_distribution(0, highest)(m_random); }

  // Boxes, wedges and steps on a coarse grid, so that faces, edges and corners often fall together.
  SolidShapePtr randomBlock(const Trf& place) {
    // Widths and depths are 2 to 4, never 1, so that the step corner at x + 1, y + 1 below falls
    // strictly inside the rectangle.
    const double x = upTo(3), y = upTo(3), w = 2 + upTo(2), d = 2 + upTo(2);
    std::vector<XYZ> corners{{x, y, 0}, {x + w, y, 0}, {x + w, y + d, 0}, {x, y + d, 0}};
    // Kind 0 drops one of the four corners and leaves a triangle, kind 1 makes a step, and 2 and 3
    // keep the rectangle.
    if (const int kind = upTo(3); kind == 0) {
      corners.erase(corners.begin() + upTo(3));
    } else if (kind == 1) {
      // With x = y = 0, w = 3 and d = 2 the outline becomes (0,0), (3,0), (3,1), (1,1), (1,2),
      // (0,2). The two new corners go in before the last one, which keeps the order round the
      // outline.
      corners[2].y = y + 1;
      corners.insert(corners.begin() + 3, {{x + 1, y + 1, 0}, {x + 1, y + d, 0}});
    }
    Owner<CurveLoop> outline = polygon(corners);
    outline->move({0, 0, double(upTo(2))});
    Owner<Geometry> block = prism(*outline, 1 + upTo(2));
    // One block in three has its axes exchanged in a cycle, which keeps its corners on whole
    // numbers. This comes before the common placement, so that blocks given the same place still
    // share a grid.
    if (upTo(2) == 0) block->transform({{0, 1, 0}, {0, 0, 1}, {1, 0, 0}, {}});
    block->transform(place);
    return block->getSolidBody().getShape();
  }

  // How much of each operand's face is in the result.
  static std::map<int, double> areasBySource(const DerivedShape& result) {
    std::map<int, double> areas;
    for (int i = 0; i < result.shape->numFaces(); ++i) {
      // Cross products taken from the loop's first point add up to twice its area as a vector: a
      // square of side 2 gives 0 + 4 + 4 + 0 = 8, halved to 4 below. A hole that runs the other
      // way round subtracts itself. This holds for straight edges only.
      XYZ area;
      for (const Owner<CurveLoop>& loop : result.shape->readLoops(i))
        for (const Owner<GCurve>& line : loop->getCurveArray())
          area += vecCross(line->getEnd(0) - loop->first()->getEnd(0), line->getEnd(1) - loop->first()->getEnd(0));
      // Faces with the same source are summed, so two results may split a face into different
      // pieces and still compare equal.
      areas[result.faces[static_cast<std::size_t>(i)]] += vecLength(area) / 2;
    }
    return areas;
  }

  std::mt19937 m_random{14};
};

TEST_F(PolyhedraTest, GiveTheKernelsBodiesAndIds) {
  constexpr int rounds = 45;
  int answered = 0;
  for (int round = 0; round < rounds; ++round) {
    SCOPED_TRACE(round);
    Trf place;
    // Even rounds stay on the grid. Odd ones turn about an upright or a slanting axis far from the
    // origin, so that faces which fell together now do so only up to rounding.
    if (round % 2) place.setToRotationAtPoint({700, -300, 0}, {0, round % 4 == 1 ? 0. : 1., 1}, round);
    const auto kind = static_cast<BooleanKind>(round % 3);
    std::vector<SolidShapePtr> first{randomBlock(place)}, second{randomBlock(place)};
    // The draw is skipped for Common, because the left side of the condition is tested first.
    if (kind != BooleanKind::Common && upTo(1)) second.push_back(randomBlock(place));
    const std::optional<DerivedShape> own = combinePolyhedra(first, second, kind, true);
    // No answer is allowed here and is not a failure; the count after the loop limits how often it
    // may happen.
    if (!own) continue;
    ++answered;
    const std::optional<DerivedShape> kernel = combineByKernel(first, second, kind);
    ASSERT_TRUE(kernel);
    EXPECT_TRUE(isValidShape(*own->shape));
    EXPECT_NEAR(*volumeOf(*own->shape), *volumeOf(*kernel->shape), 1e-7);
    EXPECT_EQ(componentsOf(own->shape).size(), componentsOf(kernel->shape).size());
    std::map<int, double> differences = areasBySource(*own);
    // A source found only in the kernel's result starts from 0 and ends up negative, so faces
    // missing on either side show up.
    for (const auto& [source, area] : areasBySource(*kernel)) differences[source] -= area;
    for (const auto& [source, difference] : differences) EXPECT_NEAR(difference, 0, 1e-7) << source;
  }
  // At least 31 of the 45 rounds must be answered.
  EXPECT_GT(answered, rounds * 2 / 3);
}

TEST_F(PolyhedraTest, HairsBetweenBodiesLeaveNoEdgesThatAreTooShort) {
  constexpr int rounds = 240;
  constexpr double hairs[] = {3e-8, 1e-7, 3e-7, 1e-6};
  int answered = 0;
  for (int round = 0; round < rounds; ++round) {
    SCOPED_TRACE(round);
    Trf turned;
    // The four angles and the three kinds run through all twelve pairs, twenty times each.
    turned.setToRotationAtPoint({0.5, 0.5, 0}, {1, 2, 3}, hairs[round % 4]);
    const auto kind = static_cast<BooleanKind>(round % 3);
    const std::mt19937 before = m_random;
    const std::vector<SolidShapePtr> first{randomBlock({})}, second{randomBlock({})};
    // Going back to the saved state and throwing away the first block makes the next draw repeat
    // the second one, this time turned by the hair. The generator then stands where it stood after
    // the first two draws.
    m_random = before;
    randomBlock({});
    const std::vector<SolidShapePtr> aHairBeside{randomBlock(turned)};
    const std::optional<DerivedShape> exact = combinePolyhedra(first, second, kind, true),
                                      own = combinePolyhedra(first, aHairBeside, kind, true);
    if (!exact || !own) continue;
    ++answered;
    EXPECT_TRUE(isValidShape(*own->shape));
    // The tolerance is wider than in the test above because the turned body really does differ
    // from the one on the grid.
    EXPECT_NEAR(*volumeOf(*own->shape), *volumeOf(*exact->shape), 1e-4);
    for (int i = 0; i < own->shape->numEdges(); ++i)
      EXPECT_GT(vecDist(own->shape->endsOfEdge(i)[0], own->shape->endsOfEdge(i)[1]), 1e-6);
  }
  EXPECT_GT(answered, rounds * 9 / 10);
}

// Where faces fall together that lie a hair apart, corners of the result lie beside them.
TEST_F(PolyhedraTest, ResultsCanBeCombinedAgain) {
  const auto block = [&](const std::vector<XYZ>& outline, double height) {
    return prism(*polygon(outline), height)->getSolidBody().getShape();
  };
  for (const double hair : {4e-9, 1.2e-8, 1.9e-8}) {
    // The front sides cross at x = 2, as that of the high block runs from hair to -hair, while the
    // back sides meet at x = 4 and drift apart towards x = 0.
    const SolidShapePtr low = block({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}}, 1),
                        high = block({{0, hair, 0}, {4, -hair, 0}, {4, 3, 0}, {0, 3 - hair, 0}}, 2);
    const auto both = combinePolyhedra({low}, {high}, BooleanKind::Union, false);
    ASSERT_TRUE(both) << hair;
    const auto cut = combinePolyhedra({both->shape}, {block({{1, -1, 0}, {2, -1, 0}, {2, 9, 0}, {1, 9, 0}}, 9)},
                                      BooleanKind::Common, false);
    ASSERT_TRUE(cut) << hair;
    EXPECT_TRUE(isValidShape(*cut->shape));
    // The cutter takes the strip from x = 1 to 2 out of a body 3 deep and 2 high, hence 6.
    EXPECT_NEAR(*volumeOf(*cut->shape), 6, 1e-6);
  }
}

// Each corner lies on the line between its neighbours but for next to nothing, and beside that between the outermost.
TEST_F(PolyhedraTest, AChainThatLooksStraightMayBend) {
  std::vector<XYZ> corners{{9, 5, 0}, {0, 5, 0}};
  // Each inner corner is 3e-8 off the middle between its neighbours, but at x = 4 the chain is
  // 6e-7 off the line between its ends.
  for (int x = 0; x < 10; ++x) corners.emplace_back(x, 3e-8 * x * (9 - x), 0);
  const auto cut =
      combinePolyhedra({prism(*polygon(corners), 1)->getSolidBody().getShape()},
                       {box({-1, -1, -1}, {10, 4, 10})->getSolidBody().getShape()}, BooleanKind::Common, false);
  ASSERT_TRUE(cut);
  EXPECT_TRUE(isValidShape(*cut->shape));
  // The bulge points into the body and takes away about 3.6e-6 of 9 * 4 * 1, which the tolerance
  // covers.
  EXPECT_NEAR(*volumeOf(*cut->shape), 36, 1e-5);
}

// A short side lies in the plane of a long one, and that not in the plane of the short side.
TEST_F(PolyhedraTest, SidesInLineMayHaveOtherPlanes) {
  const auto support = prism(*polygon({{-1.2, 4.7e-7, -1}, {1.2, -4.7e-7, -1}, {1.2, 1, -1}, {-1.2, 1, -1}}), 3);
  for (const double bend : {0., 1e-9, 1e-8}) {
    // With a bend of 1e-8 the short side strays only about 1.2e-8 from the support's long side,
    // yet its own line carried back to x = -1.2 misses that side's end by nearly 2.9e-6.
    const auto flight =
        prism(*polygon({{-1.2, 4.7e-7, 0}, {0, 0, 0}, {0.005, bend, 0}, {1.1, 0, 0}, {1.1, 3, 0}, {-1.2, 3, 0}}), 1);
    const auto both = combinePolyhedra({support->getSolidBody().getShape()}, {flight->getSolidBody().getShape()},
                                       BooleanKind::Common, false);
    ASSERT_TRUE(both) << bend;
    EXPECT_TRUE(isValidShape(*both->shape)) << bend;
    EXPECT_NEAR(*volumeOf(*both->shape), 2.3, 1e-5) << bend;
  }
}

// Where the planes of two faces meet says nothing when they go straight on but for a hair.
TEST_F(PolyhedraTest, SidesThatBendByAHairKeepTheirCorners) {
  for (const double bend : {1e-6, 3e-6, 1e-5, 1e-4})
    for (double turn = 0.1; turn < pi; turn += 0.3) {
      SCOPED_TRACE(testing::Message() << bend << " " << turn);
      Trf place;
      place.setToRotationAtPoint({30, -70, 0}, zAxis, turn);
      // At a bend of 1e-6 the two sides differ in direction by about 2.8e-6, so an error of 1e-13
      // in one plane would move the place where they meet by some 3.6e-8, more than is allowed
      // below.
      const XYZ corner(3, bend, 0);
      const auto make = [&](const std::vector<XYZ>& outline, double bottom, double height) {
        Owner<CurveLoop> loop = polygon(outline);
        loop->move({0, 0, bottom});
        Owner<Geometry> block = prism(*loop, height);
        block->transform(place);
        return block;
      };
      Owner<Geometry> steps = make({{0, 0, 0}, corner, {3.4, 0, 0}, {3.4, 3, 0}, {0, 3, 0}}, 0, 1);
      // The body is changed in place, so Common works on what Union has left, and the order of the
      // kinds matters.
      for (const BooleanKind kind : {BooleanKind::Union, BooleanKind::Common}) {
        const bool isCut = kind == BooleanKind::Common;
        const Owner<Geometry> other =
            make({{2.6, isCut ? -1. : 0., 0}, corner, {7, 0, 0}, {7, 3, 0}, {2.6, 3, 0}}, 0.5, 1);
        ASSERT_EQ(booleanSolidsCopySecondOperand(*steps, *other, kind), ErrCode::ok);
        EXPECT_TRUE(steps->validate());
        const XYZ wanted = place.transformPoint(corner);
        // Distances are taken in plan, so edge ends at any height count. The other corners of the
        // outlines are about 0.4 away, so 0.01 picks out this one alone.
        for (const Edge* edge : steps->getAllEdges())
          for (const int end : {0, 1})
            if (const double distance = vecLength2d(edge->getEnd(end) - wanted); distance < 0.01)
              EXPECT_LT(distance, 1e-8);
      }
    }
}

TEST_F(PolyhedraTest, EdgesKeepTheirDataAndHolesTheirFaces) {
  Owner<Geometry> slab = box({0, 0, 0}, {3, 3, 1}, 1);
  hideEdgesBetweenTangentFaces(*slab, nullptr, 2);  // all of them
  ASSERT_EQ(booleanSolidsCopySecondOperand(*slab, *box({1, 1, -1}, {2, 2, 2}, 2), BooleanKind::Difference),
            ErrCode::ok);
  ASSERT_EQ(slab->cutWithPlaneInPlace(Plane({0.5, 0, 0}, {1, 0, 0}), {.faceTag = 99}), ErrCode::ok);
  // The slab keeps 9 - 1 = 8 after the hole and loses 0.5 * 3 = 1.5 to the cut. Its six sides, one
  // of them now the cut, and four walls of the hole make 10 faces.
  expectBody(*slab, 10, 6.5);
  EXPECT_EQ(slab->findFace(idOf({56, 1}))->getEdgeLoops().count(), 2);
  // Edges that reach x = 3 come from the slab and stay hidden even where the cut has shortened
  // them. Those of the hole end at x = 2 and those of the cut lie at x = 0.5; they are new and
  // visible.
  for (const Edge* edge : slab->getAllEdges())
    EXPECT_EQ(edge->getVisibleType() == VisibleType::Hidden, std::max(edge->getEnd(0).x, edge->getEnd(1).x) > 2.5);
}

}  // namespace
