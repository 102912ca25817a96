#include "stairs/solid/JoinedGeometry.h"

#include "Drumvel/CleanPairGStep.h"
#include "Orbisk/CoincidentFaces.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/RegenStep.h"
#include "curves/CurveHistTypes.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/solid/StairsCompMonolithicSupportGStep.h"
#include "stairs/solid/StairsTriserSymbol.h"

// -- The solid of a stairs

RUNTIME_CLASS_IMPL(StairsCopyGeomGStep, 0)

void DLLAccess_AscendraDBImpl::ensureStairsCopyGeomGStep(Element* element) {
  if (!element) return warn("Expect a valid pointer to element.");
  if (!hasStairsCopyGeomGStep(element)) StairsCopyGeomGStep::addToStairs(element);
}

void StairsCopyGeomGStep::addToStairs(Element* element) {
  if (!element) return warn("Expect a valid pointer to Element.");
  if (!as<StairsElement>(element)) return warn("Expect a valid pointer to StairsElement.");
  element->getGeomStepsForWrite().addGStep(makeOwner<StairsCopyGeomGStep>());
}

const StairsCopyGeomGStep* StairsCopyGeomGStep::findOnElement(const Element* element) {
  if (!element) return warnAnd("Expect a valid pointer to Element.", nullptr);
  const StairsCopyGeomGStep* found = nullptr;
  for (const GeomStep* step : element->getGeomSteps().getGList(GeomStepType::SolidBase))
    if (const auto* copyStep = as<StairsCopyGeomGStep>(step); copyStep && std::exchange(found, copyStep))
      return warnAnd("Expect one or zero StairsCopyGeomGStep.", nullptr);
  return found;
}

void StairsCopyGeomGStep::getParents(Arr<Atom>& parents) const {
  const auto* stairs = as<StairsElement>(getElement());
  if (!stairs) return warn("Missing stairs element in StairsCopyGeomGStep");
  parents.append(Atom(AtomKind::groupMembers, stairs->getId()));
  for (ElementId id : stairs->getStairsRunsAndLandings())
    if (const Element* component = getOtherElement(id))
      parents.append(
          Atom(AtomKind::geomStep, id, component->getGeomSteps().lastBRepGStepFromType(GeomStepType::TrimByPlane)));
}

Err StairsCopyGeomGStep::regen(Element* element) {
  constexpr int floorCutsPerComponent = 256;
  const auto warn = [](const char* text) { return warnAnd(text, ErrCode::ok); };
  auto* stairs = as<StairsElement>(element);
  if (!stairs) return warn("Missing stairs element in StairsCopyGeomGStep");
  Geometry* target = stairs->getGeometryForWrite();
  if (!target) return warn("Can not find the stairs geometry.");
  const bool hasNotches = stairs->getStairsType() && stairs->getStairsType()->createNotch_();

  for (ElementId id : stairs->getStairsRunsAndLandings()) {
    const auto* component = as<StairsRunAndLanding>(getOtherElement(id));
    int index = -1;
    if (!component) {
      warn("Get run and landing returns something other than run or landing.");
    } else if (!component->getGeometry()) {
      warn("Expect a valid pointer to Geomery.");
    } else if (stairs->getComponentIndex(id, &index) != ErrCode::ok) {
      warn("Failed to look up an index for a component.");
    } else {
      Owner<Geometry> body = component->getGeometry()->copy(this, 0, index);
      updateForCurve(nullptr, {CurveHistType::componentSolid, index});
      target->transferContent(*body);
      const auto* run = hasNotches ? as<StairsRun>(component) : nullptr;
      for (int i = 0; run && i < run->getGeoms2CutFloor().count(); ++i)
        if (const Geometry* room = run->getGeoms2CutFloor()[static_cast<std::size_t>(i)].get())
          booleanSolidsAbsorbSecondOperand(*target, *room->copy(this, 0, index * floorCutsPerComponent + i),
                                           BooleanKind::Union);
    }
  }
  return ErrCode::ok;
}

