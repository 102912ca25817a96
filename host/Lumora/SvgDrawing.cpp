/*
 * Draws a node tree as SVG text in two stages. First collect() copies bodies, faces, curves and
 * texts into the frame of the sheet and, in a section, cuts at z = 0. Then finish() measures them,
 * finds what is visible and writes fills, edges, curves, cut faces and texts, in this order
 * because what SVG paints later lies on top. Widths may depend on the box, so it must be complete
 * before the first line is written. The body is written before the head, whose style rules cover
 * just the styles that the body has used.
 */
#include "Lumora/SvgDrawing.h"

#include <set>
#include <sstream>

#include "Lumora/Annotations.h"
#include "Lumora/CurveTools.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/HiddenLines.h"
#include "Orbisk/ViewCutters.h"
#include "Tarvek/Vectors.h"

namespace {

// Numbers have a decimal point, whatever the locale of the program.
struct PlainStream : std::ostringstream {
  PlainStream() { imbue(std::locale::classic()); }
};

// Numbers in a millionth of a foot, without a negative zero.
double rounded(double value) { return std::round(value * 1e6) / 1e6 + 0.; }

// Everything is first moved into the frame of the sheet: x to the right, y down, z away from the viewer.
Trf sheetFrame(const SvgView& view) {
  const XYZ away = asUnitOrZero(view.lookingAlong);
  // In plan view away is parallel to zAxis, so the two give no direction to the right; the model's
  // x is set for that case.
  XYZ right{1, 0, 0};
  vecCrossUnit(away, zAxis, right);
  // In plan view (0, 0, -1) x (1, 0, 0) is (0, -1, 0), so the model's y runs up the sheet.
  const XYZ down = vecCross(away, right);
  // Each column is the image of one model axis, so the sheet coordinates of a point are its dot
  // products with right, down and away.
  Trf frame{{right.x, down.x, away.x}, {right.y, down.y, away.y}, {right.z, down.z, away.z}, {}};
  // Brings the section point to z = 0, the plane of m_cutter.
  if (view.sectionPoint) frame.origin.z = -vecDot(*view.sectionPoint, away);
  return frame;
}

// What a node hands down to those below it.
struct Look {
  ElementId style, element;
  bool isCut = false;

  bool operator==(const Look&) const = default;
  // Style and element are inherited separately: a node with a style but no element keeps the
  // element from above.
  Look of(const GNode& node) const {
    return {node.getGStyleId().isValid() ? node.getGStyleId() : style,
            node.getElementId().isValid() ? node.getElementId() : element, isCut};
  }
};

class Sheet {
 public:
  // The view is held by reference and must outlive the sheet.
  explicit Sheet(const SvgView& view) : m_view(view), m_isSection(view.sectionPoint) { m_body.precision(12); }

  // All wait for each other, to see what hides what.
  void collect(const GNode& root, const Trf& rootPlacement, const Look& above, int depth = 0) {
    constexpr int deepest = 32;  // an element may draw itself by mistake
    // A hidden node takes everything below it out of the drawing.
    if (root.getVisibleType() != VisibleType::Shown || depth > deepest) return;
    const Look look = above.of(root);
    if (const auto* geometry = as<Geometry>(&root)) return collectFaces(*geometry, rootPlacement, look);
    if (const auto* curve = as<GCurve>(&root)) return collect(*curve, rootPlacement, look);
    if (const auto* face = as<Face>(&root)) return collect(*face, rootPlacement, look);
    if (const auto* text = as<GText>(&root)) return collect(*text, rootPlacement, look);
    // The walk hands down no look, so each one covers a single level. The first node it meets is
    // the root, which answers true; those below go to a recursive call with this look and answer
    // false.
    bool isRoot = true;
    const auto visit = [&](const GNode& node, const Trf& placement) {
      if (std::exchange(isRoot, false)) return true;
      collect(node, placement, look, depth + 1);
      return false;
    };
    visitPlacedNodes(root, visit, rootPlacement);
  }

