#include <gtest/gtest.h>

#include "Orbisk/Geometry.h"
#include "TolvaneDB/AUnits.h"
#include "designs/ParallelJobs.h"
#include "designs/building/Building.h"
#include "designs/laws/ChangeLaws.h"
#include "designs/laws/MidwayLaw.h"
#include "designs/laws/PlanLaw.h"
#include "designs/laws/RailingEditsLaw.h"
#include "designs/laws/RailingLaw.h"
#include "designs/laws/SamenessLaws.h"
#include "designs/laws/WholeLaw.h"
#include "designs/laws/WidthsLaw.h"
#include "designs/portraits/PortraitBook.h"
#include "fixtures/Settings.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"

namespace {

// What is true of any stairs. Each law answers what is untrue, a line for each, and "" when all is well.
struct Law {
  const char* name;
  std::string (*findFaults)(const Design& design, const ADocument& document);
};
const Law laws[] = {
    {"whole",
     [](const Design& design, const ADocument& document) {
       return design.element == Design::Stairs ? findGaps(document) : findGapsInOlder(design, document);
     }},
    {"railings", [](const Design&, const ADocument& document) { return findRailingFaults(document); }},
    {"redrawn", findRailsThatMove},
    {"plan",
     [](const Design&, const ADocument& document) { return findPlanFaults(document) + findOlderPlanFaults(document); }},
    {"marks",
     [](const Design& design, const ADocument& document) {
       const int choice = design.numRisers % 8;
       return findPlanFaultsAtMark(document, (45 + choice / 2 * 15) * pi / 180, choice % 2 == 0);
     }},
    {"place", findLopsidedness},          // the same elsewhere, and as its mirror image
    {"drawn", findTracesOfRounding},      // the same when its points are rounded
    {"stored", findTracesOfStoring},      // the same when it is saved and loaded
    {"back", findTracesOfChanges},        // the same when something is changed and changed back
    {"day", findTracesOfWorkingDay},      // the same after a working day of such changes
    {"midway", findFaultsMidway},         // whole, with railings and plans, amid changes
    {"widths", findFaultsInOtherWidths},  // whole, with railings and plans, when it is wider
};
constexpr const char* made = "made";  // the law that comes before all others

struct Range {
  int firstSeed = setting("DESIGN_SEED", 1), numSeeds = setting("DESIGN_SEEDS", static_cast<int>(allShapes().size()));
  bool isLong = std::getenv("DESIGN_SEED") != nullptr;
  std::string shape = textSetting("DESIGN_SHAPE"), law = textSetting("DESIGN_LAW"),
              pictures = textSetting("DESIGN_PICTURES"), portraits = textSetting("DESIGN_PORTRAITS"),
              portraitsBefore = textSetting("DESIGN_PORTRAITS_BEFORE");
  int oneRoundedIn = setting("DESIGN_ROUNDED", 0);

