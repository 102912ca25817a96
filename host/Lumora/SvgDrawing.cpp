#include "Lumora/SvgDrawing.h"

#include <sstream>

#include "Lumora/Annotations.h"
#include "Lumora/CurveTools.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Edge.h"
#include "Orbisk/Face.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"

namespace {

// Numbers in a millionth of a foot, without a negative zero.
double rounded(double value) { return std::round(value * 1e6) / 1e6 + 0.; }

// Everything is first moved into the frame of the sheet: x to the right, y down, z away from the viewer.
Trf sheetFrame(const SvgView& view) {
  const XYZ away = asUnitOrZero(view.lookingAlong);
  XYZ right{1, 0, 0};
  vecCrossUnit(away, zAxis, right);
  const XYZ down = vecCross(away, right);
  Trf frame{{right.x, down.x, away.x}, {right.y, down.y, away.y}, {right.z, down.z, away.z}, {}};
  if (view.sectionPoint) frame.origin.z = -vecDot(*view.sectionPoint, away);
  return frame;
}

class Sheet {
 public:
  explicit Sheet(bool isSection) : m_isSection(isSection) { m_body.precision(12); }

  void draw(const GCurve& curve, const Trf& placement) {
    Owner<GCurve> placed = curve.copy();
    if (placed->transform(placement) || placed->isDegenerate()) return;
    if (!m_isSection) return drawVisible(*placed);
    std::vector<double> cuts{placed->getEndParam(0)};
    for (const SurfaceHit& hit : intersectSurfWithCurve(Plane({}, zAxis), *placed)) cuts.push_back(hit.param);
    cuts.push_back(placed->getEndParam(1));
    for (std::size_t i = 0; i + 1 < cuts.size(); ++i) {
      if (cuts[i + 1] - cuts[i] <= almostZero || placed->evaluate((cuts[i] + cuts[i + 1]) / 2).z < -almostZero)
        continue;
      Owner<GCurve> part = placed->copy();
      part->boundCurve(cuts[i], cuts[i + 1]);
      drawVisible(*part);
    }
  }

  void draw(const GText& text, const Trf& placement) {
    const XYZ at = placement.transformPoint(text.position), right = placement.transformVector(text.right);
    if (m_isSection && at.z < 0) return;
    m_box.grow(text.computeOwnOutline(placement));
    m_body << "<text font-size=\"" << rounded(text.size) << "\" transform=\"translate(" << at2d(at) << ") rotate("
           << rounded(std::atan2(right.y, right.x) * 180 / pi) << ")\">";
    for (const char c : text.text.utf8())
      if (c == '<' || c == '&')
        m_body << (c == '<' ? "&lt;" : "&amp;");
      else
        m_body << c;
    m_body << "</text>\n";
  }

  std::string finish() const {
    constexpr double margin = 0.5;
    std::ostringstream svg;
    svg << "<svg xmlns=\"http://www.w3.org/2000/svg\"";
    if (!m_box.isEmpty()) {
      const XYZ size = m_box.getMax() - m_box.getMin();
      svg << " viewBox=\"" << at2d(m_box.getMin() - XYZ(margin, margin, 0)) << ' '
          << at2d(size + XYZ(2 * margin, 2 * margin, 0)) << '"';
    }
    svg << ">\n<style>path{fill:none;stroke:#000;stroke-linecap:round;stroke-width:" << lineWeight() << "}</style>\n"
        << m_body.str();
    svg << "</svg>\n";
    return svg.str();
  }

 private:
  // In feet, so that lines look alike on drawings of all sizes.
  double lineWeight() const {
    constexpr double partOfSheet = 1. / 500;
    return m_box.isEmpty() ? 1 : rounded(vecDist(m_box.getMin(), m_box.getMax()) * partOfSheet);
  }
  static std::string at2d(const XYZ& p) {
    std::ostringstream text;
    text.precision(12);
    text << rounded(p.x) << ' ' << rounded(p.y);
    return text.str();
  }

  void drawVisible(const GCurve& curve) {
    const Owner<GCurve> flat = projectCurveOnToPlane(curve, Plane({}, zAxis));
    if (flat && flat->isDegenerate()) return;
    if (!flat && curve.curveType() != CurveType::CylindricalHelix) return;  // seen from its end
    const GCurve& drawn = flat ? *flat : curve;
    m_box.grow(drawn.computeBBox());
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
    const double turn = std::atan2(2 * vecDot(a, b), vecLengthSqr(a) - vecLengthSqr(b)) / 2;
    const XYZ longer = a * std::cos(turn) + b * std::sin(turn), shorter = b * std::cos(turn) - a * std::sin(turn);
    const double slant = arc.curveType() == CurveType::Arc ? 0 : std::atan2(longer.y, longer.x) * 180 / pi;
    const Interval range = arc.getEndParams();
    const int parts = std::max(1, static_cast<int>(std::ceil(range.length() / (0.9 * pi))));
    for (int i = 1; i <= parts; ++i)
      m_body << " A" << rounded(vecLength(longer)) << ' ' << rounded(vecLength(shorter)) << ' ' << rounded(slant)
             << " 0 " << (vecCross2d(a, b) > 0) << ' ' << at2d(arc.evaluate(range.start + range.length() * i / parts));
  }

  void addCubics(const GCurve& curve) {
    constexpr double coarse = 1;  // cubics follow a curve far better than chords
    const std::vector<double> params = curve.tessellate(coarse);
    for (std::size_t i = 0; i + 1 < params.size(); ++i) {
      const double from = params[i], to = params[i + 1], third = (to - from) / 3;
      m_body << " C" << at2d(curve.evaluate(from) + curve.firstDerivative(from) * third) << ' '
             << at2d(curve.evaluate(to) - curve.firstDerivative(to) * third) << ' ' << at2d(curve.evaluate(to));
    }
  }

  bool m_isSection;
  Outline m_box;
  std::ostringstream m_body;
};

}  // namespace

std::string drawSvg(const GNode& root, const SvgView& view) {
  Sheet sheet(view.sectionPoint.has_value());
  const auto draw = [&sheet](const GNode& node, const Trf& placement) {
    if (node.getVisibleType() != VisibleType::Shown) return false;
    if (const auto* curve = as<GCurve>(&node)) {
      sheet.draw(*curve, placement);
    } else if (const auto* edge = as<Edge>(&node)) {
      if (const Owner<GCurve> line = edge->convertToCrv()) sheet.draw(*line, placement);
    } else if (const auto* face = as<Face>(&node); face && !face->isOfSolid()) {
      for (const Owner<CurveLoop>& loop : face->getEdgeLoops())
        for (const Owner<GCurve>& line : loop->getCurveArray())
          if (line) sheet.draw(*line, placement);
    } else if (const auto* text = as<GText>(&node)) {
      sheet.draw(*text, placement);
    }
    return true;
  };
  visitPlacedNodes(root, draw, sheetFrame(view));
  return sheet.finish();
}
