/*
 * Runs booleans, splits, sewing and checks of the Open CASCADE kernel on solids and single faces,
 * and tells where the faces of a result came from. An operation gets its arguments as lists and is
 * built first; then derive asks it what became of each operand face and looks the faces of the
 * result up in that record. The order of the operands therefore fixes the numbers, and must be the
 * same for the argument lists and for derive. Booleans of solids are tried at two tolerances and
 * their results tested against volumes and corners, since the kernel can report success for a
 * wrong shape. An empty optional stands for failure, while a result without faces may be right.
 */
#include "Orbisk/ShapeOperations.h"

#include <BOPAlgo_Alerts.hxx>
#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRepLib.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom_Plane.hxx>
#include <Message_Report.hxx>
#include <NCollection_DataMap.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_FixSmallFace.hxx>
#include <ShapeFix_Wireframe.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopTools_ShapeMapHasher.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Solid.hxx>
#include <gp_Cylinder.hxx>
#include <gp_Pln.hxx>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/KernelGuard.h"
#include "Tarvek/Vectors.h"

namespace {

// For a second attempt: so far apart lies what was drawn twice.
constexpr double coarseTolerance = 1e-4;

using Origins = NCollection_DataMap<TopoDS_Shape, int, TopTools_ShapeMapHasher>;

// Notes what became of an operand's face or edge. The first one wins where two fell together.
void carry(BRepBuilderAPI_MakeShape& operation, const TopoDS_Shape& part, int number, Origins& origins) {
  // A deleted part gets no entry, so its number simply does not occur in the result.
  if (part.IsNull() || operation.IsDeleted(part)) return;
  // An empty list means that the part went through unchanged, so it is entered itself. A face cut
  // in two is entered as two pieces, both with the number of the whole.
  const TopTools_ListOfShape& now = operation.Modified(part);
  if (now.IsEmpty() && !origins.IsBound(part)) origins.Bind(part, number);
  for (const TopoDS_Shape& piece : now)
    if (!origins.IsBound(piece)) origins.Bind(piece, number);
}

// The list runs in the order of the result's faces. The map's hasher ignores orientation, so a
// face that a difference turned round is still found.
std::vector<int> faceOrigins(const SolidShape& result, const Origins& origins) {
  std::vector<int> found;
  for (int i = 0; i < result.numFaces(); ++i) {
    const int* number = origins.Seek(result.face(i));
    // -1 marks a face that none of the followed parts became.
    found.push_back(number ? *number : -1);
  }
  return found;
}

// Keeps the body as it was given, by which faces and edges are numbered, beside the shape that the
// kernel really works on. The two differ only after a repair, and then `changes` leads from a part
// of the first to its replacement in the second. The constructor is implicit, so that callers can
// hand a plain list of shapes to derive.
struct Operand {
  Operand(SolidShapePtr whole) : shape(std::move(whole)), used(shape->shape()) {}
  // What the operation sees of a face or edge of the shape.
  TopoDS_Shape find(const TopoDS_Shape& part) const { return changes.IsNull() ? part : changes->Apply(part); }