// -- Clean pairs

namespace {

constexpr const char* missingStairsTypeText = "Missing stairs type in KBZ_StairsJoinGeomGStep";

void setCleanPair(Element& element, ElementId other, bool isWanted) {
  if (isWanted)
    CleanPairGStep::addCleanPairStep(&element, other);
  else
    CleanPairGStep::removeCleanPairStep(&element, other);
}

void updateCleanPairs(StairsRunAndLanding& component, const StairsRunAndLanding& peer, bool isCastInPlace) {
  const auto isEmpty = [](const Element& of) { return !of.getGeometry() || of.getGeometry()->geomIsEmpty(); };
  const bool isPaired = CleanPairGStep::findCleanPairStep(&component, peer.getId());
  if (isCastInPlace && !isPaired && (isEmpty(component) || isEmpty(peer))) return;
  setCleanPair(component, peer.getId(), isCastInPlace);
  Element* symbol = component.getOtherElement(component.getTriserSymId());
  if (!symbol) return warn("Invalid component detected.");
  setCleanPair(*symbol, peer.getTriserSymId(),
               isCastInPlace && component.isRun() != peer.isRun() &&
                   StairsRunAndLandingUtils::canJoinTriserBetweenElem(&component, &peer));
}

class KBZ_StairsHideSharedGeomCB : public AfterExecutionCallback {
 public:
  explicit KBZ_StairsHideSharedGeomCB(ElementId stairsId) : m_stairsId(stairsId) {}

  Err run(ADocument* document) override {
    const auto warn = [](Err result, const char* text) { return warnAnd(text, result); };
    if (!document) return warn(ErrCode::failed, "Where is the document?");
    const auto* stairs = document->get<StairsElement>(m_stairsId);
    if (!stairs) return warn(ErrCode::failed, "Where is the stairs?");
    const StairsType* type = stairs->getStairsType();
    if (!type) return warn(ErrCode::failed, missingStairsTypeText);
    if (!document->get<StairsRunType>(type->getRunTypeId()))
      return warn(ErrCode::failed, "Missing run type in KBZ_StairsJoinGeomGStep");
    if (!document->get<StairsLandingType>(type->getLandingTypeId()))
      return warn(ErrCode::ok, "Missing landing type in KBZ_StairsJoinGeomGStep");

    const bool isCastInPlace = type->getConstructionMethod() == StairsConstructionMethod::CastInPlace;
    const Arr<ElementId> partners = isCastInPlace ? getStairsCleanPairPartners(*stairs) : Arr<ElementId>();
    for (ElementId id : stairs->getStairsRunsAndLandings()) {
      auto* component = document->get<StairsRunAndLanding>(id);
      if (!component) return warn(ErrCode::failed, "Invalid component detected.");
      for (ElementId partner : partners) CleanPairGStep::addCleanPairStep(component, partner);
      for (const StairsLogicJoin& join : component->getConnections()) {
        if (const auto* peer = document->get<StairsRunAndLanding>(join.getPeerElementId()))
          updateCleanPairs(*component, *peer, isCastInPlace);
        else
          warn(ErrCode::ok, "Invalid component detected.");
      }
    }
    return ErrCode::ok;
  }

 private:
  ElementId m_stairsId;
};

}  // namespace

