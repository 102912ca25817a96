#include "hard/Invariants.h"

#include "Corvast/MaterialElem.h"
#include "Drumvel/HostObj.h"
#include "Orbisk/Geometry.h"
#include "Pintal/TextElementAttributes.h"
#include "Tarvek/Engine.h"
#include "Tarvek/StoredBytes.h"
#include "Terbin/SiteSurface.h"
#include "Velkin/DBView.h"
#include "Velkin/SketchPlane.h"
#include "fixtures/House.h"
#include "hard/User.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "railing/rail/symbol/ContinuousRailSymbol.h"
#include "railing/symbol/BaseRailingSym.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/solid/StairsTriserSymbol.h"
#include "stairs/support/StairsSupport.h"

namespace {

template <class... Classes>
bool isOneOf(const Element& element) {
  return (as<Classes>(&element) || ...);
}

const Geometry* solidOf(const Element& element) {
  const Geometry* geometry = element.getGeometry();
  return geometry && !geometry->getSolidBody().isEmpty() ? geometry : nullptr;
}

// The kernel keeps notes of its own in a shape, which change when others use it. The data of its faces stay.
void dropShapes(StoredValue& value) {
  if (auto* list = std::get_if<StoredValue::List>(&value.data))
    for (StoredValue& item : *list) dropShapes(item);
  static const StoredName shape("m_shape");
  if (auto* object = std::get_if<StoredObject>(&value.data))
    for (StoredPart& part : object->parts)
      for (StoredField& field : part.fields) field.name == shape ? void(field.value = {}) : dropShapes(field.value);
}

// The path to the first field in which they differ.
std::optional<std::string> findDifferingField(const StoredValue& a, const StoredValue& b, double tolerance) {
  if (toBytes(a) == toBytes(b)) return {};
  if (a.data.index() != b.data.index()) return "";
  if (const auto* list = std::get_if<StoredValue::List>(&a.data); list && list->size() == b.list().size()) {
    for (std::size_t i = 0; i < list->size(); ++i)
      if (const auto path = findDifferingField((*list)[i], b.list()[i], tolerance)) return path;
    return {};
  }
  if (const auto* object = std::get_if<StoredObject>(&a.data); object && object->className == b.object().className) {
    for (std::size_t i = 0; i < object->parts.size(); ++i)
      for (std::size_t j = 0; j < object->parts[i].fields.size(); ++j) {
        const auto& [name, value] = object->parts[i].fields[j];
        if (const auto path = findDifferingField(value, b.object().parts[i].fields[j].value, tolerance))
          return " " + object->className.text() + "." + name.text() + *path;
      }
    return {};
  }
  if (!std::holds_alternative<double>(a.data)) return "";
  if (std::abs(a.real() - b.real()) < tolerance) return {};
  return AString::format(" by %g", a.real() - b.real()).utf8();
}

}  // namespace

double Inspector::volumeOf(const Element& element) {
  const Geometry* solid = solidOf(element);
  if (!solid) return 0;
  const auto [known, isNew] = m_volumes.try_emplace(solid->getSolidBody().getShape());
  if (isNew) solid->computeVolume(known->second);
  return known->second;
}

Inspector::State Inspector::stateOf(const ADocument& document, bool stairsOnly) {
  State state{.stairsOnly = stairsOnly};
  for (const auto& [id, element] : document.elements()) {
    if (stairsOnly && !isOneOf<StairsElement, StairsRunAndLanding, StairsSupport, StairsTriserSymbol>(*element))
      continue;
    StoredValue stored{storeObject(*element)};
    dropShapes(stored);
    state.elements[id] = {nameOf(*element), toBytes(stored), volumeOf(*element)};
  }
  return state;
}

void Inspector::requireState(const ADocument& document, const State& expected, const std::string& otherwise,
                             double tolerance) {
  const State state = stateOf(document, expected.stairsOnly);
  std::string differences;
  for (const auto& [id, wanted] : expected.elements) {
    const auto found = state.elements.find(id);
    if (found == state.elements.end()) {
      differences += wanted.name + " is gone\n";
      continue;
    }
    const auto& [name, stored, volume] = found->second;
    const auto field = stored == wanted.stored
                           ? std::nullopt
                           : findDifferingField(fromBytes(stored), fromBytes(wanted.stored), tolerance);
    if (field)
      differences += name + " differs in" + *field + "\n";
    else if (std::abs(volume - wanted.volume) > 1e-5 * (1 + std::abs(volume)))
      differences +=
          name + " has the volume " + std::to_string(volume) + " for " + std::to_string(wanted.volume) + "\n";
  }
  for (const auto& [id, element] : state.elements)
    if (!expected.elements.contains(id)) differences += element.name + " is new\n";
  require(differences.empty(), otherwise + ": " + differences);
}

void Inspector::requireSound(const ADocument& document) {
  if (std::string faults = findFaults(document); !faults.empty()) {
    for (const StairsElement* stairs : document.all<StairsElement>())
      faults += "-- " + nameOf(*stairs) + ": " + describe(*stairs);
    throw Fault(faults);
  }
  for (const auto& [id, element] : document.elements()) {
    const Geometry* solid = solidOf(*element);
    const double volume = volumeOf(*element);
    if (solid && m_closed.emplace(solid->getFaces().size(), volume).second)
      require(volume > 0 && solid->validate(), nameOf(*element) + " has a solid that is not closed");
  }
}

void requireAtRest(ADocument& document) {
  document.regenerate();
  const auto& trace = document.regeneration().trace();
  require(trace.rounds == 0, "a second regeneration runs\n" + trace.toText());
}

void requireOrderlyRegeneration(const std::vector<DebugWarning>& warnings) {
  for (const DebugWarning& warning : warnings)
    require(warning.file.find("TolvaneDB/Regen") == std::string::npos, warning.message.utf8());
}

void requireNothingLeftBehind(ADocument& document) {
  Transaction transaction(&document, "clear");
  ElementIdSet built;
  for (const auto& [id, element] : document.elements())
    if (isOneOf<StairsElement, MultistoryStairs, Stairs_Legacy, BaseRailing, HostObj, SiteSurface>(*element))
      built.insert(id);
  document.deleteElementsAndChildren(built);
  require(transaction.commit() == TransactionStatus::Committed, "deleting everything is refused");
  for (const auto& [id, element] : document.elements()) {
    const bool isSymbol = isOneOf<StairsTriserSymbol, StairsSym_Legacy, BaseRailingSym, ContinuousRailSymbol>(*element);
    const auto* plane = as<SketchPlane>(element.get());
    const bool isPlaneOfLevel = plane && as<Level>(plane->getRefElem_()) && !plane->getSketchId_().isValid();
    require(isPlaneOfLevel || (!isSymbol && isOneOf<ElementType, Level, DBView, MaterialElem, FontElem>(*element)),
            nameOf(*element) + " is left behind");
  }
}
