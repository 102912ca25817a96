// A stairs whose lines are rounded, as they come from a drawing or a table, is the one that was meant.
#include <map>

#include "Orbisk/Geometry.h"
#include "fixtures/Loops.h"
#include "fixtures/OpenStairs.h"
#include "fixtures/Solids.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/solid/StairsTriserSymbol.h"
#include "stairs/support/StairsSupport.h"

namespace {

// Of flights with treads of 1, in the order of their heights.
struct Stairs {
  const char* name;
  std::vector<std::array<XYZ, 2>> flights;
  std::vector<XYZ> outline = {};  // of a landing that is drawn at the top of the first flight; else it is automatic
  int drawnFlight = -1;
  double width = 3, lastWidth = width;  // of the last flight, which may differ
};

struct Construction {
  const char* name;
  StairsConstructionMethod::Enum method;
  double steppedDepth = 0;  // 0: the default depth with a smooth underside
};
const Construction assembled{"assembled", StairsConstructionMethod::Assembled},
    cast{"cast in place", StairsConstructionMethod::CastInPlace}, precast{"precast", StairsConstructionMethod::Precast},
    stepped{"stepped", StairsConstructionMethod::CastInPlace, 0.5},
    deeplyStepped{"deeply stepped", StairsConstructionMethod::CastInPlace, 1.15};

// Turned about the origin and rounded to a grid; in exact numbers without one.
struct Drawing {
  double angle = 0, grid = 0;

  XYZ place(const XYZ& point) const {
    const double cosine = std::cos(angle), sine = std::sin(angle);
    const auto settle = [&](double value) { return grid > 0 ? std::round(value / grid) * grid : value; };
    return {settle(point.x * cosine - point.y * sine), settle(point.x * sine + point.y * cosine), point.z};
  }
};

// Numbers and volumes by name; what has no name for both differs.
using Portrait = std::map<std::string, double>;

class BuiltStairs : public OpenStairsTest {
 public:
  BuiltStairs(const Stairs& plan, const Construction& with, const Drawing& drawing) {
    for (const StairsType* other : document.all<StairsType>())
      if (other->getConstructionMethod() == with.method && other != &type()) {
        Transaction transaction(&document, "type");
        auto* chosen = document.get<StairsType>(other->getId());
        chosen->setMaxRiserHeight(0.5);
        chosen->setMinTreadDepth(1);
        chosen->setMinRunWidth(3);
        stairs->changeTypeId(other->getId());
        if (with.steppedDepth > 0) {
          auto& run = *document.get<StairsRunType>(chosen->getRunTypeId());
          run.setUndersideSurfaceType(StairsUndersideSurfaceType::Stepped);
          run.setStructuralDepth(with.steppedDepth);
          document.get<StairsLandingType>(chosen->getLandingTypeId())->setThickness(with.steppedDepth);
        }
        transaction.commit();
        break;
      }
    std::vector<ElementId> runs;
    for (std::size_t i = 0; i < plan.flights.size(); ++i) {
      const bool isDrawn = static_cast<int>(i) == plan.drawnFlight;
      edit([&] {
        const auto& [from, to] = plan.flights[i];
        StairsRun& run = *(isDrawn ? sketch(from, to, drawing) : draw(from, to, drawing));
        const double width = i + 1 == plan.flights.size() ? plan.lastWidth : plan.width;
        if (width != run.getActualRunWidth()) run.setActualRunWidthForAPI(width);
        runs.push_back(run.getId());
      });
    }
    if (!plan.outline.empty()) {
      std::vector<XYZ> corners;
      for (const XYZ& corner : plan.outline) corners.push_back(drawing.place(corner));
      const CurveLoop outline = closedPolyline(corners);
      edit([&] {
        StairsLanding::createSketchedLanding(&document, stairs->getId(), &outline,
                                             document.get<StairsRun>(runs[0])->getRelativeTopElevation());
      });
    } else {
      for (std::size_t i = 1; i < runs.size(); ++i)
        edit([&] { StairsLanding::createAutomaticLanding(&document, runs[i - 1], runs[i]); });
    }
  }

