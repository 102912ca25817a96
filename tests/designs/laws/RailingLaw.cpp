#include "designs/laws/RailingLaw.h"

#include <deque>
#include <map>

#include "Drumvel/HostObj.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/DBView3d.h"
#include "Velkin/Level.h"
#include "designs/laws/RailHeights.h"
#include "fixtures/Loops.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/baluster/BalusterVariants.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BalusterPlacement.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/ContinuousRailType.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/run/StairsRun.h"
#include "sweep/ProfileLoops.h"

namespace {

constexpr double tolerance = 1e-3;    // of heights
constexpr double steepestGap = 0.01;  // between a foot and its ground, in radians
constexpr double widestProfile = 0.17;
constexpr double leastBetweenFlights = 6, leastBetweenTurns = 5;  // that lie above each other

class RailingInspection {
 public:
  RailingInspection(const ADocument& document, bool withHeightsOfRails)
      : m_document(document), m_view(const_cast<ADocument*>(&document)), m_withHeightsOfRails(withHeightsOfRails) {
    for (const auto& [id, element] : document.elements())
      if (as<StairsElement>(element.get()) || as<Stairs_Legacy>(element.get()) || as<HostObj>(element.get()) ||
          as<MultistoryStairs>(element.get()))
        for (ShownBody& shown : collectShownBodies(m_view, *element)) {
          const ShownBody& body = m_ground.emplace_back(std::move(shown));
          m_treads.add(body);
          if (as<StairsElement>(element.get())) m_treadsOfStairs[id].add(body);
          m_groundBox.grow(body.box);
        }
    for (const Level* level : document.all<Level>()) m_floors.push_back(level->getElevation());
    for (const StairsElement* stairs : document.all<StairsElement>()) {
      double top = 0, bottom = 0;
      stairs->getTopAndBottomComp(nullptr, nullptr, &top, &bottom);
      m_floors.insert(m_floors.end(), {top, bottom});
    }
  }

  std::string run() {
    for (const BaseRailing* railing : m_document.all<BaseRailing>()) inspect(*railing);
    // They may cross.
    for (const auto& [railing, points] : m_places)
      for (const Rails& other : m_rails)
        if (other.railing != railing && std::ranges::all_of(points, [&](const XYZ& point) {
              return std::ranges::any_of(findTops(other, point),
                                         [&](double top) { return std::abs(top - point.z) < tolerance; });
            }))
          report(*railing, points[0], "two rails lie in one place");
    return m_faults;
  }

 private:
  void report(const Element& element, const XYZ& place, const std::string& fault) {
    m_faults += element.getRuntimeClass_()->getClassName() + std::string(" ") +
                std::to_string(element.getId().asInteger64()) + " at " + show(place) + ": " + fault + "\n";
  }

  void inspect(const BaseRailing& railing) {
    const std::vector<ShownBody> bodies = collectShownBodies(m_view, railing);
    const ElementIdSet elsewhere = findFamiliesThatStandElsewhere(railing);
    for (const ShownBody& body : bodies)
      if (const auto* family = m_document.get<FamilySymbol>(body.symbolId);
          family && !hasHeightsGivenByUser(railing) && body.category == FamilySymbol::balusterCategory &&
          !elsewhere.contains(family->getPrimarySymbolId()))
        inspectFoot(railing, body, *family->getSymbolFamily());
    for (Rails& rails : findRails(railing, bodies)) {
      inspectRails(railing, rails);
      m_rails.push_back(std::move(rails));
    }
  }

  // -- Rails

  // Those of a railing that run one above the other.
  struct Rails {
    const Element* element;
    const BaseRailing* railing;
    double offset;                       // from the path of the railing, to either side
    double top;                          // of the profile above the path of the rail
    std::vector<double> heights = {};    // of their paths
    std::vector<ShownBody> bodies = {};  // one for each storey
  };
  static bool isOnStairs(const BaseRailing& railing) {
    return railing.getHostingStairsElement() || as<Stairs_Legacy>(railing.getHost());
  }

  struct Sample {
    double position;  // along the curve
    XYZ point;        // of the rail, in plan
    std::vector<double> tops = {};
  };
  using Samples = std::vector<Sample>;

  static double findTop(const CurveLoop* profile) {
    const auto box = profile ? computeCurveLoopBBox(*profile) : std::nullopt;
    return box ? box->getMax().y : 0;
  }