  // Must be declared before `used`, which is initialised from it after the parameter has been
  // moved away.
  SolidShapePtr shape;
  TopoDS_Shape used;
  Handle(ShapeBuild_ReShape) changes = {};
};

// Where the sides of a drawing miss each other by a hair a solid may have edges and faces as narrow, which the kernel
// takes for places where the solid crosses itself.
Operand withoutHairs(const SolidShapePtr& shape) {
  // An edge of 4e-6 between its ends counts as a hair, one of 2e-5 does not.
  constexpr double hair = 1e-5;
  const auto isHair = [&](int edge) {
    const auto [from, to] = shape->endsOfEdge(edge);
    const double length = vecDist(from, to);  // 0: a ring
    return length > 0 && length < hair;
  };
  Operand operand(shape);
  // Without a hair the body is used as it is, at the cost of one pass over its edges.
  if (std::ranges::none_of(std::views::iota(0, shape->numEdges()), isHair)) return operand;
  ShapeFix_Wireframe edges(shape->shape());
  edges.SetPrecision(hair);
  // Lets the repair remove a short edge outright where it cannot be merged with a neighbour.
  edges.ModeDropSmallEdges() = true;
  edges.FixSmallEdges();
  ShapeFix_FixSmallFace faces;
  // Both repairs write into one context. With two of them, find would follow a face through the
  // second repair only and lose what the first one replaced.
  faces.SetContext(edges.Context());
  faces.Init(edges.Shape());
  faces.SetPrecision(hair);
  faces.Perform();
  // A repair that spoils the solid is thrown away, and the operand goes on with the original shape
  // and no changes. The two fields below are set together, because find relies on `changes`
  // belonging to `used`.
  if (!isValidShape(SolidShape(faces.Shape()))) return operand;
  operand.used = faces.Shape();
  operand.changes = faces.Context();
  return operand;
}

// Looks at the type of the surface and not at its form: a flat spline surface does not count as a
// plane. True for a shape without faces.
bool hasOnlyPlanes(const SolidShape& shape) {
  for (int i = 0; i < shape.numFaces(); ++i)
    if (!BRep_Tool::Surface(shape.face(i))->IsKind(STANDARD_TYPE(Geom_Plane))) return false;
  return true;
}

// The operands' faces, and edges when asked for, followed into the result.
DerivedShape derive(BRepBuilderAPI_MakeShape& operation, const TopoDS_Shape& result,
                    const std::vector<Operand>& operands, bool withEdges, const TopoDS_Shape& cap = {}) {
  DerivedShape derived{std::make_shared<SolidShape>(result), {}, {}};
  // What the operation left unchanged is the same kernel object in operand and result, so both
  // sides are told that they share parts.
  derived.shape->noteSharedParts();
  Origins faces, edges;
  int face = 0, edge = 0;
  for (const Operand& operand : operands) {
    const SolidShape& shape = *operand.shape;
    shape.noteSharedParts();
    // The number rises for deleted faces too, so it depends on the place alone. With bodies of 6
    // and 8 faces, face 2 of the second one is number 8.
    for (int i = 0; i < shape.numFaces(); ++i) carry(operation, operand.find(shape.face(i)), face++, faces);
    for (int i = 0; withEdges && i < shape.numEdges(); ++i)
      carry(operation, operand.find(shape.edge(i)), edge++, edges);
  }
  // By now `face` is the count of all operand faces, 14 for bodies of 6 and 8, and the cap gets
  // that number.
  if (!cap.IsNull()) carry(operation, cap, face, faces);
  derived.faces = faceOrigins(*derived.shape, faces);
  for (int i = 0; withEdges && i < derived.shape->numEdges(); ++i) {
    // Edges that arise where two operands cross have no source and get -1.
    const int* number = edges.Seek(derived.shape->edge(i));
    derived.edges.push_back(number ? *number : -1);
  }
  return derived;
}

// Solids of one body may touch each other, which the kernel allows between arguments only.
void appendSolids(const TopoDS_Shape& shape, TopTools_ListOfShape& list) {
  // Looks into compounds as well. A shape without a solid adds nothing.
  for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next()) list.Append(solid.Current());
}

Outline boxOfAll(const std::vector<SolidShapePtr>& shapes) {
  Outline box;
  for (const SolidShapePtr& shape : shapes) box.grow(shape->roughBox());
  return box;
}

// A corner occurs once for each edge that ends there. The callers only ask whether each point is
// held or inside, so repeats do no harm.
std::vector<XYZ> cornersOf(const std::vector<SolidShapePtr>& shapes) {
  std::vector<XYZ> corners;
  for (const SolidShapePtr& shape : shapes)
    for (int i = 0; i < shape->numEdges(); ++i) std::ranges::copy(shape->endsOfEdge(i), std::back_inserter(corners));
  return corners;
}

