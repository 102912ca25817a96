#include "designs/portraits/Portrait.h"

#include <algorithm>
#include <sstream>

#include "Lumora/Annotations.h"
#include "Lumora/CurveTools.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Edge.h"
#include "Orbisk/Plane.h"
#include "Sorvik/FamilyInstance.h"
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/DBView3d.h"
#include "Velkin/Level.h"
#include "designs/laws/ShownBodies.h"
#include "fixtures/Drawings.h"
#include "fixtures/Loops.h"
#include "frame/Categories.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "stairs/element/StairsElement.h"

namespace {

bool isShown(const Element& element) {
  return as<StairsElement>(&element) || as<Stairs_Legacy>(&element) || as<BaseRailing>(&element) ||
         as<ContinuousRail>(&element) || FamilyUtil::isRailingSupport(&element);
}

// An arrow of an older stairs ends at the mark, which slants to the same side in a mirror image.
bool isArrow(ElementId category) {
  return category == StairsCategory::pathsGoingUp || category == StairsCategory::pathsGoingDown;
}

std::string nameKind(const Element& element, const char* things, ElementId category) {
  return std::string(things) + element.getRuntimeClass_()->getClassName() + " in category " +
         std::to_string(category.asInteger64());
}

bool isOfSolids(const std::string& kind, ElementId category) {
  return kind.starts_with("solids") && kind.ends_with("category " + std::to_string(category.asInteger64()));
}

bool isOfRailing(const std::string& kind) { return kind.starts_with("solids") && kind.find("Rail") != kind.npos; }

// Of its length, by Simpson's rule: that of an arc in two pieces is the same.
XYZ findCentre(const GCurve& curve) {
  constexpr int steps = 16;
  XYZ sum;
  for (int i = 0; i <= steps; ++i) sum += curve.evaluate(1. * i / steps, true) * (i % steps == 0 ? 1 : i % 2 ? 4 : 2);
  return sum / (3 * steps);
}

XYZ middleOf(const Outline& box) { return (box.getMin() + box.getMax()) / 2; }

constexpr double steepest = 3;  // at the inner side of a winder heights move so many times as far as points

bool areNear(const XYZ& a, const XYZ& b, double moved) {
  constexpr double nearness = 1e-3;  // feet
  return vecLength2d(a - b) < nearness + moved && std::abs(a.z - b.z) < nearness + steepest * moved;
}

bool areAlike(const Outline& a, const Outline& b, double moved) {
  return areNear(a.getMin(), b.getMin(), moved) && areNear(a.getMax(), b.getMax(), moved);
}

// A plan shows no heights.
Outline flatten(const Outline& box) { return {atHeight(box.getMin(), 0), atHeight(box.getMax(), 0)}; }

Trf aslantTo(const Trf& frame) {
  Trf turned;
  turned.setToRotation({1, 2, 3}, 0.7);
  return Trf::concatTrf(turned, frame);
}

}  // namespace

void Portrait::addSolids(const DBView& view, const Element& element, const Trf& toFrame, const std::string& where) {
  for (const ShownBody& body : collectShownBodies(view, element)) {
    const SolidShapePtr& shape = body.geometry->getSolidBody().getShape();
    const auto boxIn = [&](const Trf& frame) {
      return body.geometry->computeOwnOutline(Trf::concatTrf(frame, body.placement));
    };
    Part solid{shape ? volumeOf(*shape).value_or(0) : 0, boxIn(toFrame), boxIn(aslantTo(toFrame))};
    for (const Edge* edge : body.geometry->getAllEdges())
      for (const int end : {0, 1})
        solid.corners.push_back(toFrame.transformPoint(body.placement.transformPoint(edge->getEnd(end))));
    m_parts[nameKind(element, "solids of ", body.category) + where].push_back(std::move(solid));
  }
}