  std::string finish() {
    Scene scene;
    // Bodies and curves enter the scene in the order of m_solids and m_curves, for the results
    // refer to them by index. The scene only borrows the nodes.
    for (const Solid& solid : m_solids) {
      scene.bodies.push_back(solid.geometry.get());
      m_box.grow(*solid.geometry->computeBBox());
    }
    for (const Placed<Face>& face : m_faces) scene.faces.push_back(face.node.get());
    for (const Placed<GCurve>& curve : m_curves) {
      scene.curves.push_back(curve.node.get());
      if (const Owner<GCurve> flat = flatten(*curve.node)) m_box.grow(flat->computeBBox());
    }
    for (const Placed<GText>& text : m_texts) {
      constexpr double wideLetters = 1.5;  // than the usual ones
      // Only this copy is widened, to leave room in the box; the text is drawn with its own
      // factor.
      auto wide = cloneAs(*text.node);
      wide->widthFactor *= wideLetters;
      m_box.grow(wide->computeOwnOutline({}));
    }

    const std::optional<VisibleParts> visible = findVisibleParts(scene, thinLine() / 4);
    fillFaces();
    if (visible) {
      drawLines(visible->edges);
    } else {
      // Without a result nothing counts as hidden: all edges of the bodies are drawn, and below
      // all curves at full length.
      for (const Solid& solid : m_solids)
        for (const Edge* edge : solid.geometry->getAllEdges()) draw(*edge->convertToCrv(), solid.look);
    }
    for (std::size_t i = 0; i < m_curves.size(); ++i) {
      const auto& [curve, look] = m_curves[i];
      // A curve with no visible part draws nothing, one with three parts becomes three paths.
      if (!visible || visible->curves[i].size() == 1)
        draw(*curve, look, visible ? std::optional(visible->curves[i][0]) : std::nullopt);
      else
        for (const Interval& part : visible->curves[i]) draw(*curve, look, part);
    }
    // What the section keeps lies at z = 0 or behind, so the cut faces may cover every line drawn
    // so far.
    for (const Solid& solid : m_solids)
      for (const Face* face : solid.cutFaces) fill(*face, {solid.look.style, solid.look.element, true});
    for (const Placed<GText>& text : m_texts) draw(*text.node, text.look);
    // Closes the last open group, which must happen before frame() adds the end of the file.
    use({});
    return frame();
  }

 private:
  // On the sheet.
  template <class Node>
  struct Placed {
    Owner<Node> node;
    Look look;
  };
  // A moved copy of a body. The cut faces are borrowed pointers, and there are none when the body
  // was left whole.
  struct Solid {
    Owner<Geometry> geometry;
    Look look;
    std::vector<Face*> cutFaces;
  };

  std::string frame() const {
    constexpr double margin = 0.5;
    PlainStream svg;
    svg << "<svg xmlns=\"http://www.w3.org/2000/svg\"";
    // A box from (0, 0) to (10, 8) gives the view box -0.5 -0.5 11 9. With nothing drawn the
    // attribute is left out.
    if (!m_box.isEmpty()) {
      const XYZ size = m_box.getMax() - m_box.getMin();
      svg << " viewBox=\"" << at2d(m_box.getMin() - XYZ(margin, margin, 0)) << ' '
          << at2d(size + XYZ(2 * margin, 2 * margin, 0)) << '"';
    }
    svg << ">\n<style>text{font-family:Arial,Helvetica,sans-serif}\n"
           "path{fill:none;stroke:#000;stroke-linecap:round;stroke-linejoin:round;stroke-width:"
        << thinLine() << "}\n";
    // penOf can be called here, since use() notes a style only when penOf is set.
    for (const ElementId style : m_styles)
      writePen(svg, ".s" + std::to_string(style.asInteger64()), m_view.penOf(style));
    // A group of cut faces has the classes of its style and of the cut. Among rules of equal
    // weight the later one wins, so this one must follow those of the styles.
    writePen(svg, ".cut", {2.5, false, "#000", "#bbb"});
    svg << "</style>\n" << m_body.str() << "</svg>\n";
    return svg.str();
  }

  void collectFaces(const Geometry& geometry, const Trf& placement, const Look& look) {
    // Loose faces go their own way, one by one; only the solid body is copied and cut below.
    for (const Face* face : geometry.getFaces())
      if (!face->isOfSolid() && face->isFaceVisible()) collect(*face, placement, look.of(*face));
    Solid solid{makeOwner<Geometry>(), look, {}};
    solid.geometry->getSolidBody() = geometry.getSolidBody().copy();
    if (solid.geometry->geomIsEmpty()) return;
    // A body that cannot take the placement is replaced by its shown edges as single curves. It
    // then hides nothing and has no faces to fill.
    if (solid.geometry->transform(placement)) {  // scaled
      for (const Edge* edge : geometry.getAllEdges())
        if (edge->getVisibleType() == VisibleType::Shown) collect(*edge->convertToCrv(), placement, look.of(*edge));
      return;
    }
    // A body stays whole when the cutter gives no result or keeps all of it. When the result holds
    // no geometry, the body is dropped.
    std::optional<CutGeometry> cut = m_isSection ? m_cutter.cutGeometry(*solid.geometry) : std::nullopt;
    if (cut && !cut->allKept) solid = {std::move(cut->geometry), look, cut->newFaces};
    if (solid.geometry) m_solids.push_back(std::move(solid));
  }