// Where sides nearly fall together a union can lose a whole solid, of which the kernel says nothing. Most corners are
// still corners.
bool holdsAllCorners(const SolidShapePtr& united, const std::vector<SolidShapePtr>& operands) {
  // Each corner of the operands must be a corner of the union or lie in or on one of its solids.
  // Those that meet either condition are struck off, and what remains shows that a part was lost.
  std::vector<XYZ> kept = cornersOf({united}), corners = cornersOf(operands);
  // Sorting by x lets each search look at a narrow slice only: for a corner at x = 2, those from
  // 1.9999 to 2.0001. The full distance decides within the slice.
  std::ranges::sort(kept, {}, &XYZ::x);
  std::erase_if(corners, [&](const XYZ& corner) {
    const auto first = std::ranges::lower_bound(kept, corner.x - coarseTolerance, {}, &XYZ::x),
               last = std::ranges::upper_bound(kept, corner.x + coarseTolerance, {}, &XYZ::x);
    return std::any_of(first, last, [&](const XYZ& other) { return vecDist(other, corner) < coarseTolerance; });
  });
  // Classifying a point is much slower than the search above, so it is left to the few corners
  // that vanished, such as those buried in another body or lying on one of its faces. The loop
  // ends as soon as none is left.
  for (TopExp_Explorer solid(united->shape(), TopAbs_SOLID); solid.More() && !corners.empty(); solid.Next()) {
    BRepClass3d_SolidClassifier classifier(solid.Current());
    std::erase_if(corners, [&](const XYZ& corner) {
      classifier.Perform(toPnt(corner), coarseTolerance);
      // On the boundary is good enough: where two faces became one, a former corner may lie in the
      // middle of a face.
      return classifier.State() != TopAbs_OUT;
    });
  }
  return corners.empty();
}

// With a corner, so that the kernel is wrong when it finds nothing in common.
bool reachInto(const std::vector<SolidShapePtr>& shapes, const std::vector<SolidShapePtr>& others) {
  // Only a corner strictly inside counts, since bodies that merely touch have no volume in common.
  // The test works one way, so callers ask it both ways round. False proves nothing: two bars that
  // form a cross overlap without a corner of either inside the other.
  const std::vector<XYZ> corners = cornersOf(shapes);
  return std::ranges::any_of(others, [&](const SolidShapePtr& other) {
    BRepClass3d_SolidClassifier classifier(other->shape());
    return std::ranges::any_of(corners, [&](const XYZ& corner) {
      classifier.Perform(toPnt(corner), coarseTolerance);
      return classifier.State() == TopAbs_IN;
    });
  });
}

// What is too short for an edge is left out, and no harm done.
bool hasDoubts(const BRepAlgoAPI_BooleanOperation& operation) {
  // Looks at warnings only; errors are asked for separately with HasErrors.
  const Message_ListOfAlert& warnings = operation.GetReport()->GetAlerts(Message_Warning);
  return std::any_of(warnings.begin(), warnings.end(), [](const Handle(Message_Alert) & warning) {
    return !warning->IsKind(STANDARD_TYPE(BOPAlgo_AlertTooSmallEdge));
  });
}

// Indexed by the value of BooleanKind, so the order must follow that enum: union, difference,
// common.
constexpr BOPAlgo_Operation kernelKinds[] = {BOPAlgo_FUSE, BOPAlgo_CUT, BOPAlgo_COMMON};

void run(BRepAlgoAPI_BooleanOperation& operation, const TopTools_ListOfShape& objects,
         const TopTools_ListOfShape& tools, BooleanKind kind, double tolerance) {
  // Everything has to be set before Build. Failure is not reported from here; the caller must ask
  // HasErrors before it takes the shape.
  operation.SetArguments(objects);
  operation.SetTools(tools);
  operation.SetOperation(kernelKinds[static_cast<int>(kind)]);
  operation.SetNonDestructive(true);  // for the next attempt, and for those who share the operands
  // With 0 the kernel keeps its own tolerance.
  if (tolerance > 0) operation.SetFuzzyValue(tolerance);
  operation.Build();
}