// Steps only change values, so a callback adds and removes the pairs.
class StairsHideSharedRegenGStep : public RegenStep {
  RUNTIME_CLASS(StairsHideSharedRegenGStep, RegenStep)
 public:
  explicit StairsHideSharedRegenGStep(ElementId stairsId) : RegenStep(Atom(StairsAtom::sharedFaces, stairsId)) {}

  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    const auto* stairs = as<StairsElement>(access.getElement(getAtom().id));
    if (!stairs) return warnAnd("Where is the stairs?");
    if (!stairs->getStairsType()) return warnAnd(missingStairsTypeText, ErrCode::ok);
    if (parents)
      appendParents(*stairs, *parents);
    else
      access.getDocument()->postAfterExecutionCallback(makeOwner<KBZ_StairsHideSharedGeomCB>(stairs->getId()));
    return ErrCode::ok;
  }

 private:
  static void appendParents(const StairsElement& stairs, Arr<Atom>& parents) {
    const StairsType& type = *stairs.getStairsType();
    const std::pair<ElementId, std::int64_t> parameters[] = {
        {type.getId(), StairsTypeParameter::unjoinedEndCutStyle},
        {type.getRunTypeId(), RunTypeParameter::hasRiser},
        {type.getRunTypeId(), RunTypeParameter::riserToTreadConnection},
        {type.getLandingTypeId(), TreadParameter::hasTread},
        {type.getLandingTypeId(), LandingTypeParameter::sameTreadAsRun}};
    for (const auto& [id, parameter] : parameters)
      if (id.isValid()) parents.append(Atom(AtomKind::parameter, id, parameter));

    for (ElementId id : stairs.getStairsRunsAndLandings()) {
      const auto* component = stairs.getOther<StairsRunAndLanding>(id);
      if (!component) {
        warn("Missing stairs component in StairsHideSharedGeomGStep");
        continue;
      }
      if (const GeomStep* body = component->getBaseGStep())
        parents.append(Atom(AtomKind::geomStep, id, body->getNumber()));
      if (component->getTriserSymId().isValid())
        parents.append(Atom(AtomKind::allOfElement, component->getTriserSymId(), 2));
    }
  }
};

RUNTIME_CLASS_IMPL(StairsHideSharedRegenGStep, 0)

Owner<RegenStep> createStairsHideSharedRegenGStep(ElementId stairsId) {
  return makeOwner<StairsHideSharedRegenGStep>(stairsId);
}

Arr<ElementId> getStairsCleanPairPartners(const Element& element) {
  Arr<const CleanPairGStep*> steps;
  CleanPairGStep::getAllCleanPairSteps(&element, steps);
  Arr<ElementId> partners;
  for (const CleanPairGStep* step : steps)
    if (element.getOtherElement(step->getWithId())) partners.insertAt(0, step->getWithId());
  return partners;
}

void findCleanPairIndexPairs(const Element* any, const Arr<ElementId>& ids, Arr<std::pair<int, int>>* pairs) {
  for (int i = 0; any && pairs && i < ids.count(); ++i) {
    const Element* element = any->getOtherElement(ids[static_cast<std::size_t>(i)]);
    if (!as<StairsRunAndLanding>(element) && !as<StairsTriserSymbol>(element)) continue;
    for (ElementId partner : getStairsCleanPairPartners(*element))
      if (const auto at = std::ranges::find(ids, partner); at != ids.end())
        pairs->append({i, static_cast<int>(at - ids.begin())});
  }
}

Err convertCoincidentFaceSegmentsToEdges(GeomGenerator* generator, Geometry& a, Geometry& b) {
  a.setGeomGenerator(generator);
  b.setGeomGenerator(nullptr);
  const auto areApart = [](const Outline& p, const Outline& q) {
    const XYZ above = q.getMin() - p.getMax(), below = p.getMin() - q.getMax();
    return std::max({above.x, above.y, above.z, below.x, below.y, below.z}) > vertexTolerance;
  };
  const std::vector<Face*> facesOfB = b.getFaces();
  std::vector<Outline> boxes;
  for (const Face* face : facesOfB) boxes.push_back(face->computeBBox());
  for (const Face* first : a.getFaces()) {
    const Outline box = first->computeBBox();
    for (std::size_t i = 0; i < facesOfB.size(); ++i) {
      bool sameSense = false;
      if (areApart(box, boxes[i]) || !facesAreCoincident(*first, *facesOfB[i], &sameSense)) continue;
      if (const Err err = convertOverlappingSegmentsToEdges(a, *first, b, *facesOfB[i], !sameSense)) return err;
    }
  }
  return ErrCode::ok;
}