  std::vector<Rails> findRails(const BaseRailing& railing, const std::vector<ShownBody>& bodies) const {
    std::vector<Rails> all;
    for (const ContinuousRail* rail : railing.getContinuousRails()) {
      double height = 0;
      if (rail->getHeight(&height) != ErrCode::ok || !rail->getType()) continue;
      all.push_back({rail, &railing, rail->getType()->getOffset(), findTop(rail->getProfileLoop().get()), {height}});
      for (ShownBody& body : collectShownBodies(m_view, *rail))
        if (body.symbolId == rail->getSymbolId()) all.back().bodies.push_back(std::move(body));
    }
    const BaseRailingAttr* type = railing.getBaseRailingAttr();
    std::map<double, Rails> plain;  // by offset
    for (int i = 0; type && i < type->getNumRails(); ++i) {
      const auto* profile = m_document.get<FamilySymbol>(type->getRailProfileId(i));
      const double offset = type->getRailOffset(i), top = profile ? findTop(profile->getProfileLoop(0)) : 0;
      plain.try_emplace(offset, Rails{&railing, &railing, offset, top})
          .first->second.heights.push_back(type->getRailHeight(i));
    }
    for (auto& [offset, rails] : plain) {
      const auto isRail = [&](const ShownBody& body) { return body.symbolId == railing.getBaseRailingSymbolId(); };
      std::ranges::copy_if(bodies, std::back_inserter(rails.bodies), isRail);
      all.push_back(std::move(rails));
    }
    return all;
  }

  // From the path.
  static double findPlacement(const BaseRailing& railing) {
    const BaseRailingAttr* type = railing.getBaseRailingAttr();
    return railing.getPlacementOffset() + (type ? type->getBalusterOffset() : 0);
  }

  static std::vector<double> findTops(const Rails& rails, const XYZ& point) {
    std::vector<double> tops;
    for (const ShownBody& body : rails.bodies) std::ranges::copy(body.findTops(point), std::back_inserter(tops));
    return tops;
  }

  static XYZ findPlace(const GCurve& curve, double at, double offset) {
    return curve.evaluate(at, true) + vecCross(curve.unitTangent(at, true), zAxis) * offset;
  }

  static double findCornerRadius(const Rails& rails) {
    const auto* rail = as<ContinuousRail>(rails.element);
    return rail ? rail->getType()->getBendRadius() : 0;
  }
  // How far from the corner before a curve of the path an arc of the radius 1 touches the sides; 0 at the first one.
  static double findReachOfCorner(const OwnerArr<GCurve>& path, int curve) {
    constexpr double mostForABend = 5 * pi / 6;  // beyond it a path turns back
    if (curve < 1 || curve >= path.count()) return 0;
    const double turn = vecAngle(path[curve - 1]->unitTangent(1, true), path[curve]->unitTangent(0, true));
    return std::tan(std::min(turn, mostForABend) / 2);
  }
  static bool turnsRight(const OwnerArr<GCurve>& path, int curve) {
    return vecCross2d(path[curve - 1]->unitTangent(1, true), path[curve]->unitTangent(0, true)) < 0;
  }
  // A short piece with a sharp corner, as where a flight begins behind the side of the one below it. The mitres of a
  // rail use it up, and the rails before and after it meet in its place.
  static double findLengthOfSpike(const OwnerArr<GCurve>& path, int curve, double aside) {
    const double before = findReachOfCorner(path, curve), after = findReachOfCorner(path, curve + 1);
    const double length = path.isValidIndex(curve) ? path[curve]->approxLength() : 0;
    const bool isSharp = std::max(before, after) > 1.5;  // of a right angle it is 1
    return isSharp && length < (aside + widestProfile / 2) * (before + after) ? length : 0;
  }
  // An arm of a gooseneck holds an upright bend and the one round the corner, with a straight piece between them. Where
  // they are mitred it is twice as long as the profile is thick.
  static double findBend(const Rails& rails, const OwnerArr<GCurve>& path, double aside) {
    constexpr double straightPiece = 1. / 12, margin = 0.05;
    const auto* rail = as<ContinuousRail>(rails.element);
    // A plain one ends square to its slope. About a narrow post that is so steep that the end shows from above.
    if (!rail) return widestProfile / 2;
    const double radius = findCornerRadius(rails), thickness = ProfileBounds::of(rail->getProfileLoop().get()).size();
    double farthest = 0;
    for (int i = 1; i < path.count(); ++i) farthest = std::max(farthest, findReachOfCorner(path, i));
    return farthest * aside +
           (radius > 0 ? (1 + farthest) * radius + straightPiece + margin : (farthest / 2 + 2) * thickness);
  }