// Whether the result is sound and has, with what another operation gives, all that there was.
bool isComplete(const SolidShape& result, const TopTools_ListOfShape& objects, const TopTools_ListOfShape& tools,
                BooleanKind otherKind, double tolerance, const std::vector<SolidShapePtr>& whole) {
  // Compares volumes. Two boxes of 8 that overlap by 1 give a union of 15 and a common part of 1,
  // together the 16 that went in. For their difference only the first box counts: 7 + 1 = 8.
  // `whole` must therefore hold just the bodies whose volume the two results share out between
  // them.
  constexpr double leastShare = 1e-4;
  BRepAlgoAPI_BooleanOperation other;
  // The counterpart is made with the same tolerance as the result, so that both divide the bodies
  // alike.
  run(other, objects, tools, otherKind, tolerance);
  if (other.HasErrors() || !isValidShape(result)) return false;
  double before = 0;
  for (const SolidShapePtr& shape : whole) before += volumeOf(*shape).value_or(0);
  const double volume = volumeOf(result).value_or(0), rest = volumeOf(SolidShape(other.Shape())).value_or(0);
  // For the union of 15 above the sum may be off by about 0.0015. The second term keeps some room
  // for rounding when the result has no volume.
  const double hair = leastShare * volume + almostZero * before;  // it may be empty
  // Of a part that reaches out of the whole, the other one is inside out.
  return std::min(volume, rest) >= -hair && std::abs(volume + rest - before) <= hair;
}

}  // namespace

// Tries the kernel's own tolerance first and the coarse one after it. A result that passes all
// checks without a warning is returned at once. One that passes despite warnings is kept in case
// the next attempt is no better, and when neither attempt passes there is no result.
std::optional<DerivedShape> combineByKernel(const std::vector<SolidShapePtr>& first,
                                            const std::vector<SolidShapePtr>& second, BooleanKind kind,
                                            bool withEdges) {
  std::vector<SolidShapePtr> all = first;
  all.insert(all.end(), second.begin(), second.end());
  // So far out two neighbouring numbers lie farther apart than the kernel's tolerance, and its searches do not end.
  constexpr double farthest = 1e8;
  // Written as a negation so that a corner that is not a number is refused too. An empty box has
  // no corners to check.
  if (const Outline box = boxOfAll(all); !box.isEmpty())
    for (const XYZ& corner : {box.getMin(), box.getMax()})
      if (!(vecLength(corner) < farthest)) return {};
  return guarded([&]() -> std::optional<DerivedShape> {
    TopTools_ListOfShape objects, tools;
    std::vector<Operand> operands;
    // Walks the first row and then the second, the order in which derive numbers the faces.
    for (const SolidShapePtr& shape : all) {
      operands.push_back(withoutHairs(shape));
      // The size is read after the new operand was added: with two bodies in the first row, the
      // third one is the first to go to the tools.
      appendSolids(operands.back().used, operands.size() <= first.size() ? objects : tools);
    }
    // Only a suspicion: the boxes of two bodies may overlap where the bodies themselves do not.
    const bool mustMeet = kind == BooleanKind::Common && boxOfAll(first).intersects(boxOfAll(second), -vertexTolerance);
    // Such bodies come here only when their sides nearly fall together. Then the kernel may lose a part without a word;
    // of unions that is checked in any case.
    const bool arePolyhedra = std::ranges::all_of(all, [](const auto& shape) { return hasOnlyPlanes(*shape); });
    std::optional<DerivedShape> secondBest;  // the kernel doubts it
    for (const double tolerance : {0., coarseTolerance}) {
      BRepAlgoAPI_BooleanOperation operation;
      run(operation, objects, tools, kind, tolerance);
      if (operation.HasErrors()) continue;
      DerivedShape result = derive(operation, operation.Shape(), operands, withEdges);
      const bool isDoubtful = hasDoubts(operation);
      // The volume check costs at least one more boolean, so it is kept for results with warnings
      // and for differences and common parts of flat-sided bodies. The common part is checked
      // against both rows, because a piece may be missing from the view of either.
      if (isDoubtful || (arePolyhedra && kind != BooleanKind::Union)) {
        // What two bodies have in common is missing in either one without the other.
        const bool isWhole =
            kind == BooleanKind::Union ? isComplete(*result.shape, objects, tools, BooleanKind::Common, tolerance, all)
            : kind == BooleanKind::Difference
                ? isComplete(*result.shape, objects, tools, BooleanKind::Common, tolerance, first)
                : isComplete(*result.shape, objects, tools, BooleanKind::Difference, tolerance, first) &&
                      isComplete(*result.shape, tools, objects, BooleanKind::Difference, tolerance, second);
        if (!isWhole) continue;
      }
      if (kind == BooleanKind::Union && !holdsAllCorners(result.shape, all)) continue;
      // An empty common part is not believed at once when the boxes overlap. The first attempt is
      // always repeated with the coarse tolerance; the second is accepted as empty unless a corner
      // of one row lies inside a body of the other.
      if (result.shape->numFaces() == 0 && mustMeet &&
          (tolerance == 0 || reachInto(first, second) || reachInto(second, first)))
        continue;
      if (!isDoubtful) return result;
      // The first doubtful result is kept, as it was made with the finer tolerance.
      if (!secondBest) secondBest = std::move(result);
    }
    return secondBest;
  });
}

