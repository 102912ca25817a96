/*
 * Builds the pieces from which stairs graphics are put together: styled copies of curves and
 * faces, cut geometry, and curves to which leaders attach. Sources are copied before they are
 * moved or restyled, so the model stays as it is. For a cut, cutGeometryWithCutter sends the parts
 * of a geometry through the cutter and hands the new faces to one CutFaceFinisher, which tags them
 * and has applyCutStyleToFace style them. For a leader, findLeaderAnchor projects the loops on the
 * view, breaks them into simple curves and returns a copy of the nearest.
 */
#include "stairs/drawing/StairsGRepUtils.h"

#include "Lumora/CurveTools.h"
#include "Lumora/GRep.h"
#include "Orbisk/FaceRegions.h"
#include "Orbisk/ViewCutters.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/LeaderHelper.h"
#include "Velkin/DBView.h"
#include "curves/CurveArrays.h"
#include "curves/CurveLoopRange.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/reference/ReferenceGeometry.h"

// Without a document or a category the result is the invalid id, which the callers here pass on as
// a style.
ElementId getStyleOfCategory(const Element& element, ElementId category, GStyleKind kind) {
  ADocument* document = element.getDocAccess().getDocument();
  if (!document || category == invalidElementId) return invalidElementId;
  return document->getStyleSettings().getCategoryTable().getGStyleId(category, kind);
}

namespace {

// Lines are raised and faces lowered by this much, so that in plan the lines come out on top.
constexpr double drawingOrderGap = 0.001;  // feet, by which one thing covers another in plan

Owner<GCurve> styledCopy(const GCurve& curve, VisibleType type, ElementId style) {
  Owner<GCurve> copy = curve.copy();
  copy->setVisibleType(type);
  copy->setGStyleId(style);
  return copy;
}

// None when the lines do not lie in one plane, or on one line.
Owner<Face> makePlaneFaceBetween(const GCurve& a, const GCurve& b) {
  // The corners run along the first line and back along the second, so both lines must point the
  // same way or the outline crosses itself. Corners that coincide get no edge between them, which
  // leaves a triangle where the lines meet.
  const std::array corners{a.getEnd(0), a.getEnd(1), b.getEnd(1), b.getEnd(0)};
  CurveLoop loop;
  for (std::size_t i = 0; i < corners.size(); ++i)
    if (const XYZ& next = corners[(i + 1) % corners.size()]; vecDist(corners[i], next) > almostZero)
      loop.append(makeOwner<GLine>(corners[i], next));
  loop.updateOpenStatus();
  StairsGRepUtils::makeCounterClockwise(loop);
  return createFaceByCurveLoop(loop);
}

// The outline goes from the end of the first curve to the end of the second, back along the
// second, across to the start of the first and forward along it. The second is therefore flipped
// to keep the loop running one way.
Owner<Face> makeRuledFaceBetween(const GCurve& a, const GCurve& b) {
  auto loop = makeOwner<CurveLoop>();
  loop->append(makeOwner<GLine>(a.getEnd(1), b.getEnd(1)));
  loop->appendCopy(b);
  loop->last()->flip();
  loop->append(makeOwner<GLine>(b.getEnd(0), a.getEnd(0)));
  loop->appendCopy(a);
  // Where the two curves share an end, the connecting line has no length and is taken out before
  // the loop is judged open or closed.
  std::erase_if(loop->getCurveArray(), [](const Owner<GCurve>& edge) { return edge->isDegenerate(); });
  loop->updateOpenStatus();
  OwnerArr<CurveLoop> loops;
  loops.append(std::move(loop));
  auto face = makeOwner<Face>(createRuledSurf(a, b), std::move(loops));
  face->setFlag(GNodeFlag::ruledFace, true);
  return face;
}

// Tags, styles and regions of the faces that a cutter makes, over all parts of one geometry.
class CutFaceFinisher {
 public:
  // Tags count down from these values, so the third plane face gets -10001. One finisher serves
  // all parts of a geometry, which keeps the counts running from part to part instead of giving
  // the same tag twice.
  static constexpr int firstPlaneTag = -9999, firstOtherTag = -19999, regionTag = -1000;

  CutFaceFinisher(const DBView& view, ElementId category, const StairsGRepUtils::CutterOptions& options)
      : m_view(view), m_category(category), m_options(options) {}