  // A steep rail is several feet high, which all hang below its path.
  bool reachesBeyondGround(const Rails& rails) const {
    constexpr double highestRiser = 0.7;  // the last one leads to a floor that may not be there
    double highest = m_groundBox.getMax().z + std::ranges::max(rails.heights) + highestRiser;
    if (const BaseRailingAttr* type = rails.railing->getBaseRailingAttr(); type && rails.element == rails.railing)
      for (int i = 0; i < type->getNumRails(); ++i)  // one body holds them all
        highest = std::max(highest, m_groundBox.getMax().z + type->getRailHeight(i) + highestRiser);
    return std::ranges::any_of(rails.bodies, [&](const ShownBody& body) {
      return body.box.getMin().z < m_groundBox.getMin().z || body.box.getMax().z > highest;
    });
  }

  void inspectRails(const BaseRailing& railing, const Rails& rails) {
    constexpr double step = 0.2;
    if (rails.bodies.empty()) return report(*rails.element, {}, "a rail is not shown");
    if (isOnStairs(railing) && !hasHeightsGivenByUser(railing) && reachesBeyondGround(rails))
      report(*rails.element, rails.bodies[0].box.getMax(), "a rail reaches far above or below its stairs");
    const OwnerArr<GCurve> path = railing.getPath();
    // A hand rail lies on one side of the others, that on which there is more of it.
    const double side = railing.isFlipped() ? 1 : -1, placed = side * findPlacement(railing);
    const auto countHits = [&](double offset) {
      return std::ranges::count_if(
          path, [&](const auto& curve) { return !findTops(rails, findPlace(*curve, 0.4, offset)).empty(); });
    };
    const double offset = std::ranges::max({placed + rails.offset, placed - rails.offset}, {}, countHits);
    const double aside = std::abs(placed) + std::abs(rails.offset), radius = findCornerRadius(rails);
    for (int index = 0; index < path.count(); ++index) {
      const Owner<GCurve>& curve = path[index];
      const double length = curve->exactLengthSlowlyComputed();
      // Inside a narrow spiral the treads are a few hundredths of a foot wide.
      const int fewest = curve->curveType() == CurveType::Line ? 1 : 100;
      const int count = std::max(fewest, static_cast<int>(length / step) + 1);
      const Line line{rails, *curve, offset, length, side, findBend(rails, path, aside)};
      Samples samples;
      for (int i = 0; i < count; ++i) {
        constexpr double besideUprightPiece = 0.01;  // which has no top
        const double position = (i + 0.5) / count * length;
        samples.push_back(sampleAt(line, position));
        if (samples.back().tops.empty()) samples.back() = sampleAt(line, position + besideUprightPiece);
      }
      // At an inner corner a rail aside of the path is shorter than that.
      const auto shortenedAt = [&](int corner) {
        const double reach = findReachOfCorner(path, corner);
        return reach > 0 && turnsRight(path, corner) ? offset * reach : -offset * reach;
      };
      if (shortenedAt(index) + shortenedAt(index + 1) >= length) continue;
      if (length < widestProfile || findLengthOfSpike(path, index, aside) > 0) {
        inspectShortPiece(line, (length + shortenedAt(index) - shortenedAt(index + 1)) / 2);
        continue;
      }
      const auto cutAt = [&](int corner) {
        const double beside = findLengthOfSpike(path, corner == index ? index - 1 : corner, aside);
        return beside + std::max(2 * aside + radius, (aside + radius) * findReachOfCorner(path, corner));
      };
      const auto isAwayAt = [&](int corner) {
        return shortenedAt(corner) + radius * findReachOfCorner(path, corner) > (length - widestProfile) / 2;
      };
      inspectCurve(line, samples, {cutAt(index), length - cutAt(index + 1)}, isAwayAt(index) || isAwayAt(index + 1));
    }
  }