  void collect(const Face& face, const Trf& placement, const Look& look) {
    for (const Owner<CurveLoop>& loop : face.getEdgeLoops())
      for (const Owner<GCurve>& line : loop->getCurveArray())
        if (line && line->getVisibleType() == VisibleType::Shown) collect(*line, placement, look.of(*line));
    // In a section loose faces give only their lines, which the cutter shortens; they hide nothing
    // and are not filled.
    if (m_isSection) return;
    if (Owner<Face> placed = face.copy(); !placed->transform(placement)) m_faces.push_back({std::move(placed), look});
  }

  void collect(const GCurve& curve, const Trf& placement, const Look& look) {
    Owner<GCurve> placed = curve.copy();
    // A curve that cannot take the placement, or shrinks to a point by it, is left out.
    if (placed->transform(placement) || placed->isDegenerate()) return;
    if (!m_isSection) return m_curves.push_back({std::move(placed), look});
    for (Owner<GCurve>& part : m_cutter.cutGCurve(*placed)) m_curves.push_back({std::move(part), look});
  }

  void collect(const GText& text, const Trf& placement, const Look& look) {
    auto placed = cloneAs(text);
    placed->transform(placement);
    // A text is not split: its position alone decides, and one exactly on the cut plane stays.
    if (!m_isSection || placed->position.z >= 0) m_texts.push_back({std::move(placed), look});
  }

  // From the farthest on. Once there is a fill, what has none covers it.
  void fillFaces() {
    std::vector<std::pair<const Face*, Look>> faces;
    for (const Placed<Face>& face : m_faces) faces.emplace_back(face.node.get(), face.look);
    // As z grows away from the viewer, a face turned to him has a normal with negative z. On a
    // plane face one point is enough to tell.
    for (const Solid& solid : m_solids)
      for (const Face* face : solid.geometry->getFaces())
        if (face->isFaceVisible() && face->isPlanar() && face->evaluate({}).normal.z < 0)
          faces.emplace_back(face, solid.look.of(*face));
    // Without a filled style there is nothing to cover, so the white faces are left out too.
    if (std::ranges::none_of(faces, [&](const auto& face) { return isFilled(face.second.style); })) return;
    // What begins on the cut plane lies behind the cut.
    std::ranges::stable_sort(faces, std::greater(), [](const auto& face) {
      const Outline box = face.first->computeBBox();
      // Sorted by nearest, then farthest z, both descending: a face from 3 to 4 comes before one
      // from 0 to 9, and that before one that lies flat at 0. Rounding lets depths that differ by
      // noise count as equal.
      return std::pair(rounded(box.getMin().z), box.getMax().z);
    });
    for (const auto& [face, look] : faces) fill(*face, look);
  }

  // Bits that follow each other on one edge become one path.
  void drawLines(const std::vector<VisibleLine>& lines) {
    const VisibleLine* before = nullptr;
    for (const VisibleLine& line : lines) {
      // Seen from its end the bit has no length on the sheet. It is passed over without ending the
      // path, so the next bit can still join.
      if (vecLength2d(line.to - line.from) < 1e-6) continue;
      // Ends are compared as they are written, so noise below the rounding does not break a path.
      if (!before || before->body != line.body || before->edge != line.edge || at2d(before->to) != at2d(line.from)) {
        if (before) m_body << "\"/>\n";
        const Solid& solid = m_solids[line.body];
        const OwnerArr<Edge>& edges = solid.geometry->getSolidBody().getEdges();
        // A negative number means that the line belongs to no edge of the body; it then takes the
        // look of the first sub-node.
        const Edge* edge = line.edge < 0 ? nullptr : edges[static_cast<std::size_t>(line.edge)].get();
        use(edge ? solid.look.of(*edge->getFace(0)).of(*edge) : solid.look.of(*solid.geometry->getSubNode(0)));
        m_body << "<path d=\"M" << at2d(line.from);
      }
      m_body << " L" << at2d(line.to);
      before = &line;
    }
    if (before) m_body << "\"/>\n";
  }