Portrait::Portrait(const ADocument& document, const Trf& frame) {
  Trf toFrame = frame;
  toFrame.invert();
  Trf turned;
  turned.setToRotationAtPoint({}, zAxis, 0.7);
  const Trf toAslant = Trf::concatTrf(turned, toFrame);

  auto& drawn = const_cast<ADocument&>(document);  // views do not change it
  const DBView3d model(&drawn);
  DBViewPlan plan(&drawn, drawn.all<Level>()[0]->getId());
  plan.setViewRange({.topClip = 1004, .cutPlane = 1000});
  for (const auto& [id, element] : document.elements()) {
    if (!isShown(*element)) continue;
    addSolids(model, *element, toFrame);
    const auto graphics = plan.getGRep_Impl(id);
    if (!graphics) continue;
    std::map<ElementId, Part> lines;
    for (const Drawing::Line& line : Drawing(*graphics).lines) {
      if (isArrow(line.category)) continue;
      Part& all = lines[line.category];
      const Owner<GCurve> flat = projectCurveOnToPlane(*line.curve, Plane());
      const double length = flat ? flat->exactLengthSlowlyComputed() : 0;
      all.size += length;
      ++all.numLines;
      if (length > 0)
        all.centre += (atHeight(toFrame.transformPoint(findCentre(*flat)), 0) - all.centre) * (length / all.size);
      all.box.grow(flatten(line.curve->computeOwnOutline(toFrame)));
      all.aslant.grow(flatten(line.curve->computeOwnOutline(toAslant)));
    }
    for (const auto& [category, all] : lines) m_parts[nameKind(*element, "plan lines of ", category)].push_back(all);
  }
}

void Portrait::addCutPlan(const ADocument& document, const Level& level, double cut) {
  DBViewPlan plan(const_cast<ADocument*>(&document), level.getId());  // views do not change it
  plan.setViewRange({.topClip = cut + 4, .cutPlane = cut});
  std::ostringstream where;
  where << " in the plan of " << level.getElevation() << " cut " << cut << " above";
  const Trf toAslant = aslantTo({});
  for (const auto& [id, element] : document.elements()) {
    const auto graphics = isShown(*element) ? plan.getGRep_Impl(id) : nullptr;
    if (!graphics) continue;
    addSolids(plan, *element, {}, where.str());
    const auto add = [&](const char* things, ElementId category, double size, const GNode& thing) {
      m_parts[nameKind(*element, things, category) + where.str()].push_back(
          {size, thing.computeOwnOutline({}), thing.computeOwnOutline(toAslant)});
    };
    const Drawing drawing(*graphics);
    for (const Drawing::Line& line : drawing.lines)
      add("lines of ", line.category, line.curve->exactLengthSlowlyComputed(), *line.curve);
    for (const Drawing::Area& area : drawing.areas) add("areas of ", area.category, areaOf(*area.face), *area.face);
  }
}

void Portrait::addAnnotations(const ADocument& document) {
  for (const auto& [id, element] : document.elements()) {
    const auto* view = document.get<DBView>(element->getOwnerDBViewId());
    const auto graphics = view ? view->getGRep_Impl(id) : nullptr;
    if (!graphics) continue;
    visitPlacedNodes(*graphics, [&](const GNode& node, const Trf& placement) {
      if (node.getVisibleType() == VisibleType::WhileHighlighted) return false;
      const auto* text = as<GText>(&node);
      const auto* curve = as<GCurve>(&node);
      if (text || curve)
        m_parts[std::string(element->getRuntimeClass_()->getClassName()) + (text ? " " + text->text.utf8() : " line")]
            .push_back({text ? text->size : curve->exactLengthSlowlyComputed(), node.computeOwnOutline(placement),
                        node.computeOwnOutline(aslantTo(placement))});
      return true;
    });
  }
}

void Portrait::write(std::ostream& text) const {
  text.precision(8);
  for (const auto& [kind, parts] : m_parts) {
    text << kind << '\n';
    for (const Part& part : parts) {
      text << '\t' << part.size;
      for (const Outline* box : {&part.box, &part.aslant})
        for (const XYZ& corner : {box->getMin(), box->getMax()})
          text << ' ' << corner.x << ' ' << corner.y << ' ' << corner.z;
      text << '\n';
    }
  }
}

Portrait Portrait::read(std::istream& text) {
  Portrait portrait;
  Parts* parts = nullptr;
  for (std::string line; std::getline(text, line);) {
    if (!line.starts_with('\t')) {
      parts = &portrait.m_parts[line];
      continue;
    }
    const char* place = line.c_str();
    const auto number = [&] {
      char* end = nullptr;
      const double value = std::strtod(place, &end);
      place = end;
      return value;
    };
    Part part{.size = number()};
    for (Outline* box : {&part.box, &part.aslant})
      for (int i = 0; i < 2; ++i) {
        const double x = number(), y = number(), z = number();
        box->grow(XYZ(x, y, z));
      }
    if (parts) parts->push_back(part);
  }
  return portrait;
}

// How much the size may change when each point moves by so much: a solid in proportion to its surface, which is no
// larger than that of its box; a line at both ends, and many lines together as random errors add up.
double Portrait::findChange(const Part& part, double moved) {
  if (part.numLines > 0) return 2 * moved * std::sqrt(part.numLines);
  const XYZ size = part.box.getMax() - part.box.getMin();
  return 2 * moved * (size.x * size.y + size.y * size.z + size.z * size.x);
}

