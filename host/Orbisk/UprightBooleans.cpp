// The plan is divided into cells over which the covers of all bodies lie one above another, like floors. A cover bounds
// the result where that lies on just one side of it, and a wall where it lies in just one of two neighbouring cells.
#include "Orbisk/UprightBooleans.h"

#include <BRep_Tool.hxx>
#include <Geom_Curve.hxx>
#include <TopoDS_Edge.hxx>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/PlanCells.h"
#include "Orbisk/UprightBody.h"
#include "Orbisk/UprightShell.h"
#include "Tarvek/Vectors.h"

namespace {

using Cover = UprightBody::Cover;

// Equal to the distance within which UprightShell::cornerAt takes two heights over a node for one
// corner, so the two have to change together.
constexpr double sameHeight = 2 * PlanCurve::tolerance;

// Where covers of one or more bodies fall together over a cell.
struct Storey {
  // Those of the first cover in the list, set once the list is sorted. It points into the bodies,
  // and divideEdge compares these pointers to see that one face goes on across an edge.
  const HeightField* heights;
  // Over the middle of the cell, of the lowest cover here.
  double z;
  std::vector<std::pair<std::size_t, const Cover*>> covers;  // with their bodies, in rising order
};
using Column = std::vector<Storey>;  // from the lowest

// Good for one call of combine(): m_columns and m_tracksOf are filled in the order of the cells
// and edges of one PlanCells and are looked up by those numbers, so a step that ran twice would
// shift them.
class UprightCombination {
 public:
  // A face of the result names its source by a number that runs through the covers and walls of
  // all bodies: after a body with 5 faces the next one starts at 5. The bodies are kept by
  // reference and have to outlive this object.
  UprightCombination(const std::vector<UprightBody>& bodies, std::size_t numFirst, BooleanKind kind)
      : m_bodies(bodies), m_numFirst(numFirst), m_kind(kind) {
    int face = 0;
    for (const UprightBody& body : bodies) {
      m_firstFaces.push_back(face);
      face += static_cast<int>(body.covers.size() + body.walls.size());
    }
  }
  std::optional<DerivedShape> combine();

 private:
  // Which bodies lie over a place.
  using Filling = std::vector<bool>;

  std::vector<PlanCurve> collectCurves() const;
  bool findColumns(const PlanCells& cells);
  bool isOrdered(const PlanCells& cells, const PlanCells::Cell& cell, const Column& column) const;
  void divideEdge(const PlanCells::Edge& edge, PlanCells& cells);
  void addCovers(const PlanCells::Cell& cell, const Column& column, UprightShell& shell) const;
  bool addWalls(const PlanCells::Edge& edge, std::size_t track, UprightShell& shell) const;

  // The bodies before m_numFirst form one operand and the rest the other, each being the union of
  // its bodies. In the last line the comparison binds closer than the "and": for Common it reads
  // "a and b", for the remaining kind "a and not b".
  bool isSolid(const Filling& filling) const {
    const auto split = filling.begin() + static_cast<std::ptrdiff_t>(m_numFirst);
    const bool a = std::find(filling.begin(), split, true) != split,
               b = std::find(split, filling.end(), true) != filling.end();
    return m_kind == BooleanKind::Union ? a || b : a && b == (m_kind == BooleanKind::Common);
  }
  // Going up through a cover enters or leaves its body, so each one flips the flag. Two covers of
  // one body in the same storey cancel out.
  static void pass(const Storey& storey, Filling& filling) {
    for (const auto& [body, cover] : storey.covers) filling[body] = !filling[body];
  }
  // Outside the plan the column is empty, which spares the callers a case of their own at its rim.
  // It is static because a reference to it is returned.
  const Column& columnOf(std::size_t cell) const {
    static const Column nothing;
    return cell == PlanCells::outside ? nothing : m_columns[cell];
  }

