/*
 * Finds or makes the symbol that balusters of about the same shape share, and clears away those no
 * longer needed. The records are kept with the used ones in front of the unused, and the search
 * relies on that order. cleanUsedMarkInParams has to run before a generation asks for variants,
 * and deleteUnusedBalusters after it, as it removes whatever was not marked in between.
 */
#include "railing/baluster/BalusterVariants.h"

#include "Lumora/GInstance.h"
#include "Sorvik/FamilyInstance.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/RegenStep.h"
#include "railing/symbol/BaseRailingSym.h"

RUNTIME_CLASS_IMPL(paramsAndId, 1, makeADDEntry("m_botAngle", &Self::m_botAngle),
                   makeADDEntry("m_famSymId", &Self::m_famSymId), makeADDEntry("m_height", &Self::m_height),
                   makeADDEntry("m_instId", &Self::m_instId), makeADDEntry("m_slopeAngle", &Self::m_slopeAngle),
                   makeADDEntry("m_symId", &Self::m_symId), makeADDEntry("m_topAngle", &Self::m_topAngle),
                   makeADDEntry("m_deleted", &Self::m_deleted))

double BalusterShape::inSteps(double value) {
  // A step is about 0.00000006, so a third becomes 5592405 / 16777216, while 0.5 stays exact.
  constexpr double numSteps = 1 << 24;
  return std::round(value * numSteps) / numSteps;
}

namespace {
// Likeness does not carry over: heights that each differ by just under the tolerance from a third
// may not be alike. So which record is met first matters.
bool looksAlike(const BalusterShape& a, const BalusterShape& b) {
  constexpr double halfADegree = pi / 360;
  return std::abs(a.height - b.height) < vertexTolerance && std::abs(a.topAngle - b.topAngle) < halfADegree &&
         std::abs(a.bottomAngle - b.bottomAngle) < halfADegree && std::abs(a.slopeAngle - b.slopeAngle) < halfADegree;
}

// Null when the id names no family symbol.
FamilyInstance* addDrivingInstance(const BaseRailingSym& owner, ElementId family, const BalusterShape& shape) {
  ADocument* document = owner.getDocument();
  Owner<FamilyInstance> created = FamilyInstance::create(document, {}, family);
  if (!created) return nullptr;
  created->setOwnerElemId(owner.getId());
  // The document owns the instance from here on, so it is fetched again by its id. Its owner was
  // set before, which deleteUnusedBalusters checks.
  auto* instance = document->get<FamilyInstance>(document->addElement(std::move(created)));
  if (!instance) return nullptr;
  instance->setInvisible(true);
  for (const auto& [parameter, value] : {std::pair(FamilyInstance::heightParameter, shape.height),
                                         {FamilyInstance::topAngleParameter, shape.topAngle},
                                         {FamilyInstance::bottomAngleParameter, shape.bottomAngle},
                                         {FamilyInstance::slopeAngleParameter, shape.slopeAngle}})
    instance->setParameterValue(parameter, DoubleParameterValue(value));
  // Only after all four parameters are set, since the caller then reads the computed symbol.
  instance->makeSymbolConsistent(document);
  constexpr int drivesTransientSymbol = 1458;
  if (owner.isTransient() && !instance->isTransient())
    document->postAfterExecutionCallback(makeOwner<TouchAtomCallback>(drivesTransientSymbol, instance->getId()));
  return instance;
}
}  // namespace

// What the former generation was like must not show: its variants serve only balusters of precisely their shape.
ElementId BaseRailingSym::getNewBalusterSymId(ElementId family, const BalusterShape& exactShape,
                                              Arr<paramsAndId>& records) const {
  const BalusterShape shape = exactShape.inSteps();
  // Everything before this belongs to the running generation. The iterator is used again for the
  // insertion, so nothing in between may change the records.
  const auto former = std::ranges::find_if_not(records, &paramsAndId::isUsed);
  const auto serves = [&](const paramsAndId& record) {
    return record.m_famSymId == family && looksAlike(record.getShape(), shape);
  };
  const auto servesAgain = [&](const paramsAndId& record) {
    // A record of a left-out shape keeps the wider tolerance, so that a slight change does not
    // bring the baluster back.
    if (record.m_deleted) return serves(record);
    return record.m_famSymId == family && record.m_symId.isValid() && record.getShape().inSteps() == shape;
  };
  // Runs from the newest used record back to the oldest.
  if (const auto found = std::find_if(std::reverse_iterator(former), records.rend(), serves); found != records.rend())
    return found->m_deleted ? invalidElementId : found->m_symId;
  if (const auto like = std::find_if(former, records.end(), servesAgain); like != records.end()) {
    like->isUsed = true;
    // Moves the match to the end of the used ones and keeps the others in order: with U1 U2 a b c,
    // a match on c gives U1 U2 c a b, and former then points at c.
    std::rotate(former, like, like + 1);
    return former->m_deleted ? invalidElementId : former->m_symId;
  }

  const FamilyInstance* instance = addDrivingInstance(*this, family, shape);
  if (!instance) return invalidElementId;
  paramsAndId record;
  record.isUsed = true;
  record.m_famSymId = family;
  record.m_height = shape.height;
  record.m_topAngle = shape.topAngle;
  record.m_botAngle = shape.bottomAngle;
  record.m_slopeAngle = shape.slopeAngle;
  record.m_instId = instance->getId();
  record.m_symId = instance->getComputedSymbolId();
  records.insert(former, record);
  return record.m_symId;
}

void BaseRailingSym::cleanUsedMarkInParams() {
  for (paramsAndId& record : m_paramsAndIds) record.isUsed = false;
}

// A stored record may name any element: only an instance that this symbol owns is deleted.
void BaseRailingSym::deleteUnusedBalusters() {
  ElementIdSet unused;
  for (const paramsAndId& record : m_paramsAndIds)
    if (const Element* instance = record.isUsed ? nullptr : getOther<FamilyInstance>(record.m_instId))
      if (instance->getOwnerElemId() == getId()) unused.insert(record.m_instId);
  // Left-out shapes go too if no baluster asked for them. The ids to delete were collected before,
  // as they are lost with the records.
  std::erase_if(getBalusterParamsAndIdsForWrite(), [](const paramsAndId& record) { return !record.isUsed; });
  if (!unused.empty()) getDocument()->deleteElementsDeferred(unused);
}