// A sweep along a helix is made from polynomials.
bool Portrait::haveEqualSizes(const Part& a, const Part& b, double moved) {
  return std::abs(a.size - b.size) < 1e-4 + 1e-4 * std::abs(a.size) + findChange(a, moved);
}

bool Portrait::areAlike(const Part& a, const Part& b, double moved) {
  const bool haveCentres = a.numLines > 0 && b.numLines > 0;  // those that were written have none
  return haveEqualSizes(a, b, moved) && ::areAlike(a.box, b.box, moved) &&
         ::areAlike(a.aslant, b.aslant, steepest * moved) && (!haveCentres || areNear(a.centre, b.centre, moved));
}

bool Portrait::differAtFeet(const Part& a, const Part& b, double moved) {
  const Outline standing(atHeight(b.box.getMin(), a.box.getMin().z), b.box.getMax());
  return std::abs(a.box.getMin().z - b.box.getMin().z) > moved && ::areAlike(a.box, standing, moved);
}

bool Portrait::differAtTops(const Part& a, const Part& b, double moved) {
  const Outline cut(b.box.getMin(), atHeight(b.box.getMax(), a.box.getMax().z));
  return ::areAlike(a.box, cut, moved);
}

// Where a riser just passes the corner of a carriage, a needle of the next step stands on it.
bool Portrait::differByNeedle(const Part& a, const Part& b, double moved) {
  const auto& [lower, higher] = a.box.getMax().z < b.box.getMax().z ? std::tie(a, b) : std::tie(b, a);
  if (!haveEqualSizes(a, b, moved) || !differAtTops(a, b, moved)) return false;
  Outline needle;
  for (const XYZ& corner : higher.corners)
    if (corner.z > lower.box.getMax().z + moved) needle.grow(corner);
  return !needle.isEmpty() && vecLength2d(needle.getMax() - needle.getMin()) < moved;
}

std::string Portrait::findDifferences(const Portrait& other, double moved, const BorderCases* borderCases) const {
  std::ostringstream faults;
  const auto tell = [&](const Part& part) {
    faults << part.size << " from " << show(part.box.getMin()) << " to " << show(part.box.getMax());
  };
  std::map<std::string, std::pair<Parts, Parts>> pairs;  // those here and there
  for (const auto& [kind, parts] : m_parts) pairs[kind].first = parts;
  for (const auto& [kind, parts] : other.m_parts) pairs[kind].second = parts;
  for (auto& [kind, pair] : pairs) {
    auto& [here, there] = pair;
    const BorderCases* judge = isOfSolids(kind, FamilySymbol::balusterCategory) ? borderCases : nullptr;
    std::erase_if(here, [&](const Part& part) {
      const double slack = borderCases && isOfRailing(kind) ? borderCases->getSlackOfBend(part.box) : 0;
      const auto same = std::ranges::find_if(there, [&](const Part& each) {
        return areAlike(part, each, moved + slack) || (borderCases && differByNeedle(part, each, moved)) ||
               (judge && differAtFeet(part, each, moved) && judge->areOfFoot(part.box, each.box)) ||
               (judge && differAtTops(part, each, moved) && judge->isOfTop(part.box));
      });
      if (same == there.end()) return false;
      there.erase(same);
      return true;
    });
    for (Parts* parts : {&here, &there})
      std::erase_if(*parts, [&](const Part& part) { return judge && judge->isOfNumber(part.box); });
    const auto isOfOpenPath = [&](const Part& part) { return borderCases->isOfOpenPath(part.box); };
    if (borderCases && isOfSolids(kind, StairsCategory::supports.below) && std::ranges::any_of(here, isOfOpenPath) &&
        std::ranges::any_of(there, isOfOpenPath))
      for (Parts* parts : {&here, &there}) std::erase_if(*parts, isOfOpenPath);
    if (here.empty() && there.empty()) continue;
    faults << kind << ": " << here.size() << " are missing and " << there.size() << " are new";
    if (!here.empty()) faults << "; missing is ", tell(here.front());
    if (!there.empty()) {
      const XYZ place = here.empty() ? XYZ() : middleOf(here.front().box);
      faults << "; new is ",
          tell(std::ranges::min(there, {}, [&](const Part& part) { return vecDist(middleOf(part.box), place); }));
    }
    faults << "\n";
  }
  return faults.str();
}