  const std::vector<UprightBody>& m_bodies;
  std::size_t m_numFirst;
  BooleanKind m_kind;
  std::vector<int> m_firstFaces;
  std::vector<Column> m_columns;  // of the cells
  std::vector<UprightShell::Track> m_tracks;
  std::vector<std::vector<std::size_t>> m_tracksOf;  // the edges
};

// A wound edge over a line turns fast where that passes the axis. Between the breaks one polynomial follows it.
void findBreaks(const PlanCurve& line, const XYZ& axis, std::vector<double>& breaks, double start = 0, double end = 1) {
  // A line of length 10 that passes the axis at a distance of 3 from its middle has 5.83 + 5.83 =
  // 11.66, below 17, and is cut at the middle. Each half has 5.83 + 3 = 8.83, above 8.5, and stays
  // whole.
  constexpr double slender = 1.7;  // of the ellipse around both ends through the axis: its length to their distance
  const XYZ from = line.at(start), to = line.at(end);
  const double before = vecDist(from, axis), after = vecDist(to, axis), length = vecDist(from, to);
  // This is the distance of the axis from the endless line. Where it vanishes the line points at
  // the axis, so its edge is level and needs no break.
  const double offset = std::abs(vecCross2d(line.ahead(0), from - axis));
  if (offset < almostZero || length < vertexTolerance || before + after > slender * length) return;
  // At the foot of the axis, else where the distance from the axis is the mean of both.
  const double foot = vecDot(axis - from, line.ahead(0));
  // Measured from the foot, this leads to where the squared distance from the axis is before times
  // after. That product falls below the squared offset only by rounding, which the maximum
  // catches.
  const double aside = std::sqrt(std::max(0., before * after - offset * offset));
  const double along = foot > 0 && foot < length ? foot : foot <= 0 ? foot + aside : foot - aside;
  // The clamp leaves both halves shorter than the whole, so that the recursion ends. Breaks are
  // shares of the full line, not of the piece at hand.
  const double middle = start + (end - start) * std::clamp(along / length, 0.01, 0.99);
  breaks.push_back(middle);
  findBreaks(line, axis, breaks, start, middle);
  findBreaks(line, axis, breaks, middle, end);
}

// The part of the line that lies within both.
void appendCommonPart(const PlanCurve& line, const Cover& a, const Cover& b, std::vector<PlanCurve>& curves) {
  // The line can enter or leave a cover only where it meets one of its bounds. Between two
  // neighbouring meetings the middle therefore speaks for the whole piece: meetings at 0.2 and 0.7
  // give three pieces to test.
  std::vector<double> parts{0, 1};
  for (const Cover* cover : {&a, &b})
    for (const PlanCurve& bound : cover->bounds)
      for (const XYZ& point : findMeetings(line, bound))
        if (const std::optional<double> part = line.partAt(point)) parts.push_back(*part);
  std::ranges::sort(parts);
  for (std::size_t i = 1; i < parts.size(); ++i) {
    // Also drops the empty pieces between equal meetings, as where the line passes a corner of two
    // bounds.
    if ((parts[i] - parts[i - 1]) * line.length() < 2 * PlanCurve::tolerance) continue;
    const XYZ middle = line.at((parts[i - 1] + parts[i]) / 2);
    if (a.holds(middle) && b.holds(middle)) curves.push_back(line.between(parts[i - 1], parts[i]));
  }
}

// Every line along which the floors over the plan can change has to be among these curves, since
// findColumns looks at a single point of each cell. They are the rims of all edges that are not
// upright, and the lines where covers of two bodies cross.
std::vector<PlanCurve> UprightCombination::collectCurves() const {
  std::vector<PlanCurve> curves;
  std::vector<std::pair<std::size_t, const Cover*>> covers;
  for (std::size_t body = 0; body < m_bodies.size(); ++body)
    for (const Cover& cover : m_bodies[body].covers) covers.emplace_back(body, &cover);
  for (const UprightBody& body : m_bodies)
    for (const UprightBody::Seam& seam : body.seams)
      for (const UprightBody::Rim& rim : seam.rims) {
        // The end of the curve is always a part, so a rim without breaks comes out whole. Each
        // screw counts, whichever body it belongs to, because its cover may end at this line in
        // the result.
        std::vector<double> parts{1};
        for (const auto& [owner, cover] : covers)
          if (cover->heights.isScrew && !rim.curve.isArc()) findBreaks(rim.curve, cover->heights.axis, parts);
        std::ranges::sort(parts);
        double start = 0;
        // A break too close to the last start leaves that start as it is, and its short piece
        // joins the next one.
        for (const double part : parts)
          if ((part - start) * rim.curve.length() > PlanCurve::tolerance)
            curves.push_back(rim.curve.between(std::exchange(start, part), part));
      }
  for (std::size_t i = 0; i < covers.size(); ++i)
    for (std::size_t j = 0; j < i; ++j) {
      const auto& [body, a] = covers[i];
      const auto& [other, b] = covers[j];
      // Covers of one body are not crossed with each other, and those whose boxes lie apart cannot
      // meet.
      if (body == other || !a->box.intersects(b->box, PlanCurve::tolerance)) continue;
      // The box around both covers makes the line long enough to pass through either of them;
      // appendCommonPart then cuts it down. Heights do not matter here and are set to zero.
      Outline plan = a->box;
      plan.grow(b->box);
      if (const auto line = a->heights.findCrossing(b->heights, atHeight(plan.getMin(), 0), atHeight(plan.getMax(), 0)))
        appendCommonPart(*line, *a, *b, curves);
    }
  return curves;
}

// Covers that cross within a cell do so along a curve that is neither a line nor an arc.
bool UprightCombination::isOrdered(const PlanCells& cells, const PlanCells::Cell& cell, const Column& column) const {
  // The order was found at the middle of the cell only. It is tested again at four points of each
  // edge around it, because a crossing that collectCurves could not give as a line would show
  // there.
  for (const std::vector<PlanCells::Side>& loop : cell.loops)
    for (const PlanCells::Side& side : loop)
      for (const double part : {0., 0.25, 0.5, 0.75}) {
        const XYZ point = cells.edges()[side.edge].curve.at(part);
        double below = -1e300;
        for (const Storey& storey : column) {
          const double z = storey.heights->at(point);
          // Storeys may touch at the rim of a cell, as at the foot of a slope, but not change
          // places.
          if (z < below - sameHeight) return false;
          // Covers that were taken for one storey at the middle must stay together out here. Two
          // that merely cross near the middle drift apart and fail.
          for (const auto& [body, cover] : storey.covers)
            if (std::abs(cover->heights.at(point) - z) > 2 * sameHeight) return false;
          below = z;
        }
      }
  return true;
}

// Finds what lies over the middle of each cell, which holds for the whole cell as its bounds
// include the rims of all covers. False means that the bodies are refused.
bool UprightCombination::findColumns(const PlanCells& cells) {
  for (const PlanCells::Cell& cell : cells.cells()) {
    std::vector<Storey> hits;
    for (std::size_t body = 0; body < m_bodies.size(); ++body) {
      const std::size_t before = hits.size();
      for (const Cover& cover : m_bodies[body].covers)
        if (cover.holds(cell.middle)) hits.push_back({&cover.heights, cover.heights.at(cell.middle), {{body, &cover}}});
      // A vertical line enters a solid as often as it leaves it, so an odd number of covers means
      // that one was missed or counted twice.
      if ((hits.size() - before) % 2) return false;
    }
    std::ranges::stable_sort(hits, {}, &Storey::z);
    Column& column = m_columns.emplace_back();
    for (Storey& hit : hits) {
      // Measured from the lowest cover of the storey, so that a storey cannot creep upwards: with
      // covers at 0, 0.8 and 1.6 times sameHeight the first two join and the third starts a new
      // one.
      if (!column.empty() && hit.z - column.back().z < sameHeight)
        column.back().covers.push_back(hit.covers[0]);
      else
        column.push_back(std::move(hit));
    }
    for (Storey& storey : column) {
      // Covers at one height come in an order that rounding decides. Sorting by body lets the same
      // body speak for the storey in neighbouring cells, so that their pieces get one source and
      // one height field.
      std::ranges::stable_sort(storey.covers, {}, &std::pair<std::size_t, const Cover*>::first);
      storey.heights = &storey.covers[0].second->heights;
    }
    if (!isOrdered(cells, cell, column)) return false;
  }
  return true;
}

// Where a storey on one side passes one on the other side.
void UprightCombination::divideEdge(const PlanCells::Edge& edge, PlanCells& cells) {
  constexpr std::array samples{0., 0.25, 0.5, 0.75, 1.};
  std::vector<double> parts{0, 1};
  for (const Storey& left : columnOf(edge.left))
    for (const Storey& right : columnOf(edge.right)) {
      // One face lies on both sides, so there is no gap between them to change sign.
      if (left.heights == right.heights) continue;
      const auto gap = [&](double part) {
        const XYZ point = edge.curve.at(part);
        return left.heights->at(point) - right.heights->at(point);
      };
      for (std::size_t i = 1; i < samples.size(); ++i) {
        const double before = gap(samples[i - 1]), after = gap(samples[i]);
        // A gap that changes sign is cut at its root. One that falls from 1 to -1 evenly is zero
        // at the sample 0.5, where this test fails on both sides; the other branch then cuts at
        // that sample, once, as it asks for a gap before it.
        if (std::abs(before) > sameHeight && std::abs(after) > sameHeight && (before < 0) != (after < 0))
          parts.push_back(findRoot(gap, samples[i - 1], samples[i]));
        else if (i < samples.size() - 1 && std::abs(after) <= sameHeight && std::abs(before) > sameHeight)
          parts.push_back(samples[i]);
      }
    }
  std::ranges::sort(parts);
  std::vector<std::size_t>& tracks = m_tracksOf.emplace_back();
  double start = 0;
  std::size_t from = edge.from;
  for (const double part : parts) {
    // The last part is the literal 1, so the comparison is exact and the edge ends at its own
    // node.
    const std::size_t to = part == 1 ? edge.to : cells.nodeAt(edge.curve.at(part));
    // A cut that falls on the node of the last one or of the end is left out, and its piece goes
    // to the next track. No track thus runs from a node to itself.
    if (to == from || (part < 1 && to == edge.to)) continue;
    tracks.push_back(m_tracks.size());
    m_tracks.push_back({edge.curve.between(start, part), from, to});
    start = part;
    from = to;
  }
}

// Starts below everything with no body entered and goes up. A storey becomes a face of the result
// only where passing it changes solid to empty or back; other covers end up inside or outside.
void UprightCombination::addCovers(const PlanCells::Cell& cell, const Column& column, UprightShell& shell) const {
  Filling filling(m_bodies.size());
  for (const Storey& storey : column) {
    const bool isBelow = isSolid(filling);
    pass(storey, filling);
    if (isSolid(filling) == isBelow) continue;
    const auto& [body, cover] = storey.covers[0];
    UprightShell::Sheet sheet{m_firstFaces[body] + cover->face, cover, {}, isBelow, {}};
    double area = 0;
    for (const std::vector<PlanCells::Side>& loop : cell.loops)
      for (const PlanCells::Side& side : loop)
        for (const std::size_t number : m_tracksOf[side.edge]) {
          // The node decides where the corner stands, while its height is taken at the track's own
          // end.
          const UprightShell::Track& track = m_tracks[number];
          UprightShell::Bound bound{shell.cornerAt(track.from, storey.heights->at(track.curve.from)),
                                    shell.cornerAt(track.to, storey.heights->at(track.curve.to)), number,
                                    storey.heights, side.isReversed};
          area += track.curve.areaFrom(cell.middle) * (side.isReversed ? -1 : 1);
          if (side.isReversed) std::swap(bound.from, bound.to);
          // Bounds run counter-clockwise for somebody who looks at the face from outside. The
          // loops of the cell do so from above, hence an underside takes them the other way round.
          if (!isBelow) {
            std::swap(bound.from, bound.to);
            bound.isReversed = !bound.isReversed;
          }
          sheet.bounds.push_back(bound);
        }
    // The volume between the sheet and height zero, with the height at the middle standing for all
    // of it. Over an area of 6, a top at 4 and an underside at 1 add up to 24 - 6 = 18.
    // UprightShell::close uses the sign of the sum.
    sheet.lift = area * storey.z * (isBelow ? 1 : -1);
    shell.addSheet(std::move(sheet));
  }
}

// Merges the storeys of both sides by height and climbs them together. With a block from 0 to 3 on
// the left and one from 0 to 1 on the right, a union has both sides solid up to 1 and gets a wall
// from 1 to 3 only.
bool UprightCombination::addWalls(const PlanCells::Edge& edge, std::size_t number, UprightShell& shell) const {
  const UprightShell::Track track = m_tracks[number];
  const XYZ middle = track.curve.at(0.5);
  struct Level {
    double z;
    const Storey* storey;
    bool isRight;
  };
  std::vector<Level> levels;
  for (const bool isRight : {false, true})
    for (const Storey& storey : columnOf(isRight ? edge.right : edge.left))
      levels.push_back({storey.heights->at(middle), &storey, isRight});
  std::ranges::stable_sort(levels, {}, &Level::z);

  Filling fillings[2] = {Filling(m_bodies.size()), Filling(m_bodies.size())};
  for (std::size_t i = 0; i + 1 < levels.size(); ++i) {
    pass(*levels[i].storey, fillings[levels[i].isRight]);
    const Level &low = levels[i], &high = levels[i + 1];
    // Storeys of both sides at one height follow each other in the list. Both have to be passed
    // before the comparison means anything, so the hair between them is skipped.
    if (high.z - low.z < sameHeight || isSolid(fillings[0]) == isSolid(fillings[1])) continue;
    const bool isLeft = isSolid(fillings[0]);
    const double z = (low.z + high.z) / 2;
    std::optional<UprightBody::WallAlong> wall;
    int firstFace = 0;
    // Where only one side is solid, at least one body lies on just one side, and the face comes
    // from the first such body that has a wall here. Without any the whole combination is refused.
    for (std::size_t body = 0; body < m_bodies.size() && !wall; ++body)
      if (fillings[0][body] != fillings[1][body]) {
        wall = m_bodies[body].findWall(track.curve, z);
        firstFace = m_firstFaces[body];
      }
    if (!wall) return false;

    const auto corner = [&](bool atEnd, const Level& level) {
      return shell.cornerAt(atEnd ? track.to : track.from,
                            level.storey->heights->at(atEnd ? track.curve.to : track.curve.from));
    };
    // Around the wall as seen from the right of the track: along the bottom, up, back along the
    // top, down.
    const std::size_t corners[] = {corner(false, low), corner(true, low), corner(true, high), corner(false, high)};
    // Solid on the left means that the wall faces right. The comparison turns this into a side
    // that does not depend on the direction of the track, so that pieces of one wall can be
    // joined.
    UprightShell::Sheet sheet{firstFace + wall->face,
                              nullptr,
                              wall->curve,
                              UprightShell::looksAhead(wall->curve) == isLeft,
                              {{corners[0], corners[1], number, low.storey->heights, false},
                               {corners[1], corners[2]},
                               {corners[2], corners[3], number, high.storey->heights, true},
                               {corners[3], corners[0]}}};
    if (corners[0] == corners[3] && corners[1] == corners[2]) return false;  // narrower than can be told
    // Where both storeys meet at one end of the track the wall is a triangle, and its upright
    // bound there has no length.
    std::erase_if(sheet.bounds, [](const UprightShell::Bound& bound) { return bound.from == bound.to; });
    if (!isLeft)
      for (UprightShell::Bound& bound : sheet.bounds) {
        std::swap(bound.from, bound.to);
        bound.isReversed = !bound.isReversed;
      }
    shell.addSheet(std::move(sheet));
  }
  return true;
}

// All edges are divided before the shell is made, as it takes the nodes and tracks, and cutting an
// edge can still ask for nodes. Sheets follow, and close() comes last because it needs all of
// them.
std::optional<DerivedShape> UprightCombination::combine() {
  std::optional<PlanCells> cells = PlanCells::divide(collectCurves());
  if (!cells || !findColumns(*cells)) return {};
  for (const PlanCells::Edge& edge : cells->edges()) divideEdge(edge, *cells);
  UprightShell shell(cells->nodes(), m_tracks);
  for (std::size_t i = 0; i < m_columns.size(); ++i) addCovers(cells->cells()[i], m_columns[i], shell);
  for (std::size_t i = 0; i < cells->edges().size(); ++i)
    for (const std::size_t track : m_tracksOf[i])
      if (!addWalls(cells->edges()[i], track, shell)) return {};
  return shell.close();
}

// An edge comes from the first one of its faces' bodies that it lies on.
void findSeams(DerivedShape& result, const std::vector<UprightBody>& bodies, const std::vector<SolidShapePtr>& shapes) {
  // An entry stays at -1 when no edge of the operands holds both ends and the middle, as where two
  // faces cut each other anew.
  for (int i = 0; i < result.shape->numEdges(); ++i) {
    int& found = result.edges.emplace_back(-1);
    double first, last;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(result.shape->edge(i), first, last);
    const XYZ points[] = {fromPnt(curve->Value(first)), fromPnt(curve->Value((first + last) / 2)),
                          fromPnt(curve->Value(last))};
    int firstEdge = 0;
    // Edge numbers run through all shapes in the order of the bodies, so the count moves on by the
    // edges of each shape that is left behind.
    for (std::size_t b = 0; b < bodies.size() && found < 0; firstEdge += shapes[b++]->numEdges())
      for (const UprightBody::Seam& seam : bodies[b].seams)
        if (std::ranges::all_of(points, [&](const XYZ& point) { return seam.holds(point); })) {
          found = firstEdge + seam.edge;
          break;
        }
  }
}

}  // namespace

// The operands are strung together, first before second, and the length of the first tells
// UprightCombination where to split them.
std::optional<DerivedShape> combineUprightBodies(const std::vector<SolidShapePtr>& first,
                                                 const std::vector<SolidShapePtr>& second, BooleanKind kind,
                                                 bool withEdges) {
  std::vector<SolidShapePtr> shapes = first;
  shapes.insert(shapes.end(), second.begin(), second.end());
  const std::optional<std::vector<UprightBody>> bodies = readEach(shapes, readUprightBody);
  // Straight bodies come here only when `combinePolyhedra` was in doubt: those are the kernel's.
  if (!bodies || std::ranges::none_of(*bodies, &UprightBody::isRound)) return {};
  std::optional<DerivedShape> result = UprightCombination(*bodies, first.size(), kind).combine();
  if (result && withEdges) findSeams(*result, *bodies, shapes);
  return result;
}