  // The rails beside one curve of the path.
  struct Line {
    const Rails& rails;
    const GCurve& curve;
    double offset, length;
    double side;                                    // on which the railing lies
    double bend;                                    // the most that the rails need to get round a corner
    mutable std::map<double, Sample> samples = {};  // by position: a ray at a wound rail takes long
  };
  static const Sample& sampleAt(const Line& line, double position) {
    const auto [sample, isNew] = line.samples.try_emplace(position);
    if (isNew) {
      const XYZ place = findPlace(line.curve, position / line.length, line.offset);
      sample->second = {position, place, findTops(line.rails, place)};
    }
    return sample->second;
  }

  static std::size_t countRails(const Rails& rails) { return rails.bodies.size() * rails.heights.size(); }

  // At a narrow well the rails before and after a piece that is no longer than they are wide meet in its place. Each
  // comes up to its line, on which a ray may hit neither. Aside of a path that goes on the same way, they meet before
  // or behind the middle.
  void inspectShortPiece(const Line& line, double middle) {
    constexpr double besideJoint = 1e-3;
    const auto isReached = [&](double by) {
      return std::ranges::any_of(std::array{-0.5, -0.25, 0., 0.25, 0.5}, [&](double beside) {
        const double at = (middle + beside * widestProfile) / line.length;
        return findTops(line.rails, findPlace(line.curve, at, line.offset + by)).size() >= countRails(line.rails);
      });
    };
    if (!isReached(-besideJoint) || !isReached(besideJoint))
      report(*line.rails.element, sampleAt(line, middle).point, "there is a gap in a rail");
  }

  void inspectCurve(const Line& line, const Samples& samples, const Interval& betweenCorners, bool isAwayFromMiddle) {
    const Rails& rails = line.rails;
    for (const Sample& one : samples)
      if (one.tops.empty() && one.position > betweenCorners.start && one.position < betweenCorners.end)
        return report(*rails.element, one.point, "there is a gap in a rail");
    const std::vector<std::vector<double>> shown = followAll(line.curve, samples, betweenCorners);
    const bool hasHeightsOfHost = m_withHeightsOfRails && !hasHeightsGivenByUser(*rails.railing);
    for (const std::vector<double>& tops : shown) {
      const auto getPlace = [&](std::size_t i) { return atHeight(samples[i].point, tops[i]); };
      m_places.emplace_back(rails.railing, std::array{getPlace(samples.size() / 2), getPlace(samples.size() / 3)});
      if (hasHeightsOfHost) inspectHeights(line, samples, tops);
    }
    if (!isAwayFromMiddle && shown.size() < countRails(rails))
      report(*rails.element, samples[samples.size() / 2].point, "a rail does not follow the path of its railing");
  }

  // The top of the rail that is so high next to it. None where a ray passes between two pieces of that rail, and meets
  // at most the one of another flight. Where treads run to one point it goes upright past all of them, but not on the
  // way round a spiral.
  static std::optional<double> findNearby(const GCurve& path, const std::vector<double>& tops, double height) {
    const double reach = path.curveType() == CurveType::Line ? leastBetweenFlights : leastBetweenTurns;
    const auto distance = [&](double top) { return std::abs(top - height); };
    const auto nearest = std::ranges::min_element(tops, {}, distance);
    return nearest != tops.end() && distance(*nearest) < reach ? std::optional(*nearest) : std::nullopt;
  }

  // The middle one, or another one where the rail beside a short piece begins or ends before that.
  static std::ptrdiff_t findStart(const Samples& samples) {
    const std::ptrdiff_t middle = std::ssize(samples) / 2;
    const auto isHit = [](const Sample& one) { return !one.tops.empty(); };
    const auto hit = isHit(samples[middle]) ? samples.begin() + middle : std::ranges::find_if(samples, isHit);
    return hit == samples.end() ? middle : hit - samples.begin();
  }

  // The heights along the curve of the one rail that is so high at the start. None when it ends on the way, as another
  // turn of a spiral does. Next to a corner it may end, or leave the line to go round it, while another flight's rail
  // passes above; there it keeps its height.
  static std::vector<double> follow(const GCurve& path, const Samples& samples, const Interval& betweenCorners,
                                    double height) {
    std::vector<double> tops(samples.size(), height);
    for (const int step : {-1, 1})
      for (auto i = findStart(samples) + step; i >= 0 && i < std::ssize(samples); i += step) {
        const auto& [position, point, here] = samples[i];
        const double before = tops[i - step];
        const std::optional<double> next = findNearby(path, here, before);
        if (!next && !here.empty() && position > betweenCorners.start && position < betweenCorners.end) return {};
        tops[i] = next.value_or(before);
      }
    return tops;
  }