namespace {

// The stretch of a plane or upright cylinder that covers the points, with a margin.
TopoDS_Face stretchAround(const Surface& surface, const std::vector<XYZ>& points) {
  // Collects the points in the surface's own parameters: angle and height on a cylinder, two
  // lengths on a plane.
  Envelope window;
  const bool isRound = surface.surfaceType() == 5;
  std::optional<double> angle;
  for (const XYZ& point : points) {
    UV uv = surface.projectPntToSurf(point).uv;
    // Each angle is brought to the turn of the one before it. Points at 6.2 and 0.1 become 6.2 and
    // 6.38, a narrow window across the seam instead of one nearly all the way round.
    if (isRound) uv.u = putInRange(uv.u, angle.value_or(uv.u), twoPi);
    angle = uv.u;
    window.grow(uv);
  }
  const UV &low = window.getMin(), &high = window.getMax();
  const CylSurf* cylinder = as<CylSurf>(&surface);
  // The angle times the radius is a length, which can be compared with the height. Radius 2, an
  // angle of 1 and a height of 4 give size 4, a margin of 1.01 and, as an angle, 0.505.
  const double size = std::max((high.u - low.u) * (cylinder ? cylinder->getRadius() : 1), high.v - low.v);
  const double margin = size / 4 + 0.01, marginU = cylinder ? margin / cylinder->getRadius() : margin;
  if (cylinder) {
    const gp_Ax3 axes(toPnt(cylinder->getBasePnt()), gp::DZ(), toDir(cylinder->getXVec()));
    // More than a full turn would make the face overlap itself.
    const double span = std::min(high.u - low.u + 2 * marginU, twoPi);
    return BRepBuilderAPI_MakeFace(gp_Cylinder(axes, cylinder->getRadius()), low.u - marginU, low.u - marginU + span,
                                   low.v - margin, high.v + margin);
  }
  XYZ x, y, normal, origin;
  // The cast holds because trimShapeEnd lets only two types of surface through, and the cylinder
  // has returned above.
  static_cast<const Plane&>(surface).getVecs(x, y, normal, origin);
  return BRepBuilderAPI_MakeFace(gp_Pln(gp_Ax3(toPnt(origin), toDir(normal), toDir(x))), low.u - margin,
                                 high.u + margin, low.v - margin, high.v + margin);
}

}  // namespace

std::optional<DerivedShape> trimShapeEnd(const SolidShapePtr& shape, int endFace, const Surface& surface,
                                         const std::vector<XYZ>& around) {
  // stretchAround can build a face for these two types only.
  if (surface.surfaceType() != 1 && surface.surfaceType() != 5) return {};
  return guarded([&]() -> std::optional<DerivedShape> {
    // A bounded face and not the whole surface, so that the body is not cut again where the
    // surface meets it farther away.
    const TopoDS_Face tool = stretchAround(surface, around);
    TopTools_ListOfShape objects, tools;
    appendSolids(shape->shape(), objects);
    tools.Append(tool);
    BRepAlgoAPI_Splitter splitter;
    splitter.SetArguments(objects);
    splitter.SetTools(tools);
    splitter.SetNonDestructive(true);
    splitter.Build();
    if (splitter.HasErrors()) return {};
    // The tool is passed as cap, so the faces it leaves on the pieces carry the number
    // shape->numFaces().
    const DerivedShape pieces = derive(splitter, splitter.Shape(), {shape}, false, tool);
    std::vector<SolidShapePtr> kept;
    DerivedShape result;
    for (const DerivedShape& piece : componentsOf(pieces.shape)) {
      std::vector<int> faces;
      // componentsOf counts the faces of the split shape; a second look-up leads from there to the
      // faces of the original body.
      for (int face : piece.faces) faces.push_back(pieces.faces[static_cast<std::size_t>(face)]);
      // One fragment of the end face is enough to drop the whole piece.
      if (std::find(faces.begin(), faces.end(), endFace) != faces.end()) continue;
      kept.push_back(piece.shape);
      // The new end takes over the number of the old one. For a box with faces 0 to 5, the cap's 6
      // is reported as endFace.
      for (int face : faces) result.faces.push_back(face == shape->numFaces() ? endFace : face);
    }
    // Fails when every piece held the end face, and also when no kept piece was cut by the
    // surface.
    if (kept.empty() || std::find(result.faces.begin(), result.faces.end(), endFace) == result.faces.end()) return {};
    // joinShapes keeps the order of the pieces, so the numbers gathered above still fit the faces
    // one by one.
    result.shape = kept.size() == 1 ? kept[0] : joinShapes(kept);
    // Pieces that share a face were one before the surface passed through them.
    if (std::ssize(result.faces) != result.shape->numFaces()) return {};
    return result;
  });
}