  // An empty penOf must not be called, so it is tested first.
  bool isFilled(ElementId style) const { return m_view.penOf && style.isValid() && !m_view.penOf(style).fill.empty(); }

  void fill(const Face& face, const Look& look) {
    use(look);
    // A face without a fill is painted white and without outline, to hide the fills behind it.
    m_body << "<path class=\"face\"" << (look.isCut || isFilled(look.style) ? "" : " style=\"fill:#fff;stroke:none\"")
           << " d=\"";
    for (const Owner<CurveLoop>& loop : face.getEdgeLoops()) {
      // The first point of each loop gets an M and all later ones an L, across the joints of its
      // curves too.
      char command = 'M';
      for (const Owner<GCurve>& curve : loop->getCurveArray())
        for (double t : curve->tessellate(vertexTolerance))
          m_body << std::exchange(command, 'L') << at2d(curve->evaluate(t));
      m_body << 'Z';
    }
    m_body << "\"/>\n";
  }

  // What follows stands in a group that names its style and element.
  void use(const Look& look) {
    // m_look is the look of the open group, and the default look means that none is open.
    // Neighbours with the same look thus share a group.
    if (look == m_look) return;
    if (m_look != Look()) m_body << "</g>\n";
    m_look = look;
    if (look == Look()) return;
    m_body << "<g class=\"s" << look.style.asInteger64() << (look.isCut ? " cut" : "") << "\" data-element=\""
           << look.element.asInteger64() << "\">\n";
    if (m_view.penOf && look.style.isValid()) m_styles.insert(look.style);
  }

  void writePen(std::ostream& svg, const std::string& selector, const SvgPen& pen) const {
    // Widths and dashes are multiples of the thin line: with 0.02 a pen of weight 2.5 draws 0.05
    // wide, and its dashes are 0.12 long with gaps of 0.1.
    svg << selector << " path{stroke:" << pen.colour << ";stroke-width:" << thinLine() * pen.weight;
    if (pen.isDashed) svg << ";stroke-dasharray:" << 6 * thinLine() << ' ' << 5 * thinLine();
    svg << "}\n";
    // By the rule evenodd holes stay open, whichever way their loops run.
    if (!pen.fill.empty())
      svg << selector << " .face{fill-rule:evenodd;fill:" << pen.fill << (selector == ".cut" ? "" : ";stroke:none")
          << "}\n";
  }

  void draw(const GText& text, const Look& look) {
    constexpr double letterSize = 100;  // what draws it fits the shapes of smaller letters to whole units
    // A text of size 0.5 gets the scale 0.005, which brings letters of 100 units back to 0.5.
    const double scale = text.size / letterSize;
    use(look);
    m_body << "<text";
    if (text.align != TextAlign::Plain) m_body << " dy=\"0.35em\"";  // about its middle height
    if (text.align == TextAlign::Centred) m_body << " text-anchor=\"middle\"";
    // SVG applies these from right to left: scale, turn, move. As y runs down on the sheet and in
    // SVG alike, the angle keeps its sign.
    m_body << " font-size=\"" << letterSize << "\" transform=\"translate(" << at2d(text.position) << ") rotate("
           << rounded(std::atan2(text.right.y, text.right.x) * 180 / pi) << ") scale("
           << rounded(scale * text.widthFactor) << ' ' << rounded(scale) << ")\">";
    // Inside an element only these two characters need replacing. No byte of a longer UTF-8
    // character equals one of them, so going byte by byte does no harm.
    for (const char c : text.text.utf8())
      if (c == '<' || c == '&')
        m_body << (c == '<' ? "&lt;" : "&amp;");
      else
        m_body << c;
    m_body << "</text>\n";
  }

  double thinLine() const {
    constexpr double partOfSheet = 1. / 1000;
    // A width given by the view wins. Otherwise the diagonal of the box counts, depth included: 30
    // by 40 without depth gives 50 and a line of 0.05.
    if (m_view.thinLine > 0) return m_view.thinLine;
    return m_box.isEmpty() ? 1 : rounded(vecDist(m_box.getMin(), m_box.getMax()) * partOfSheet);
  }
  static std::string at2d(const XYZ& p) {
    PlainStream text;
    text.precision(12);
    text << rounded(p.x) << ' ' << rounded(p.y);
    return text.str();
  }