  // In an upright piece, and where the end of a piece shows under a steep rail, one rail is met twice in one place. The
  // upper one is it.
  static std::vector<std::vector<double>> followAll(const GCurve& path, const Samples& samples,
                                                    const Interval& betweenCorners) {
    std::vector<double> heights = samples[findStart(samples)].tops;
    std::ranges::sort(heights, std::greater());
    std::vector<std::vector<double>> rails;
    for (const double height : heights)
      if (std::vector<double> tops = follow(path, samples, betweenCorners, height);
          !tops.empty() && std::ranges::none_of(rails, [&](const std::vector<double>& known) {
            return known.front() == tops.front() || known.back() == tops.back();
          }))
        rails.push_back(std::move(tops));
    return rails;
  }

  // Where one stairs ends, another one may begin.
  const Treads& findTreadsUnder(const BaseRailing& railing) const {
    const StairsElement* stairs = railing.getHostingStairsElement();
    const auto found = stairs ? m_treadsOfStairs.find(stairs->getId()) : m_treadsOfStairs.end();
    return found == m_treadsOfStairs.end() ? m_treads : found->second;
  }

  // The treads of a drawn flight are as deep along each wall only until this bends.
  static bool goesOnRound(const StairsRun& run) {
    const CurveLoop* side = run.isSketchedRun() ? run.getLeftBoundary2D() : nullptr;
    return side && std::ranges::any_of(side->getCurveArray(), [&](const Owner<GCurve>& curve) {
             return curve->curveType() != side->first()->curveType();
           });
  }

  // So far aside of its path a railing on a sloping floor has the height of the path, or in a bend that of the floor.
  // Where the path crosses itself, the one rail comes half its width out of the other.
  double findLeeway(const BaseRailing& railing, double aside) const {
    if (!as<HostObj>(railing.getHost())) return 0;
    const auto ground =
        findGround(atHeight(railing.getPath()[0]->getEnd(0), m_groundBox.getMax().z + 1), 1e9, OnTreads);
    return ground ? (aside + widestProfile / 2) * std::tan(vecAngle(ground->normal, zAxis)) : 0;
  }

  RailHeights::Manner findManner(const BaseRailing& railing, double bend, double aside) const {
    const auto* older = as<Stairs_Legacy>(railing.getHost());
    const StairsElement* stairs = railing.getHostingStairsElement();
    const ElementIdSet runs = stairs ? stairs->getStairsRuns() : ElementIdSet();
    const auto* run = runs.empty() ? nullptr : railing.getOther<StairsRun>(*runs.begin());
    return {.bend = bend,
            .hasOneSlope = older && !older->isARamp(),
            .depthOfFaces = run && !run->hasTread() ? run->getNosingLength() : 0,
            .mayRest =
                older ? older->isARamp() || older->getNumRuns() > 1 : !stairs || !stairs->getStairsLandings().empty(),
            .leeway = findLeeway(railing, aside),
            .isWound = (run && runs.size() == 1 && run->isWinderRun()) || std::ranges::any_of(runs, [&](ElementId id) {
                         return goesOnRound(*railing.getOther<StairsRun>(id));
                       })};
  }