std::optional<DerivedShape> sewShapes(const std::vector<SolidShapePtr>& shapes, const std::vector<int>& leftOut) {
  return guarded([&]() -> std::optional<DerivedShape> {
    // Edges that lie within this distance of each other are sewn together.
    BRepBuilderAPI_Sewing sewing(1e-6);
    std::vector<std::pair<int, TopoDS_Shape>> faces;
    int number = 0;
    for (const SolidShapePtr& shape : shapes)
      for (int i = 0; i < shape->numFaces(); ++i, ++number) {
        // The number is advanced in the loop's head, so faces that are left out still use up
        // theirs.
        if (std::find(leftOut.begin(), leftOut.end(), number) != leftOut.end()) continue;
        faces.emplace_back(number, shape->face(i));
        sewing.Add(shape->face(i));
      }
    sewing.Perform();
    const TopoDS_Shape sewn = sewing.SewedShape();
    // Anything but a single shell means that the faces fell into several groups, and a free edge
    // means a gap. Neither can bound a solid.
    if (sewn.IsNull() || sewn.ShapeType() != TopAbs_SHELL || sewing.NbFreeEdges() > 0) return {};
    const BRep_Builder builder;
    TopoDS_Solid solid;
    builder.MakeSolid(solid);
    builder.Add(solid, sewn);
    // Turns the shell so that the solid's material lies inside it; fails when the shell is not
    // closed.
    if (!BRepLib::OrientClosedSolid(solid)) return {};
    DerivedShape result{std::make_shared<SolidShape>(solid), {}, {}};
    result.faces.resize(faces.size(), -1);
    // Sewing may replace a face by a copy with new edges, so the copy is looked up then. The order
    // in the solid need not be the order of adding, which is why each face is searched for.
    for (const auto& [from, face] : faces)
      if (const int i = result.shape->findFace(sewing.IsModified(face) ? sewing.Modified(face) : face); i >= 0)
        result.faces[static_cast<std::size_t>(i)] = from;
    return result;
  });
}

std::optional<DerivedShape> splitFaceShape(const SolidShapePtr& face, const std::vector<SolidShapePtr>& tools) {
  return guarded([&]() -> std::optional<DerivedShape> {
    TopTools_ListOfShape objects, knives;
    objects.Append(face->shape());
    for (const SolidShapePtr& tool : tools) knives.Append(tool->shape());
    BRepAlgoAPI_Splitter splitter;
    splitter.SetArguments(objects);
    splitter.SetTools(knives);
    splitter.SetNonDestructive(true);
    splitter.Build();
    if (splitter.HasErrors()) return {};
    // Only the face counts as an operand here, so edges that the tools made still have -1 after
    // this.
    DerivedShape result = derive(splitter, splitter.Shape(), {face}, true);
    // For a face with 4 edges the first tool is number 4 and the second 5, however many edges a
    // tool has.
    int number = face->numEdges();
    for (const SolidShapePtr& tool : tools) {
      // Fills only places that are still free. Where a tool runs along the border, the face's own
      // edge keeps its number, and of two tools on one line the earlier one wins.
      const auto claim = [&](const TopoDS_Shape& edge) {
        const int i = result.shape->findEdge(edge);
        if (i >= 0 && result.edges[static_cast<std::size_t>(i)] < 0) result.edges[static_cast<std::size_t>(i)] = number;
      };
      // A sheet generates new edges where it crosses the face. A tool that is an edge lies in the
      // result itself or in the pieces it was split into, which the loop below finds.
      for (const TopoDS_Shape& edge : splitter.Generated(tool->shape())) claim(edge);
      for (int i = 0; i < tool->numEdges(); ++i) {
        claim(tool->edge(i));
        for (const TopoDS_Shape& edge : splitter.Modified(tool->edge(i))) claim(edge);
      }
      ++number;
    }
    return result;
  });
}