  Portrait portray() const {
    Portrait portrait;
    const auto add = [&](const std::string& name, double value) { portrait[name] = value; };
    const auto measure = [&](const std::string& name, const Geometry* solid) {
      double volume = 0;
      if (solid && !solid->geomIsEmpty()) solid->computeVolume(volume);
      add(name, volume);
      add(name + " is sound", !solid || solid->geomIsEmpty() || solid->validate());
    };
    int number = 0;
    for (const ElementId id : stairs->getStairsRunsAndLandings()) {
      const auto& component = *document.get<StairsRunAndLanding>(id);
      const std::string name = (as<StairsRun>(&component) ? "run " : "landing ") + std::to_string(number++);
      measure(name + " body", component.getGeometry());
      measure(name + " treads", component.getTriserSym() ? component.getTriserSym()->getGeometry() : nullptr);
      add(name + " joins", static_cast<double>(component.getLogicJoinInfo().getAllJoins().size()));
      if (const auto* run = as<StairsRun>(&component)) add(name + " risers", run->getActualNumberOfRisers());
    }
    number = 0;
    for (const ElementId id : stairs->getStairsSupports()) {
      const auto& support = *document.get<StairsSupport>(id);
      const std::string name = "support " + std::to_string(number++);
      measure(name, support.getIsShort() ? nullptr : support.getGeometry());
      add(name + " side", support.getSideIdxFromUserPerspective());
    }
    add("warnings", static_cast<double>(debugWarnings().size()));
    return portrait;
  }

 private:
  void TestBody() override {}

  StairsRun* draw(const XYZ& from, const XYZ& to, const Drawing& drawing) {
    const GLine path(drawing.place(from), drawing.place(to));
    return StairsRun::createStraightRun(&document, stairs->getId(), &path, StairsRunLocationPathJustification::Center);
  }

  StairsRun* sketch(const XYZ& from, const XYZ& to, const Drawing& drawing) {
    const XYZ ahead = asUnitOrZero(atHeight(to - from, 0)), left = vecCross(zAxis, ahead) * 1.5;
    const auto lineOf = [&](const XYZ& a, const XYZ& b) {
      return GLine(atHeight(drawing.place(a), 0), atHeight(drawing.place(b), 0));
    };
    const std::vector<GLine> sides{lineOf(from + left, to + left), lineOf(from - left, to - left)};
    std::vector<GLine> risers;
    for (int i = 0, count = static_cast<int>(std::lround(vecLength2d(to - from))); i <= count; ++i)
      risers.push_back(lineOf(from + ahead * i + left, from + ahead * i - left));
    const GLine path(risers.front().evaluate(0.5, true), risers.back().evaluate(0.5, true));
    Arr<const GCurve*> boundaryCurves, riserCurves, pathCurves;
    for (const GLine& side : sides) boundaryCurves.append(&side);
    for (const GLine& riser : risers) riserCurves.append(&riser);
    pathCurves.append(&path);
    return StairsRun::createSketchedRun(&document, stairs->getId(), from.z, boundaryCurves, riserCurves, pathCurves);
  }
};

class OpenSketch : public OpenStairsTest {
 public:
  using OpenStairsTest::document;
  using OpenStairsTest::edit;
  using OpenStairsTest::stairs;
  using OpenStairsTest::type;

 private:
  void TestBody() override {}
};

std::string findDifferences(const Portrait& drawn, const Portrait& meant, double tolerance) {
  std::string text;
  for (const auto& [name, value] : meant) {
    const auto found = drawn.find(name);
    if (found == drawn.end())
      text += name + " is missing; ";
    else if (std::abs(found->second - value) > tolerance)
      text += name + " " + std::to_string(found->second) + " for " + std::to_string(value) + "; ";
  }
  if (drawn.size() > meant.size()) text += "more parts than meant; ";
  return text;
}

const std::vector<Stairs> allStairs{
    {"in line", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(10, 0, 4), XYZ(21, 0, 4)}}},
    {"in line, drawn landing",
     {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(10, 0, 4), XYZ(21, 0, 4)}},
     {{7, -1.5, 0}, {10, -1.5, 0}, {10, 1.5, 0}, {7, 1.5, 0}}},
    {"L", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(8.5, 1.5, 4), XYZ(8.5, 12.5, 4)}}},
    {"L with gaps", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(9, 2, 4), XYZ(9, 13, 4)}}},
    {"U", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(7, 3.5, 4), XYZ(-4, 3.5, 4)}}},
    {"U without a well", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(7, 3, 4), XYZ(-4, 3, 4)}}},
    {"U with a narrow well", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(7, 3.33, 4), XYZ(-4, 3.33, 4)}}},
    {"U with a shorter flight", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(6, 3.5, 4), XYZ(-5, 3.5, 4)}}},
    {"U to the right, without a well", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(7, -3, 4), XYZ(-4, -3, 4)}}},
    {"U, drawn landing",
     {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(7, 3.5, 4), XYZ(-4, 3.5, 4)}},
     {{7, -1.5, 0}, {10, -1.5, 0}, {10, 5, 0}, {7, 5, 0}}},
    {"45 degrees",
     {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(9, 1, 4), XYZ(9 + 11 * std::sqrt(0.5), 1 + 11 * std::sqrt(0.5), 4)}}},
    {"three flights",
     {{XYZ(0, 0, 0), XYZ(5, 0, 0)}, {XYZ(7, 1.5, 3), XYZ(7, 6.5, 3)}, {XYZ(5.5, 8, 6), XYZ(-1.5, 8, 6)}}},
    {"three wide flights",
     {{XYZ(0, 0, 0), XYZ(5, 0, 0)}, {XYZ(8.28, 3.28, 3), XYZ(8.28, 8.28, 3)}, {XYZ(14.84, 12, 6), XYZ(21.84, 12, 6)}},
     {},
     -1,
     6.56},
    {"L with a wider flight", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(9, 1.5, 4), XYZ(9, 12.5, 4)}}, {}, -1, 3, 4},
    {"L with a narrower flight", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(8.3, 1.5, 4), XYZ(8.3, 12.5, 4)}}, {}, -1, 3, 2.6},
    {"in line with a wider flight", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(10, 0, 4), XYZ(21, 0, 4)}}, {}, -1, 3, 4},
    {"U with a wider flight", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(7, 4, 4), XYZ(-4, 4, 4)}}, {}, -1, 3, 4},
    {"drawn flight", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(7, 3.5, 4), XYZ(-4, 3.5, 4)}}, {}, 0},
};