  void inspectHeights(const Line& line, const Samples& samples, const std::vector<double>& tops) {
    const Rails& rails = line.rails;
    const double headroom = isOnStairs(*rails.railing) ? leastBetweenFlights : 3;  // others may pass under it
    const auto topAt = [&](const Sample& here) {
      const double place = std::clamp(here.position / line.length * std::ssize(samples) - 0.5, 0., samples.size() - 1.);
      const auto before = static_cast<std::size_t>(place), after = std::min(before + 1, samples.size() - 1);
      // Where a rail without transitions goes on above all risers that meet, its end shows under the next piece.
      const double expected = rails.heights.size() == 1
                                  ? std::max(tops[before], tops[after])
                                  : std::lerp(tops[before], tops[after], place - static_cast<double>(before));
      return findNearby(line.curve, here.tops, expected).value_or(expected);
    };
    // Where only other flights' rails pass, this one has ended, or left the line to go round a corner.
    const auto isAway = [&](double position) {
      const Sample& here = sampleAt(line, position);
      return !here.tops.empty() && !std::ranges::count(here.tops, topAt(here));
    };
    std::optional<RailHeights::Fault> fault;
    for (const double height : rails.heights) {
      const auto baseAt = [&](double aside, double position) {
        constexpr double step = 0.01;
        const Sample &here = sampleAt(line, position), &before = sampleAt(line, std::max(position - step, 0.)),
                     &after = sampleAt(line, std::min(position + step, line.length));
        const double slope = (topAt(after) - topAt(before)) / vecDist(after.point, before.point);
        return atHeight(findPlace(line.curve, position / line.length, line.side * aside),
                        topAt(here) - height - rails.top * std::hypot(1, slope));
      };
      // Between two flights without a well it stands on one of them, and nobody draws just on their line.
      constexpr double inside = 3e-4, byHand = 2.5e-3;
      for (const double aside : {inside, byHand, -byHand}) {
        fault =
            RailHeights(findTreadsUnder(*rails.railing), line.length, static_cast<int>(samples.size()),
                        std::bind_front(baseAt, aside), findManner(*rails.railing, line.bend, std::abs(line.offset)))
                .findFault([&](double z) { return isOnLevel(z); }, headroom, isAway);
        if (!fault) return;
      }
    }
    report(*rails.element, fault->place, fault->text);
  }

  // -- Balusters and posts

  // A type may hang a baluster on a rail, or set it above the host. Null patterns are those of older types.
  static ElementIdSet findFamiliesThatStandElsewhere(const BaseRailing& railing) {
    ElementIdSet families;
    const BaseRailingAttr* type = railing.getBaseRailingAttr();
    const auto note = [&](const BalusterInfo* info) {
      if (info && (info->getBaseReferenceId() != BalusterInfo::getReferenceIdForHost() || info->getBaseOffset() != 0))
        families.insert(info->getBalusterFamilyId());
    };
    if (const BalusterPattern* pattern = type ? type->getBalusterPattern() : nullptr)
      for (int i = 0; i < pattern->getBalusterCount(); ++i) note(pattern->getBaluster(i));
    if (const PostPattern* posts = type ? type->getPostPattern() : nullptr)
      for (const BalusterInfo* post : {posts->getStartPost(), posts->getCornerPost(), posts->getEndPost()}) note(post);
    return families;
  }

  enum Ground { OnTreads, OnStringers, OnAll };
  // The top of what lies at most so far under the point. Without a well the stringer of one flight lies in the treads
  // of the next, and one of the two may come out of the other under a baluster.
  std::optional<ShownBody::Hit> findGround(const XYZ& point, double reach, Ground kind) const {
    std::optional<ShownBody::Hit> highest;
    for (const ShownBody& body : m_ground) {
      if (kind != OnAll && (body.category == StairsCategory::supports.below) != (kind == OnStringers)) continue;
      if (const auto hit = body.findBelow(point);
          hit && hit->normal.z > 0 && hit->z > point.z - reach && (!highest || hit->z > highest->z))
        highest = hit;
    }
    return highest;
  }
  bool isCovered(const XYZ& point) const {
    constexpr double headroom = 4;
    return std::ranges::any_of(m_ground, [&](const ShownBody& body) {
      const auto hit = body.findAbove(point);
      return hit && hit->z < point.z + headroom;
    });
  }
  // Or at the foot or top of a stairs, which may lie beside its levels.
  bool isOnLevel(double z) const {
    return std::ranges::any_of(m_floors, [&](double floor) { return std::abs(floor - z) < tolerance; });
  }

  static double findSlopeAlong(const XYZ& path, const XYZ& normal) {
    return std::atan2(-vecDot(atHeight(path, 0), normal), normal.z);
  }