// One attempt at the kernel's own tolerance, without the checks of combineByKernel. The faces and
// edges of the second shape are numbered behind those of the first.
std::optional<DerivedShape> combineFaceShapes(const SolidShapePtr& first, const SolidShapePtr& second,
                                              BooleanKind kind) {
  return guarded([&]() -> std::optional<DerivedShape> {
    TopTools_ListOfShape objects, tools;
    objects.Append(first->shape());
    tools.Append(second->shape());
    BRepAlgoAPI_BooleanOperation operation;
    operation.SetArguments(objects);
    operation.SetTools(tools);
    operation.SetOperation(kernelKinds[static_cast<int>(kind)]);
    operation.Build();
    if (operation.HasErrors()) return {};
    return derive(operation, operation.Shape(), {first, second}, true);
  });
}

// Parts, sizes, checks

std::vector<DerivedShape> componentsOf(const SolidShapePtr& shape, bool withEdges) {
  // Collected first, because their count decides whether the parts need shapes of their own. A
  // shape without solids gives an empty list.
  std::vector<TopoDS_Shape> solids;
  for (TopExp_Explorer solid(shape->shape(), TopAbs_SOLID); solid.More(); solid.Next())
    solids.push_back(solid.Current());
  std::vector<DerivedShape> parts;
  for (const TopoDS_Shape& solid : solids) {
    DerivedShape& part = parts.emplace_back(DerivedShape{shape, {}, {}});
    // A single solid goes on using the given shape. Of several, each gets a new shape around the
    // same kernel faces, so both sides must know that they share.
    if (solids.size() > 1) {
      part.shape = std::make_shared<SolidShape>(solid);
      part.shape->noteSharedParts();
      shape->noteSharedParts();
    }
    // Solids may share faces.
    for (int i = 0; i < part.shape->numFaces(); ++i) part.faces.push_back(shape->findFace(part.shape->face(i)));
    // The numbers are places in the whole shape. An edge or face that two solids share turns up in
    // both parts with the same number.
    for (int i = 0; withEdges && i < part.shape->numEdges(); ++i)
      part.edges.push_back(shape->findEdge(part.shape->edge(i)));
  }
  return parts;
}

// Only puts the solids into one compound: bodies that touch are not fused, and loose faces are
// left behind. Nothing is copied, so every shape involved is told that it shares its parts.
SolidShapePtr joinShapes(const std::vector<SolidShapePtr>& shapes) {
  const BRep_Builder builder;
  TopoDS_Compound all;
  builder.MakeCompound(all);
  for (const SolidShapePtr& shape : shapes) {
    shape->noteSharedParts();
    for (TopExp_Explorer solid(shape->shape(), TopAbs_SOLID); solid.More(); solid.Next())
      builder.Add(all, solid.Current());
  }
  auto joined = std::make_shared<SolidShape>(all);
  joined->noteSharedParts();
  return joined;
}

bool isValidShape(const SolidShape& shape) {
  return guarded([&] { return BRepCheck_Analyzer(shape.shape()).IsValid(); });
}

std::optional<double> distanceBetween(const SolidShape& a, const SolidShape& b) {
  return guarded([&]() -> std::optional<double> {
    const BRepExtrema_DistShapeShape nearest(a.shape(), b.shape());
    // A search that failed gives no value, since 0 would mean that the shapes touch.
    return nearest.IsDone() ? std::optional(nearest.Value()) : std::nullopt;
  });
}
