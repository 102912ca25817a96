#include "designs/SamenessLaws.h"

#include <algorithm>
#include <map>
#include <sstream>

#include "Orbisk/Geometry.h"
#include "TolvaneDB/MoveElements.h"
#include "designs/Building.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "stairs/element/StairsElement.h"

namespace {

// By class and size, since ids may differ.
using Volumes = std::map<std::string, std::vector<double>>;

Volumes volumesOf(const ADocument& document) {
  Volumes volumes;
  for (const auto& [id, element] : document.elements()) {
    const Geometry* geometry = element->getGeometry();
    double volume = 0;
    if (geometry && !geometry->getSolidBody().isEmpty() && geometry->computeVolume(volume) == ErrCode::ok)
      volumes[element->getRuntimeClass_()->getClassName()].push_back(volume);
  }
  for (auto& [name, each] : volumes) std::ranges::sort(each);
  return volumes;
}

// Cubic feet; a sweep along a helix is made from polynomials.
bool areAlike(double a, double b) { return std::abs(a - b) < 1e-4 + 1e-4 * std::abs(a); }

std::string compare(const char* what, const Volumes& wanted, const Volumes& found) {
  std::ostringstream faults;
  for (const auto& [name, volumes] : wanted) {
    const auto others = found.find(name);
    if (others != found.end() && std::ranges::equal(volumes, others->second, areAlike)) continue;
    faults << what << ", the volumes of " << name << " are";
    if (others != found.end())
      for (const double volume : others->second) faults << " " << volume;
    faults << "; here";
    for (const double volume : volumes) faults << " " << volume;
    faults << "\n";
  }
  return faults.str();
}

std::string compareBuilt(const char* what, const Volumes& wanted, const Design& design) {
  try {
    return compare(what, wanted, volumesOf(*build(design)));
  } catch (const RefusedDesign& refusal) {
    return std::string(what) + ", " + refusal.what();
  }
}

std::string compareEdited(const char* what, const Volumes& wanted, ADocument& document,
                          const std::function<void()>& work) {
  try {
    edit(document, what, work);
  } catch (const RefusedDesign& refusal) {
    return refusal.what();
  }
  return compare(what, wanted, volumesOf(document));
}

}  // namespace

std::string findLopsidedness(const Design& design, const ADocument& document) {
  const Volumes wanted = volumesOf(document);
  Design mirrored = design;
  mirrored.place.isMirrored = !design.place.isMirrored;

  const std::unique_ptr<ADocument> moved = ADocument::fromBytes(document.toBytes());
  Trf motion;
  motion.setToRotationAtPoint(design.place.origin, zAxis, 1);
  motion.origin += XYZ(7, -3, 0);
  return compareBuilt("as its mirror image", wanted, mirrored) + compareEdited("moved", wanted, *moved, [&] {
           ElementIdSet picked;
           for (const auto* stairs : moved->all<StairsElement>()) picked.insert(stairs->getId());
           for (const auto* stairs : moved->all<Stairs_Legacy>()) picked.insert(stairs->getId());
           if (transformElements(*moved, picked, motion) != ErrCode::ok) throw RefusedDesign("it cannot be moved");
         });
}

std::string findTracesOfTheWay(const Design& design, const ADocument& document) {
  const Volumes wanted = volumesOf(document);
  std::string faults = compare("loaded", wanted, volumesOf(*ADocument::fromBytes(document.toBytes())));
  if (design.element != Design::Stairs) return faults;

  Design other = design;
  Construction& with = other.construction;
  with.depth *= 1.2;
  with.nosing += 0.03;
  with.treadThickness = with.treadThickness > 0 ? with.treadThickness * 0.8 : 0.1;
  with.supportWidth *= 1.3;
  with.left = with.left ? Construction::None : with.right;
  try {
    const std::unique_ptr<ADocument> edited = build(other);
    return faults + compareEdited("edited", wanted, *edited, [&] { addStairsTypes(*edited, design); });
  } catch (const RefusedDesign&) {
    return faults;  // the other design is no concern of this law
  }
}