  // None when it is seen from its end.
  static Owner<GCurve> flatten(const GCurve& curve) {
    Owner<GCurve> flat = projectCurveOnToPlane(curve, Plane({}, zAxis));
    if (flat) return flat->isDegenerate() ? nullptr : std::move(flat);
    // A helix without a projected curve stays in space, which works because only x and y of its
    // points are written.
    return curve.curveType() == CurveType::CylindricalHelix ? curve.copy() : nullptr;
  }

  void draw(const GCurve& curve, const Look& look, const std::optional<Interval>& part = {}) {
    Owner<GCurve> shown = curve.copy();
    // The part is given in the parameters of the curve in space, so the copy is bounded before it
    // is flattened.
    if (part) shown->boundCurve(part->start, part->end);
    const Owner<GCurve> flat = flatten(*shown);
    if (!flat) return;
    const GCurve& drawn = *flat;
    use(look);
    m_body << "<path d=\"M" << at2d(drawn.getEnd(0));
    if (drawn.curveType() == CurveType::Line)
      m_body << " L" << at2d(drawn.getEnd(1));
    else if (drawn.curveType() == CurveType::Arc || drawn.curveType() == CurveType::EllipticalArc)
      addArcs(drawn);
    else
      addCubics(drawn);
    m_body << "\"/>\n";
  }

  // The half axes follow from any two conjugate vectors. A command spans less than half a turn.
  void addArcs(const GCurve& arc) {
    const XYZ &a = arc.formulaCosine(), &b = arc.formulaSine();
    // The angle at which a cos t + b sin t is longest. For a = (1, 0) and b = (0, 2) it is a
    // quarter turn, so the longer half axis is (0, 2) and the shorter (-1, 0).
    const double turn = std::atan2(2 * vecDot(a, b), vecLengthSqr(a) - vecLengthSqr(b)) / 2;
    const XYZ longer = a * std::cos(turn) + b * std::sin(turn), shorter = b * std::cos(turn) - a * std::sin(turn);
    // A circle has no longer axis, and the angle would be noise.
    const double slant = arc.curveType() == CurveType::Arc ? 0 : std::atan2(longer.y, longer.x) * 180 / pi;
    const Interval range = arc.getEndParams();
    // A full circle needs 2 / 0.9 = 2.2, so three commands of 120 degrees; a half circle needs
    // two.
    const int parts = std::max(1, static_cast<int>(std::ceil(range.length() / (0.9 * pi))));
    // With less than half a turn in each command the large-arc flag stays 0. The sweep flag is 1
    // when the way from a to b is clockwise as seen on the sheet.
    for (int i = 1; i <= parts; ++i)
      m_body << " A" << rounded(vecLength(longer)) << ' ' << rounded(vecLength(shorter)) << ' ' << rounded(slant)
             << " 0 " << (vecCross2d(a, b) > 0) << ' ' << at2d(arc.evaluate(range.start + range.length() * i / parts));
  }

  void addCubics(const GCurve& curve) {
    constexpr double coarse = 1;  // cubics follow a curve far better than chords
    const std::vector<double> params = curve.tessellate(coarse);
    for (std::size_t i = 0; i + 1 < params.size(); ++i) {
      // The inner control points of a cubic lie a third of the parameter step along the tangents:
      // for a step from 0 to 0.6 they are 0.2 times the derivative away from the ends.
      const double from = params[i], to = params[i + 1], third = (to - from) / 3;
      m_body << " C" << at2d(curve.evaluate(from) + curve.firstDerivative(from) * third) << ' '
             << at2d(curve.evaluate(to) - curve.firstDerivative(to) * third) << ' ' << at2d(curve.evaluate(to));
    }
  }

  const SvgView& m_view;
  bool m_isSection;
  GenericPlaneCutter m_cutter{Plane({}, -zAxis)};
  std::vector<Solid> m_solids;
  std::vector<Placed<Face>> m_faces;
  std::vector<Placed<GCurve>> m_curves;
  std::vector<Placed<GText>> m_texts;
  std::set<ElementId> m_styles;
  Look m_look;
  Outline m_box;
  PlainStream m_body;
};

}  // namespace

std::string drawSvg(const GNode& root, const SvgView& view) {
  Sheet sheet(view);
  sheet.collect(root, sheetFrame(view), {});
  return sheet.finish();
}
