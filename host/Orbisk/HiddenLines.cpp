#include "Orbisk/HiddenLines.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <HLRAlgo_EdgeIterator.hxx>
#include <HLRAlgo_EdgeStatus.hxx>
#include <HLRBRep_PolyAlgo.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>

#include "Orbisk/Geometry.h"
#include "Orbisk/KernelCurves.h"
#include "Orbisk/KernelGuard.h"

namespace {

// Where the faces and edges of the meshed shapes come from.
using Sources = NCollection_DataMap<TopoDS_Shape, VisibleLine, TopTools_ShapeMapHasher>;

// Of a copy: a mesh would stay with the shape, and be stored with it.
TopoDS_Shape meshed(const SolidShape& shape, std::size_t body, double fineness, Sources& sources) {
  constexpr double widestAngle = 0.4;
  const SolidShape copy(BRepBuilderAPI_Copy(shape.shape(), false).Shape());
  BRepMesh_IncrementalMesh(copy.shape(), fineness, false, widestAngle);
  for (int i = 0; i < copy.numFaces(); ++i) sources.Bind(copy.face(i), {{}, {}, body, -1});
  for (int i = 0; i < copy.numEdges(); ++i) sources.Bind(copy.edge(i), {{}, {}, body, i});
  return copy.shape();
}

// Such an edge is hidden because the surface goes on there, if only in another solid: it is no outline.
bool liesBetweenPlanes(const Edge& edge) {
  return edge.numFaces() == 2 && edge.getFace(0)->isPlanar() && edge.getFace(1)->isPlanar();
}

// Of a bit of the edge, what does not lie in a hidden stretch.
void appendShownParts(VisibleLine bit, const Edge& edge, std::vector<VisibleLine>& lines) {
  const Owner<GCurve> curve = edge.convertToCrv();
  const double a = curve->invertPoint(bit.from), b = curve->invertPoint(bit.to);
  for (const Interval& stretch : edge.getShownStretches())
    if (const auto part = intersectTwoIntervals(stretch, {std::min(a, b), std::max(a, b)}, almostZero)) {
      bit.from = curve->evaluate(part->start, true);
      bit.to = curve->evaluate(part->end, true);
      lines.push_back(bit);
    }
}

}  // namespace

std::optional<std::vector<VisibleLine>> findVisibleLines(const std::vector<const Geometry*>& bodies, double fineness) {
  return guarded([&]() -> std::optional<std::vector<VisibleLine>> {
    const Handle(HLRBRep_PolyAlgo) hider = new HLRBRep_PolyAlgo;
    Sources sources;
    for (std::size_t i = 0; i < bodies.size(); ++i)
      if (const SolidBody& solid = bodies[i]->getSolidBody(); !solid.isEmpty())
        hider->Load(meshed(*solid.getShape(), i, fineness, sources));
    std::vector<VisibleLine> lines;
    if (sources.IsEmpty()) return lines;
    hider->Projector(HLRAlgo_Projector(gp_Ax2({}, -gp::DZ(), gp::DX())));
    hider->Update();
    for (hider->InitHide(); hider->MoreHide(); hider->NextHide()) {
      HLRAlgo_EdgeStatus status;
      TopoDS_Shape part;
      bool isSmooth = false, isSeam = false, isOutline = false, isInner = false;
      const HLRAlgo_BiPoint::PointsT ends = hider->Hide(status, part, isSmooth, isSeam, isOutline, isInner);
      const VisibleLine* source = sources.Seek(part);
      if (!source) continue;
      VisibleLine line = *source;
      const Edge* edge = line.edge < 0
                             ? nullptr
                             : bodies[line.body]->getSolidBody().getEdges()[static_cast<std::size_t>(line.edge)].get();
      if (edge && edge->getVisibleType() != VisibleType::Shown) {
        if (!isOutline || liesBetweenPlanes(*edge)) continue;
        line.edge = -1;
      }
      HLRAlgo_EdgeIterator stretches;
      for (stretches.InitVisible(status); stretches.MoreVisible(); stretches.NextVisible()) {
        double from = 0, to = 0;
        float slack = 0;
        stretches.Visible(from, slack, to, slack);
        line.from = fromPnt(ends.Pnt1 + (ends.Pnt2 - ends.Pnt1) * from);
        line.to = fromPnt(ends.Pnt1 + (ends.Pnt2 - ends.Pnt1) * to);
        if (line.edge >= 0 && edge->hasHiddenStretches())
          appendShownParts(line, *edge, lines);
        else
          lines.push_back(line);
      }
    }
    return lines;
  });
}