void expectAsMeant(const Construction& with, const std::vector<double>& angles,
                   const std::vector<double>& millimetres) {
  for (const Stairs& plan : allStairs) {
    const Portrait meant = BuiltStairs(plan, with, {}).portray();
    for (const double degrees : angles)
      for (const double mm : millimetres) {
        const double grid = mm / 304.8;
        SCOPED_TRACE(testing::Message() << with.name << ", " << plan.name << ", " << degrees << " degrees, to " << mm
                                        << " mm");
        try {
          const BuiltStairs drawn(plan, with, {degrees * pi / 180, grid});
          EXPECT_EQ(findDifferences(drawn.portray(), meant, 0.002 + 40 * grid), "");
        } catch (const std::exception& failure) {
          ADD_FAILURE() << failure.what();
        }
      }
  }
}

}  // namespace

// ROUNDED_STAIRS=all tries other angles, grids and types too.
TEST(RoundedStairs, AreTheOnesThatWereMeant) {
  if (!std::getenv("ROUNDED_STAIRS")) {
    expectAsMeant(assembled, {17}, {0.01, 0.3});
    return expectAsMeant(stepped, {17}, {0.1});
  }
  for (const Construction& with : {stepped, deeplyStepped, cast, precast, assembled})
    expectAsMeant(with, {0, 11, 17, 32, 61, 133}, {0.001, 0.01, 0.1, 0.3});
}

// By a millimetre or less over its length.
TEST(RoundedStairs, AUWithoutAWellHasALandingWhereOneFlightIsSkew) {
  for (const auto& [start, end] : {std::pair(3., 3.003), {3.002, 3.}, {3., 2.998}, {2.999, 3.}, {3., 3.0001}}) {
    SCOPED_TRACE(testing::Message() << start << " to " << end);
    const Stairs plan{"", {{XYZ(0, 0, 0), XYZ(7, 0, 0)}, {XYZ(7, start, 4), XYZ(-4, end, 4)}}};
    EXPECT_NO_THROW(BuiltStairs(plan, assembled, {}));
  }
}

// The heights of its sides differ by a hair, along which nothing can be swept.
TEST(RoundedStairs, ARoundFlightHasASupportInItsMiddle) {
  for (const double radius : {6., 9.})
    for (const double angle : {0.3, 1.1, 2.5, 4.}) {
      SCOPED_TRACE(testing::Message() << "radius " << radius << ", turned by " << angle);
      const Drawing drawing{angle, 0.01 / 304.8};
      const auto at = [&](double distance, double tread) {
        return drawing.place({distance * std::cos(tread / radius), distance * std::sin(tread / radius), 0});
      };
      const auto arcAt = [&](double distance) {
        return GArc::create3PntArc(at(distance, 0), at(distance, 6), at(distance, 12));
      };
      std::vector<GLine> risers;
      for (int i = 0; i <= 12; ++i) risers.emplace_back(at(radius - 1.5, i), at(radius + 1.5, i));
      const auto middleOf = [&](std::size_t i) { return risers[i].evaluate(0.5, true); };
      const Owner<GArc> inner = arcAt(radius - 1.5), outer = arcAt(radius + 1.5),
                        path = GArc::create3PntArc(middleOf(0), middleOf(6), middleOf(12));
      Arr<const GCurve*> riserCurves;
      for (const GLine& riser : risers) riserCurves.append(&riser);
      OpenSketch stairs;
      stairs.edit([&] {
        stairs.type().setHasIntermediateSupport(true);
        stairs.type().setNumberOfIntermediateSupports(1);
      });
      EXPECT_NO_THROW(stairs.edit([&] {
        StairsRun::createSketchedRun(&stairs.document, stairs.stairs->getId(), 0, {inner.get(), outer.get()},
                                     riserCurves, {path.get()});
      }));
    }
}