  static std::string textSetting(const char* name) { return std::getenv(name) ? std::getenv(name) : ""; }
  Design draw(int seed, const Shape& shape) const {
    Design design = designOf(static_cast<unsigned>(seed), shape);
    Dice dice(static_cast<unsigned>(seed));
    if (oneRoundedIn > 0 && dice.oneIn(oneRoundedIn))
      design.place.roundedTo = dice.oneOf({0.001, 0.01, 0.1}) / 1000 / metresPerFoot;
    return design;
  }
  bool covers(const Shape& each) const { return shape.empty() || shape == each.name; }
  bool covers(std::string_view itsLaw) const { return law.empty() || law == itsLaw; }
};

// Each law that the design breaks, with the faults.
std::vector<Breach> breachesOf(int seed, const Shape& shape, const Range& range) {
  const Design design = range.draw(seed, shape);
  std::unique_ptr<ADocument> document;
  std::vector<Breach> breaches;
  try {
    document = build(design);
  } catch (const RefusedDesign& refusal) {
    if (range.covers(made)) breaches.push_back({made, refusal.what()});
  }
  for (const Law& law : laws)
    if (document && range.covers(law.name) &&
        (range.isLong || &law == &laws[static_cast<std::size_t>(seed) % std::size(laws)]))
      if (std::string faults = law.findFaults(design, *document); !faults.empty())
        breaches.push_back({law.name, std::move(faults)});
  if (document && !breaches.empty() && !range.pictures.empty())
    drawPictures(*document, range.pictures + "/" + shape.name + std::to_string(seed));
  return breaches;
}

// Ordinary designs, as architects draw them, held against what is true of any stairs.
//
// A seed gives one design; the shapes take turns. By default there is one of each, held against one law. DESIGN_SEED is
// the first seed and DESIGN_SEEDS their number; such a range is held against all laws. DESIGN_SHAPE and DESIGN_LAW keep
// to one shape or law, DESIGN_CHANGES is the length of a working day, and DESIGN_PROCESSES spreads the work. One design
// in DESIGN_ROUNDED is drawn in rounded points; 0 for none. DESIGN_PICTURES is a folder for pictures of what fails.
// With DESIGN_PORTRAITS they are held against no law, but what they show is written into that file; or, when
// DESIGN_PORTRAITS_BEFORE names such a file of another revision, the two are compared (scripts/compare).
TEST(Designs, ObeyTheLaws) {
  const Range range;
  std::vector<const Shape*> shapes;
  for (const Shape& shape : allShapes())
    if (range.covers(shape)) shapes.push_back(&shape);
  ASSERT_FALSE(shapes.empty()) << "no such shape";
  std::vector<std::pair<int, const Shape*>> jobs;
  std::map<std::string, int> numDesigns;
  for (int seed = range.firstSeed; seed < range.firstSeed + range.numSeeds; ++seed) {
    jobs.emplace_back(seed, shapes[static_cast<std::size_t>(seed) % shapes.size()]);
    ++numDesigns[jobs.back().second->name];
  }

  if (!range.portraits.empty())
    return range.portraitsBefore.empty() ? writePortraits(range.portraits, jobs, std::bind_front(&Range::draw, range))
                                         : comparePortraits(range.portraitsBefore, range.portraits);

  std::map<std::string, std::map<std::string, int>> table;
  const auto work = [&](std::size_t job) {
    const auto& [seed, shape] = jobs[job];
    return breachesOf(seed, *shape, range);
  };
  const auto report = [&](std::size_t job, const std::vector<Breach>& breaches) {
    const auto& [seed, shape] = jobs[job];
    for (const Breach& breach : breaches) {
      ++table[shape->name][breach.law];
      ADD_FAILURE() << "DESIGN_ROUNDED=" << range.oneRoundedIn << " DESIGN_SEED=" << seed
                    << " DESIGN_SEEDS=1 DESIGN_SHAPE='" << shape->name << "' breaks " << breach.law << "\n"
                    << range.draw(seed, *shape).inWords() << breach.faults;
    }
  };
  workThrough(jobs.size(), setting("DESIGN_PROCESSES", 0), work, report);

  for (const auto& [shape, byLaw] : table)
    for (const auto& [law, count] : byLaw)
      std::printf("%-20s %-10s %4d of %d\n", shape.c_str(), law.c_str(), count, numDesigns[shape]);
}

// Three digits that tell one design from another.
unsigned sumUp(const Design& design) {
  std::uint32_t sum = 0;
  for (const char c : design.inWords()) sum = (sum ^ static_cast<unsigned char>(c)) * 16777619U;
  return sum % 1000;
}

// Designs in which a hair or a corner once decided. The sum tells when a row is another one: so it is after any further
// draw in its shape. Then seek a seed that breaks the law without the mend, or drop the row.
TEST(KnownDesigns, ObeyTheLawsThatTheyOnceBroke) {
  const struct {
    int seed;
    const char *shape, *law;
    unsigned sum;
  } designs[] = {
      {1230201953, "mixed flights", "drawn", 974},    // the kernel doubts a whole body
      {1260800506, "two in line", "drawn", 592},      // it loses a bit of one without a word
      {1270800818, "mixed flights", "drawn", 300},    // a chord and its arc enclose next to nothing
      {1710001534, "U", "drawn", 119},                // blocks are united whose corners became one before
      {1710000469, "winders at post", "drawn", 279},  // a side bends a little at each corner
      {2100500073, "curved run", "whole", 265},       // upright faces of a wound body lie off its corners
      {2007000002, "mixed flights", "whole", 808},    // the last steps of a spiral lie over the corner of its landing
      {2005000128, "mixed flights", "whole", 562},    // two stringers just fill the circle in which one of them winds
      {2013002049, "mixed flights", "whole", 672},    // a landing's stringer ends across the circle of the next one
      {2007000007, "mixed flights", "whole", 768},  // a carriage begins within the circle whose far side it goes on to
      {1280600164, "winders at post", "whole", 639},  // the underside of a carriage is cut away at its joint
      {1230300786, "converted run", "whole", 983},    // between two fillets a carriage has next to no room
      {1500060057, "converted run", "whole", 438},    // a carriage that is set in ends below the next one
      {1902000310, "mixed flights", "whole", 573},    // an edge of a landing is as long as its carriage is set in
      {1902000133, "converted run", "whole", 49},     // a short piece of a carriage mitres at one end only
      {1902000221, "U winder", "whole", 362},         // the mitre of two slopes leads back under the tread below
      {1720010118, "angled winder", "whole", 276},    // the two corners of a winder lie nearly at one height
      {1910000005, "mixed flights", "whole", 995},    // a spiral passes over the landing at which it begins
      {1992001193, "mixed flights", "whole", 769},    // the blocks of a spiral reach down to the landing a turn below
      {2023001018, "mixed flights", "whole", 623},  // the inner stringer of a steep spiral begins beside the landing's
      {2023000871, "spiral to landing", "whole", 770},   // the carriage of a spiral goes on along the side of a landing
      {1823000094, "converted run", "railings", 122},    // a hand rail begins with a riser within 1 mm
      {1710016337, "angled winder", "railings", 15},     // the end of a hand rail shows under its next piece
      {1700501362, "stacked flights", "railings", 655},  // the first flight's rail begins beside the last flight
      {41121, "stacked flights", "railings", 188},       // a stringer comes 1 cm out of a tread, under a baluster
      {1994001679, "winders at post", "whole", 240},     // what is cast lower beside a post ends within the tread
      {2002060028, "mixed flights", "whole", 606},       // an edge of a landing is shorter than its carriage is set in
      {2073000034, "mixed flights", "whole", 981},   // a carriage begins where a landing's would end within its circle
      {2122000022, "angled winder", "whole", 84},    // two level stringers meet at a corner, far below a steep one
      {1220100319, "winders at post", "plan", 65},   // a rail climbs about a post, far above the steps
      {2074910035, "U winder", "plan", 379},         // a low stringer in the corner lies beside one tread only
      {2074910028, "angled winder", "plan", 584},    // six treads taper to one point of the outline
      {2123100090, "bent run", "plan", 171},         // the mark passes the joint of two stringers beside the steps
      {1951001467, "stacked flights", "plan", 410},  // both ways round a well are equally long
      {1951001961, "closed U", "plan", 62},        // the path of a railing lies a little nearer to the flight beside it
      {1730096021, "spiral", "plan", 526},         // a jag of the mark reaches over the last riser, on another turn
      {1951001391, "converted run", "plan", 259},  // the mark leaves a stringer through its end
      {2090001828, "turn", "plan", 368},           // the mark ends at the corner about which a rail bends
      {1851000062, "two balusters", "plan", 921},  // a landing's stringer lies beside the next flight's
      {1655101598, "plain rails", "plan", 106},    // a nosing of the next flight begins right beside that of this one
      {1992001407, "fan", "plan", 46},             // a rail lies beyond the sharp corner of another landing
      {1682000237, "turn", "marks", 462},          // a mark that ends at a sharp corner leans towards the rail in it
      {71, "on stringers", "marks", 605},          // the mark ends beside the end of a landing, on its stringer
      {1730301018, "mixed flights", "marks", 778},    // a jag of the mark touches the corner about which the run turns
      {1735002204, "drawn railing", "marks", 230},    // a rail lies midway between two flights
      {2027000679, "drawn railing", "redrawn", 46},   // a split at the end of a landing looks like a corner
      {2063000325, "older post", "redrawn", 429},     // two slopes that meet at a corner are equal but for a hair
      {1998000689, "angled winder", "redrawn", 307},  // a railing begins on a steep part among askew winders
      {2071056100, "older walk", "redrawn", 207},     // a part of a railing runs along the sides of two flights
      {2051000786, "spiral", "marks", 344},           // the mark leaves a rail at a corner of its end
      {1994001950, "odd risers", "marks", 195},  // a riser lies where the jags of a double mark reach over each other
      {1994001249, "askew", "plan", 991},        // a stringer leaves the one beside it at a very small angle
      {1911000833, "mixed flights", "drawn", 579},    // the kernel finds nothing where a carriage lies in its steps
      {1931001308, "mixed flights", "drawn", 461},    // a carriage crosses the next one on both sides of the joint
      {1911000497, "older walk", "drawn", 669},       // the sides of a landing do not quite meet between two flights
      {1960000483, "U winder", "drawn", 861},         // a riser ends at the inner corner of a winder
      {2002000134, "winders at post", "drawn", 725},  // a step lies along the side of a carriage that passes the post
      {1960000375, "wide landing", "drawn", 396},     // a side of a landing's carriage lies askew in that of its step
      {1911000248, "mixed flights", "drawn", 280},    // a landing's carriage ends a hair behind the next riser
      {2010010301, "mixed flights", "drawn", 980},    // two walls cross and, next to the joint, meet again
      {1994000744, "older winder", "drawn", 343},     // at the floor the end of a stringer touches itself at a corner
      {2030000070, "older post", "place", 775},       // the sides of a carriage's path start a hair apart in height
      {2043000135, "older post", "whole", 886},       // a corner lies beside both sides of a sharp one
      {2001010022, "askew", "drawn", 481},            // each flight lies beyond the end of the other by the same hair
      {2001030013, "askew", "drawn", 797},            // two flights that turn back are nearly parallel but for a hair
      {2120002135, "mixed flights", "drawn", 728},    // a step's space ends a hair beyond the joint of two arcs
      {2110001873, "plain rails", "redrawn", 800},    // a railing about a thin post is too short to be split
      {2110002343, "aside", "redrawn", 768},          // rails meet right on the line of a short piece
      {2078000849, "older winder", "drawn", 935},     // an upright piece of a rail is just within reach of a baluster
      {2090002401, "round ramp", "drawn", 568},       // the last pattern of balusters just fits
      {1993002107, "older walk", "widths", 954},      // a riser crosses a jag of the mark at its tip
      {1990000342, "ramp walk", "widths", 446},       // a rail lies a hair beside a flight that was made wider
      {1878000028, "older walk", "back", 661},        // the sides of a flight do not begin opposite each other
      {1190001167, "on stringers", "back", 12},       // the mark goes on along the end of a rail
      {720000032, "older walk", "back", 423},         // the rails of two flights that touch lie just their width apart
      {1951100037, "older L", "day", 471},            // a stringer turns straight back beside the next flight
      {2005000070, "mixed flights", "drawn", 635},    // a baluster stands 1.6 mm behind a bend of its rail
      {1997001821, "spiral", "railings", 353},        // the next turn lies only 5.6 feet above
      {2071056111, "older walk", "railings", 794},    // a post lies beyond the askew riser at which its railing begins
      {1721000433, "U winder", "railings", 449},      // four risers meet next to the corner of a railing
      {2030001227, "bent run", "drawn", 140},         // a riser leaves the end of a carriage at its very corner
      {1620001326, "converted run", "marks", 957},    // a nosing passes the corner of a stringer
      {2002020080, "fan", "drawn", 530},              // a corner of a landing lies as deep as steps reach under it
      {2016000131, "U winder", "drawn", 86},          // the treads at a corner taper to a point
      {2016000225, "U winder", "drawn", 518},         // a riser ends 1.6 mm before the corner of a winder
      {2073000025, "U winder", "drawn", 439},         // a riser ends a hair before the corner of a railing
      {2016000118, "U winder", "drawn", 522},  // a riser passes the corner of a railing as near as it may to meet it
      {2005000125, "mixed flights", "drawn", 371},  // the ends of an upright piece of a rail lie a hair apart in plan
      {2044000078, "mixed flights", "place", 804},  // a nosing lies as far off a straight rail as it may
      {2120000118, "angled winder", "drawn", 313},  // a riser of a winder meets its corner but for a hair
      {1751000236, "U winder", "drawn", 173},       // a riser passes a corner as near as it may to count as before it
      {2073000100, "angled winder", "drawn", 884},  // two nosings are all but equally far off a straight rail
      {2146100435, "U winder", "place", 496},       // a riser lies as far from a corner as it may to end there
      {1810000106, "angled winder", "drawn", 567},  // the slope of a carriage just reaches the next riser at a corner
      {1775000168, "U winder", "drawn", 722},       // the end of a carriage is a steep spike
      {1811000206, "U winder", "drawn", 559},  // a riser all but touches the circle of a carriage, before its fillet
      {1800000071, "U winder", "drawn", 3},    // two slopes of a carriage that is set in cross far from their joint
      {1877000026, "two balusters", "drawn", 269},  // two stringers share a well that is as wide as one
      {1996000447, "U winder", "drawn", 210},  // of five risers within 1.5 mm two are just far enough apart for a stay
      {1830000194, "mixed flights", "drawn", 469},  // a spiral begins over a flight, a hair beside its end
      {1994502278, "three widths", "drawn", 906},   // a carriage of a landing has just room enough between two others
      {1700501403, "turn", "drawn", 923},           // a corner of the flight below lies a hair beside the first riser
      {1700500733, "mixed flights", "drawn", 957},  // a stringer touches the inner side of a narrow spiral
      {1665002190, "older post", "drawn", 257},     // the last baluster of a side would stand in the post at its end
      {1672002942, "fan", "whole", 968},            // a landing bends inwards before its carriage meets the run's
      {1675000122, "fan", "whole", 443},   // a carriage is set in by more than a short edge between it and the run
      {1700600152, "turn", "drawn", 722},  // the mitre of a sharp corner just uses up an edge of a hand rail
      {1665002316, "converted run", "drawn", 45},   // a tread ends as far before a carriage as it may
      {1655101229, "angled winder", "drawn", 883},  // a stringer at the corner of a winder has just room enough
      {86, "on stringers", "drawn", 767},           // a post stands where a very steep stringer begins
      {1680002436, "converted run", "drawn", 946},  // a corner lies as far from a riser as it may to be met by it
      {1, "narrow well", "whole", 664},             // notches reach farther into a landing than its flights are apart
      {80, "restyled winder", "whole", 778},        // many risers meet in a point of the well beside a stringer
      {130189, "restyled winder", "whole", 125},    // they cross a carriage that is set in one after another
      {701426, "restyled winder", "made", 894},     // a riser of a cast winder ends a little before the outer corner
  };
  const auto work = [&](std::size_t job) {
    const auto& [seed, shapeName, law, sum] = designs[job];
    Range range;
    range.isLong = true;
    range.law = law;
    range.oneRoundedIn = 2;
    const Shape& shape = *std::ranges::find(allShapes(), std::string_view(shapeName), &Shape::name);
    std::vector<Breach> breaches = breachesOf(seed, shape, range);
    if (const unsigned present = sumUp(range.draw(seed, shape)); present != sum)
      breaches.push_back({"being the design that it was", "its sum is " + std::to_string(present) + "\n"});
    return breaches;
  };
  const auto report = [&](std::size_t job, const std::vector<Breach>& breaches) {
    for (const Breach& breach : breaches)
      ADD_FAILURE() << designs[job].shape << " " << designs[job].seed << " breaks " << breach.law << "\n"
                    << breach.faults;
  };
  workThrough(std::size(designs), setting("DESIGN_PROCESSES", 0), work, report);
}

// Where a carriage that is set in goes on to the far side of the next one, no step is left between their undersides.
TEST(KnownDesigns, HaveCarriagesOfOneDepthAtACorner) {
  const Design design = designOf(233, *std::ranges::find(allShapes(), std::string_view("U winder"), &Shape::name));
  ASSERT_EQ(sumUp(design), 753) << "another design: seek one in which the rule for these carriages matters";
  const std::unique_ptr<ADocument> document = build(design);
  std::vector<const Geometry*> carriages;
  for (ElementId id : document->all<StairsRun>()[0]->getSupportsOfSide(1))
    if (const auto* support = document->get<StairsSupport>(id); !support->getIsShort())
      carriages.push_back(support->getGeometry());
  ASSERT_EQ(carriages.size(), 3);
  const double bottom = carriages[2]->computeBBox()->getMin().z;
  EXPECT_TRUE(std::ranges::any_of(carriages[1]->getFaces(), [&](const Face* face) {
    return std::abs(face->computeBBox().getMax().z - bottom) < 1e-6;
  }));
}

}  // namespace
