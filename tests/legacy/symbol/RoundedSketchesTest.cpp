// Coordinates from tables, imported drawings and other programs are rounded: the same stairs on an oblique axis, drawn
// in such points, is as large as the exact one.
#include "SketchedSolids.h"
#include "TolvaneDB/AUnits.h"

namespace {

struct Flights {
  const char* name;
  std::vector<std::pair<XYZ, XYZ>> lines;  // in the middle of each
};

const Flights shapes[] = {
    {"straight", {{{0, 0, 0}, {7, 0, 0}}}},
    {"in line", {{{0, 0, 0}, {3, 0, 0}}, {{6, 0, 0}, {9, 0, 0}}}},
    {"three in line", {{{0, 0, 0}, {2, 0, 0}}, {{6, 0, 0}, {7, 0, 0}}, {{11, 0, 0}, {13, 0, 0}}}},
    {"L", {{{0, 0, 0}, {3, 0, 0}}, {{4.5, 1.5, 0}, {4.5, 4.5, 0}}}},
    {"L with gaps", {{{0, 0, 0}, {3, 0, 0}}, {{5, -2, 0}, {5, -5, 0}}}},
    {"U", {{{0, 0, 0}, {3, 0, 0}}, {{3, 4, 0}, {0, 4, 0}}}},
    {"U without a well", {{{0, 0, 0}, {4, 0, 0}}, {{4, 3, 0}, {2, 3, 0}}}},
    {"U of equal flights", {{{0, 0, 0}, {3, 0, 0}}, {{3, 3, 0}, {0, 3, 0}}}},
    {"U that reaches back", {{{0, 0, 0}, {2, 0, 0}}, {{2, -3, 0}, {-2, -3, 0}}}},
    {"back and straight on", {{{0, 0, 0}, {3, 0, 0}}, {{3, 4, 0}, {0, 4, 0}}, {{-3, 4, 0}, {-6, 4, 0}}}},
};

// The order counts: values below Cast become the arguments of setStringers(), so Stringers gives
// (1, 1, 0) and Carriages (2, 2, 1), and values above Cast are built as old versions. nameOfBuild
// follows the same order.
enum Build { Stringers, Carriages, Cast, OldestClosed, OldestOpen, numBuilds };
constexpr const char* nameOfBuild[] = {"stringers", "carriages", "cast", "oldest closed", "oldest open"};

class Sketched : public SketchedSolids {
 public:
  Sketched(const Flights& flights, Build build, double turn, double roundedTo, bool lineByLine) {
    Trf trf;
    trf.setToRotation(zAxis, turn);
    // Rounding comes after the turn, since only then do the coordinates stop being whole: (3, 0)
    // turned by 0.3 is about (2.866, 0.887). A roundedTo of 0 keeps the point exact and also
    // avoids a division by zero.
    const auto at = [&](const XYZ& point) {
      const XYZ placed = trf.transformPoint(point);
      const auto round = [&](double x) { return roundedTo > 0 ? std::round(x / roundedTo) * roundedTo : x; };
      return XYZ(round(placed.x), round(placed.y), 0);
    };
    for (const auto& [from, to] : flights.lines)
      lineByLine ? drawLines(from, to, at) : void(sketch().run(GLine(at(from), at(to))));
    if (build == Cast)
      type().setMonolithicStairs(true);
    else if (build < Cast)
      setStringers(1 + build, 1 + build, build);
    // The result is kept rather than asserted, so that describe() can name a refusal and volume()
    // returns 0 for it.
    isFinished = sketch().finish() == ErrCode::ok;
    document.regenerate();
    // The stairs is first generated as a new one; the older versions then take effect in a second
    // generation.
    if (build > Cast) {
      setStoredVersion(3);
      type().setAttrVersion(2);
      type().setAllStringersPosition(1);
      type().setOpenSideStringers(build == OldestOpen);
      document.regenerate();
    }
  }

  double volume() {
    double volume = 0;
    if (isFinished && document.get<Stairs_Legacy>(stairsId)) symbol().getGeometry()->computeVolume(volume);
    return volume;
  }
  std::string describe() {
    if (!isFinished) return "the sketch is refused";
    if (!document.get<Stairs_Legacy>(stairsId)) return "the stairs is gone";
    std::ostringstream text;
    text << symbol().getOrderedStairs().count() << " risers";
    for (const int flag : flags()) text << ", flag " << flag;
    return text.str();
  }
  void TestBody() override {}

 private:
  template <class At>
  void drawLines(const XYZ& from, const XYZ& to, const At& at) const {
    // For a flight along x, left is (0, 1.5, 0). A length of 7 gives risers at 0 to 7, eight in
    // all. They are counted on the unturned points, so rounding cannot add or drop one.
    const XYZ ahead = asUnitOrZero(to - from), left = vecCross(zAxis, ahead) * 1.5;
    sketch().boundary(at(from + left), at(to + left));
    sketch().boundary(at(from - left), at(to - left));
    for (int i = 0; i <= std::lround(vecDist(from, to)); ++i)
      sketch().riser(at(from + ahead * i + left), at(from + ahead * i - left));
  }

  bool isFinished = false;
};

TEST(RoundedSketches, GiveWhatExactOnesGive) {
  constexpr double mm = 0.001 / metresPerFoot;
  for (const Flights& flights : shapes)
    for (const bool lineByLine : {false, true})
      for (int build = 0; build < numBuilds; ++build) {
        // drawLines() draws no boundary across a landing, so only single flights can be drawn this
        // way.
        if (lineByLine && flights.lines.size() > 1) continue;
        Sketched exact(flights, static_cast<Build>(build), 0, 0, lineByLine);
        EXPECT_GT(exact.volume(), 1) << flights.name << ": " << exact.describe();
        int i = 0;
        for (const double turn : {0.3, 0.47, 0.84, 1.1, 1.58, 2.32, 2.5}) {
          // The steps 0.001, 0.01 and 0.1 mm take turns, converted to feet: 0.3 gets the finest,
          // 0.84 the coarsest, and 1.1 starts again.
          const double roundedTo = std::array{0.001, 0.01, 0.1}[i++ % 3] * mm;
          SCOPED_TRACE(flights.name + std::string(" ") + nameOfBuild[build] + " at " + std::to_string(turn));
          Sketched rounded(flights, static_cast<Build>(build), turn, roundedTo, lineByLine);
          EXPECT_EQ(rounded.describe(), exact.describe());
          EXPECT_NEAR(rounded.volume(), exact.volume(), 0.1);
        }
      }
}

}  // namespace