  void finish(Geometry& geometry, Face& face) {
    face.setTag(face.isPlanar() ? m_planeTag-- : m_otherTag--);
    OwnerArr<Face> splitOff;
    if (!m_options.splitDisjoint || splitDisjointContoursIntoSeparateFaces(face, splitOff) == ErrCode::ok)
      style(geometry, face);
    // The geometry must own a part before it is styled, because styling asks the geometry for the
    // edges of the face.
    for (Owner<Face>& part : splitOff) style(geometry, *geometry.acquireFace(std::move(part)));
    // The region is made from the loops that the face has after the split, and its edges are
    // hidden because the face already shows them.
    if (Owner<Face> region = m_options.addRegions ? projectEdgeLoopsToFace(face, face) : nullptr) {
      region->setEdgesVisibleType(VisibleType::Hidden);
      region->setTag(regionTag);
      face.acquireOneFaceRegion(std::move(region));
    }
  }

 private:
  void style(Geometry& geometry, Face& face) const {
    StairsGRepUtils::applyCutStyleToFace(m_view, geometry, face, m_category, true);
  }

  const DBView& m_view;
  ElementId m_category;
  StairsGRepUtils::CutterOptions m_options;
  int m_planeTag = firstPlaneTag, m_otherTag = firstOtherTag;
};

}  // namespace

