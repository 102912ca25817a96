#include "designs/Portrait.h"

#include <algorithm>
#include <sstream>

#include "TolvaneDB/ADocument.h"
#include "Velkin/DBView3d.h"
#include "Velkin/Level.h"
#include "designs/ShownBodies.h"
#include "fixtures/Drawings.h"
#include "fixtures/Loops.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/ContinuousRail.h"
#include "stairs/element/StairsElement.h"

namespace {

bool isShown(const Element& element) {
  return as<StairsElement>(&element) || as<Stairs_Legacy>(&element) || as<BaseRailing>(&element) ||
         as<ContinuousRail>(&element);
}

// An arrow of an older stairs ends at the mark, which slants to the same side in a mirror image.
bool isArrow(ElementId category) {
  constexpr ElementId goingUp{-2000130}, goingDown{-2000131};
  return category == goingUp || category == goingDown;
}

std::string nameKind(const Element& element, const char* things, ElementId category) {
  return std::string(things) + element.getRuntimeClass_()->getClassName() + " in category " +
         std::to_string(category.asInteger64());
}

XYZ middleOf(const Outline& box) { return (box.getMin() + box.getMax()) / 2; }

bool areAlike(const Outline& a, const Outline& b, double moved) {
  const double nearness = 1e-3 + moved;  // feet
  return vecDist(a.getMin(), b.getMin()) < nearness && vecDist(a.getMax(), b.getMax()) < nearness;
}

}  // namespace

Portrait::Portrait(const ADocument& document, const Trf& frame) {
  Trf toFrame = frame, toAslant;
  toFrame.invert();
  toAslant.setToRotation({1, 2, 3}, 0.7);
  toAslant = Trf::concatTrf(toAslant, toFrame);

  auto& drawn = const_cast<ADocument&>(document);  // views do not change it
  const DBView3d model(&drawn);
  DBViewPlan plan(&drawn, drawn.all<Level>()[0]->getId());
  plan.setViewRange({.topClip = 1004, .cutPlane = 1000});
  for (const auto& [id, element] : document.elements()) {
    if (!isShown(*element)) continue;
    for (const ShownBody& body : collectShownBodies(model, *element)) {
      const SolidShapePtr& shape = body.geometry->getSolidBody().getShape();
      const auto boxIn = [&](const Trf& other) {
        return body.geometry->computeOwnOutline(Trf::concatTrf(other, body.placement));
      };
      m_parts[nameKind(*element, "solids of ", body.category)].push_back(
          {shape ? volumeOf(*shape).value_or(0) : 0, boxIn(toFrame), boxIn(toAslant)});
    }
    const auto graphics = plan.getGRep_Impl(id);
    if (!graphics) continue;
    std::map<ElementId, Part> lines;
    for (const Drawing::Line& line : Drawing(*graphics).lines) {
      if (isArrow(line.category)) continue;
      Part& all = lines[line.category];
      all.size += line.curve->exactLengthSlowlyComputed();
      ++all.numLines;
      all.box.grow(line.curve->computeOwnOutline(toFrame));
      all.aslant.grow(line.curve->computeOwnOutline(toAslant));
    }
    for (const auto& [category, all] : lines) m_parts[nameKind(*element, "plan lines of ", category)].push_back(all);
  }
}

// How much the size may change when each point moves by so much: a solid in proportion to its surface, which is no
// larger than that of its box; a line at both ends, and many lines together as random errors add up.
double Portrait::findChange(const Part& part, double moved) {
  if (part.numLines > 0) return 2 * moved * std::sqrt(part.numLines);
  const XYZ size = part.box.getMax() - part.box.getMin();
  return 2 * moved * (size.x * size.y + size.y * size.z + size.z * size.x);
}

// A sweep along a helix is made from polynomials.
bool Portrait::areAlike(const Part& a, const Part& b, double moved) {
  return std::abs(a.size - b.size) < 1e-4 + 1e-4 * std::abs(a.size) + findChange(a, moved) &&
         ::areAlike(a.box, b.box, moved) && ::areAlike(a.aslant, b.aslant, moved);
}

std::string Portrait::findDifferences(const Portrait& other, double moved) const {
  std::ostringstream faults;
  const auto tell = [&](const Part& part) {
    faults << part.size << " from " << show(part.box.getMin()) << " to " << show(part.box.getMax());
  };
  std::map<std::string, std::pair<Parts, Parts>> pairs;  // those here and there
  for (const auto& [kind, parts] : m_parts) pairs[kind].first = parts;
  for (const auto& [kind, parts] : other.m_parts) pairs[kind].second = parts;
  for (auto& [kind, pair] : pairs) {
    auto& [here, there] = pair;
    std::erase_if(here, [&](const Part& part) {
      const auto same = std::ranges::find_if(there, [&](const Part& each) { return areAlike(part, each, moved); });
      if (same == there.end()) return false;
      there.erase(same);
      return true;
    });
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