  void inspectFoot(const BaseRailing& railing, const ShownBody& baluster, const FamilySymbol& family) {
    constexpr double above = 0.05, edge = 1. / 12, hair = 1e-3;
    const XYZ middle = (baluster.box.getMin() + baluster.box.getMax()) / 2;
    const auto foot = baluster.findAbove(atHeight(middle, baluster.box.getMin().z - 1));
    if (!foot) return report(railing, middle, "a baluster has no foot");
    const XYZ place = atHeight(middle, foot->z);
    if (!m_feet.insert({railing.getId(), family.getId(), show(place)}).second)
      return report(railing, place, "two balusters stand in one place");

    const Owner<ParameterValue> post = family.getParameterValue(FamilySymbol::postParameter);
    // It is cut along its path; a floor may slope aside from that.
    const bool isCutToFit = !as<HostObj>(railing.getHost()) && !(post && post->asInteger());
    const double leeway = findLeeway(railing, railing.getBaseRailingSym()->getMaxOffset());
    double leastAngle = HUGE_VAL;  // to what it stands on; at the end of a slope it fits one side of the line
    const auto fits = [&](const ShownBody::Hit& ground, const XYZ& aside) {
      const double z = ground.z + vecDot(atHeight(ground.normal, 0), aside) / ground.normal.z;
      if (std::abs(z - place.z) > tolerance + leeway) return false;
      const double slope = findSlopeAlong(baluster.placement.y, ground.normal);
      const double angle = !isCutToFit || std::abs(slope) > BalusterShape::steepestEnd
                               ? 0
                               : std::abs(slope - findSlopeAlong(baluster.placement.y, -foot->normal));
      leastAngle = std::min(leastAngle, angle);
      return angle <= steepestGap;
    };
    const bool isOnStringer = railing.getPlacementOffset() < 0;
    const Ground kind = isOnStringer ? OnAll : OnTreads;
    const auto ground = findGround(place + zAxis * above, 1e9, kind);
    if (ground && fits(*ground, {})) return;
    if (const auto own = isOnStringer ? findGround(place + zAxis * above, 1e9, OnStringers) : std::nullopt;
        own && fits(*own, {}))
      return;
    // On the line of a riser or the edge of a ramp, or where the outline of the stairs bends, the middle may lie an
    // inch beyond the edge. Round a post a whole tread is narrower than that, and it lies a hair beyond its riser. The
    // last riser reaches an inch farther under the floor to which the stairs leads.
    const auto directionOf = [](double angle) { return XYZ(std::cos(angle), std::sin(angle), 0); };
    const auto findBeside = [&](double angle, double distance) {
      return findGround(place + directionOf(angle) * distance + zAxis * above, 2, kind);
    };
    bool isAtEnd = false;
    // A post at a corner beyond the end of its stringer stands as high as that.
    const double besideBy = !isOnStringer                       ? edge
                            : ground && ground->z > place.z - 2 ? 2 * hair
                                                                : -1.1 * railing.getPlacementOffset();
    for (double angle = 0; angle < 2 * pi; angle += pi / 4) {
      for (const double distance : {hair, besideBy})
        if (const auto beside = findBeside(angle, distance); beside && fits(*beside, directionOf(angle) * distance))
          return;
      isAtEnd |= !findBeside(angle, 2 * edge);
    }
    if (isAtEnd && isOnLevel(place.z) && !isCovered(place + zAxis * above) && fits({place.z, zAxis}, {})) return;
    if (leastAngle < HUGE_VAL)
      return report(railing, place,
                    "the foot of a baluster is " + std::to_string(leastAngle) + " off the slope that it stands on");
    report(railing, place,
           ground ? "a baluster hangs " + std::to_string(place.z - ground->z) + " above what it stands on"
                  : "a baluster stands on nothing");
  }

  const ADocument& m_document;
  const DBView3d m_view;
  const bool m_withHeightsOfRails;
  std::deque<ShownBody> m_ground;  // to which the treads refer
  Outline m_groundBox;
  Treads m_treads;
  std::map<ElementId, Treads> m_treadsOfStairs;
  std::vector<double> m_floors;
  std::set<std::tuple<ElementId, ElementId, std::string>> m_feet;
  std::vector<Rails> m_rails;
  std::vector<std::pair<const BaseRailing*, std::array<XYZ, 2>>> m_places;  // on the curves of all rails
  std::string m_faults;
};

}  // namespace

bool hasHeightsGivenByUser(const BaseRailing& railing) {
  for (int i = 0; i < railing.getPath().count(); ++i)
    if (railing.findRailCurveOverride(railing.getOverrideCurveElemId(i)) >= 0) return true;
  return false;
}

std::string findRailingFaults(const ADocument& document, bool withHeightsOfRails) {
  return RailingInspection(document, withHeightsOfRails).run();
}