namespace StairsGRepUtils {

bool isPlanLike(const DBView& view) {
  return view.getKind() == DBViewKind::FloorPlan || view.getKind() == DBViewKind::CeilingPlan;
}

Owner<GRep> makeElementGraphics(ElementId style) {
  constexpr int plainGraphics = 3;
  auto root = makeOwner<GRep>();
  root->setObjectType(plainGraphics);
  root->setGStyleId(style);
  return root;
}

Owner<GGroup> makeGroup(int tag, ElementId style) {
  auto group = makeOwner<GGroup>();
  group->setTag(tag);
  group->setGStyleId(style);
  return group;
}

// -- Curves

void addCurveLoopToGRep(const CurveLoop* loop, GGroup& group, VisibleType type, ElementId style) {
  // A missing loop adds nothing, so callers can pass on what a search returned. Curves without
  // length are left out.
  if (!loop) return;
  for (const Owner<GCurve>& curve : loop->getCurveArray())
    if (curve && !curve->isDegenerate()) group.attachSubNode(styledCopy(*curve, type, style));
}

void addCurveLoopsToGRep(const OwnerArr<CurveLoop>& loops, GGroup& group, VisibleType type, ElementId style) {
  for (const Owner<CurveLoop>& loop : loops) addCurveLoopToGRep(loop.get(), group, type, style);
}

void addReferenceableCurves(const CurveLoop* loop, GGroup& group) {
  if (!loop) return;
  for (const Owner<GCurve>& curve : loop->getCurveArray()) {
    if (!curve) continue;
    Owner<GCurve> copy = styledCopy(*curve, VisibleType::Shown, curve->getGStyleId());
    // The tag is the id of the source curve, so that a reference to the copy can be traced back to
    // that curve.
    copy->setTag(static_cast<int>(curve->getId()));
    copy->setFlag(ReferenceFlag::reference, true);
    group.attachSubNode(std::move(copy));
  }
}

// The counterpart of addReferenceableCurves: this copy belongs to the view and cannot be
// referenced.
Owner<GCurve> copyForView(const GCurve& curve, int tag, VisibleType type) {
  Owner<GCurve> copy = styledCopy(curve, type, invalidElementId);
  copy->setTag(tag);
  copy->setFlag(ReferenceFlag::reference, false);
  copy->setFlag(GNodeFlag::viewSpecific, true);
  return copy;
}

void addCurveLoopPartToGroup(GGroup& group, const XYZ& p, const XYZ& q, const CurveLoopPosition& a,
                             const CurveLoopPosition& b, ElementId style) {
  Owner<CurveLoop> stretch = a.loop ? extractCurveLoopBetween(a, b) : nullptr;
  if (!stretch) return;
  // The points serve for their height alone. A curve is shifted by the distance from its own
  // start, which keeps its slope: with points at 3 and 5, one that starts at 2 moves up 3.001 and
  // starts at 5.001.
  for (Owner<GCurve>& curve : stretch->getCurveArray())
    curve->move({0, 0, std::max(p.z, q.z) + drawingOrderGap - curve->getEnd(0).z});
  addCurveLoopToGRep(stretch.get(), group, VisibleType::Shown, style);
}

// -- While a stairs is edited

Owner<CurveLoop> copyAboveComponent(const CurveLoop* loop, const StairsRunAndLanding& component) {
  // The small lift keeps the copy from lying in the same plane as the top of the component.
  return loop && !loop->isEmpty() ? copyCurveLoopAtElevation(*loop, component.getTopElevation() + almostZero) : nullptr;
}

void addWalkingPath(const StairsRunAndLanding& component, const CurveLoop* path, GGroup& graphics) {
  if (path)
    StairsUtils::generateRunLandingModelPath(graphics, *path, !component.getJoinedStairsComponent(1),
                                             getStyleOfCategory(component, StairsCategory::modelPaths));
}

// -- Faces

void addFaceBetweenCurves(Geometry& geometry, const GCurve& a, const GCurve& b, ElementId renderStyle) {
  // Two lines get a plane face if they span one. Skew or collinear lines, and pairs with a curve
  // in them, get a ruled face instead. A line without length would span nothing, so the call then
  // adds no face.
  const bool areLines = a.curveType() == CurveType::Line && b.curveType() == CurveType::Line;
  if (areLines && (a.isDegenerate() || b.isDegenerate())) return;
  Owner<GCurve> first = a.copy(), second = b.copy();
  // Copies are lowered, not the curves themselves, so that lines drawn at the original height
  // cover the face.
  first->move({0, 0, -drawingOrderGap});
  second->move({0, 0, -drawingOrderGap});
  Owner<Face> face = areLines ? makePlaneFaceBetween(*first, *second) : nullptr;
  if (!face) face = makeRuledFaceBetween(*first, *second);
  face->setRenderStyleId(renderStyle);
  face->setEdgesVisibleType(VisibleType::Hidden);
  geometry.acquireFace(std::move(face));
}

// The returned face belongs to the geometry and lives no longer than it does. A null face gives
// null and leaves the geometry alone.
Face* copyFaceToGeometry(const Face* face, Geometry& geometry, VisibleType edges, VisibleType type) {
  if (!face) return nullptr;
  Owner<Face> copy = face->standAloneCopyWithoutOwnership();
  copy->setEdgesVisibleType(edges);
  copy->setVisibleType(type);
  return geometry.acquireFace(std::move(copy));
}

void copyFacesToGeometry(const Arr<const Face*>& faces, Geometry& geometry) {
  for (const Face* face : faces) copyFaceToGeometry(face, geometry);
}

// The height comes from the first loop. A face without an edge warns and gives 0, which a caller
// cannot tell from a real elevation of 0.
double getFaceEdgeElevation(const Face& face) {
  const CurveLoop* loop = face.getFirstLoop();
  if (!loop || !loop->first()) return warnAnd("no edge in face", 0., 5);
  return getCurveLoopHeight(*loop);
}

Arr<const Face*> getUpwardFaces(const Geometry* geometry) {
  Arr<const Face*> faces;
  if (!geometry) return faces;
  // The normal is taken at the middle of the face. A riser with a normal of z 0 and an underside
  // with z -1 drop out, and so does a face that cannot be evaluated there. The pointers remain
  // those of the geometry.
  for (const Face* face : geometry->getFaces())
    if (const auto centre = face->evaluateAtCenterOfEnvelope(); centre && centre->normal.z > almostZero)
      faces.append(face);
  return faces;
}

// -- Cutting

Owner<Geometry> cutGeometryWithCutter(const GenericCutterBase& cutter, const Geometry& geometry, const DBView& view,
                                      ElementId category, const CutterOptions& options, bool* anyLeft) {
  // The result takes over the settings of the source and is returned even if the cutter leaves
  // nothing, so an empty geometry, not null, stands for that.
  auto result = makeOwner<Geometry>(geometry.getTessEpsCntrl());
  result->assignGInfo(geometry);
  OwnerArr<Geometry> parts;
  if (options.splitComponents)
    parts = splitGeometryComponents(geometry);
  else
    parts.append(geometry.copy());

  CutFaceFinisher finisher(view, category, options);
  for (Owner<Geometry>& part : parts) {
    // There are three outcomes. With a new geometry, that replaces the part. With none and not all
    // kept, the part is dropped. Otherwise, also when the cutter gives no answer, the part goes
    // into the result unchanged.
    std::optional<CutGeometry> cut = cutter.cutGeometry(*part);
    if (cut && cut->geometry) {
      for (Face* face : cut->newFaces) finisher.finish(*cut->geometry, *face);
      if (options.markResult) result->setTag(CutFaceFinisher::firstPlaneTag);
      part = std::move(cut->geometry);
    } else if (cut && !cut->allKept) {
      continue;
    }
    result->transferContent(*part);
    // The flag is set to true but not reset, so a caller must start it at false to learn that
    // nothing was left.
    if (anyLeft) *anyLeft = true;
  }
  return result;
}

void applyCutStyleToFace(const DBView& view, Geometry& geometry, Face& face, ElementId category, bool useNeighbours) {
  const ElementId cutStyle = getStyleOfCategory(view, category, GStyleKind::Cut);
  face.setGStyleId(cutStyle);
  for (Edge* edge : geometry.getEdgesOfFace(face)) {
    // An edge lies between two faces, and this picks the one that is not the cut face. The edge
    // takes the cut style of that neighbour's category, or of the given category if there is no
    // neighbour or it has none.
    const Face* across = edge->getFace(edge->getFace(0) == &face ? 1 : 0);
    const ElementId itsCategory = across ? CategoryTable::getCategoryId(across->getGStyleId()) : invalidElementId;
    edge->setGStyleId(itsCategory == invalidElementId ? cutStyle
                                                      : getStyleOfCategory(view, itsCategory, GStyleKind::Cut));
  }

  // In a coarse 3D view the material set in the view type comes first. If that is missing, or in
  // other views, the neighbouring faces supply it when the caller allows that.
  const bool isCoarse3D =
      view.getKind() == DBViewKind::ThreeD && view.getViewDetailLevel(category) == DetailLevel::Coarse;
  ElementId material = isCoarse3D && view.getDBViewType() ? view.getDBViewType()->getPocheMatId_() : invalidElementId;
  if (!material.isValid() && useNeighbours) material = geometry.getFaceRenderStyleIdFromNeighborFaces(face);
  applyCutPatternToFace(face, material);
}

void applyCutPatternToFace(Face& face, ElementId renderStyle) {
  // Without a valid material the face keeps its render style and gets no pattern.
  if (!renderStyle.isValid()) return;
  face.setRenderStyleId(renderStyle);
  face.applyFillPattern(renderStyle);
}

// -- Leaders

static OwnerArr<GCurve> makeChordsOf(const GCurve& curve) {
  OwnerArr<GCurve> chords;
  // Neighbouring parameters are joined by lines, so 0, 0.5 and 1 give two chords, and fewer than
  // two parameters give none.
  const std::vector<double> params = curve.tessellate(shortCurveTolerance);
  for (std::size_t i = 1; i < params.size(); ++i)
    chords.append(makeOwner<GLine>(curve.evaluate(params[i - 1]), curve.evaluate(params[i])));
  return chords;
}

OwnerArr<GCurve> projectCurvesOnViewPlane(const OwnerArr<GCurve>& curves, const DBView& view) {
  const Plane plane = view.getProjectionPlane();
  OwnerArr<GCurve> projections;
  for (const Owner<GCurve>& curve : curves)
    if (Owner<GCurve> projection = curve ? projectCurveOnToPlane(*curve, plane) : nullptr)
      projections.append(std::move(projection));
    else if (curve && curve->curveType() == CurveType::CylindricalHelix)  // seen from the side it is of no known kind
      std::ranges::move(projectCurvesOnViewPlane(makeChordsOf(*curve), view), std::back_inserter(projections));
  return projections;
}

OwnerArr<GCurve> breakIntoSimpleCurves(const GCurve& curve) {
  if (curve.curveType() == CurveType::HermiteSpline) return makeChordsOf(curve);
  OwnerArr<GCurve> whole;
  whole.append(curve.copy());
  return whole;
}

OwnerArr<GCurve> getLeaderCurvesInView(const CurveLoop& loop, const DBView& view) {
  OwnerArr<GCurve> simple;
  // Projection comes before the breaking up, so that a spline which arises from projecting is
  // split into chords too.
  for (const Owner<GCurve>& projection : projectCurvesOnViewPlane(loop.getCurveArray(), view))
    for (Owner<GCurve>& piece : breakIntoSimpleCurves(*projection)) simple.append(std::move(piece));
  return simple;
}

Owner<GCurve> findLeaderAnchor(std::initializer_list<const CurveLoop*> loops, const DBView& view, const XYZ& point) {
  CurveLoop all;
  for (const CurveLoop* loop : loops) appendCurveLoop(&all, loop);
  const OwnerArr<GCurve> inView = getLeaderCurvesInView(all, view);
  const GCurve* nearest = LeaderHelper::findNearestCurve(pointersTo(inView), point, true);
  // The nearest curve is one of those held by the local array, so it must be copied before the
  // array is destroyed on return. Null when no curve is found.
  return nearest ? nearest->copy() : nullptr;
}

}  // namespace StairsGRepUtils
