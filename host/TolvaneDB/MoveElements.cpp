#include "TolvaneDB/MoveElements.h"

#include "Lumora/Pick.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/Transaction.h"

bool MoveHelper::shouldSuppressGenTrf(Element& element, const Pick* pick, const MovePickPredicate& selection) {
  return element.getMoveHelper()->shouldSuppressGenTrfImpl(pick, selection);
}

Err MoveHelper::genericTrf(Element& element, const Pick* pick, const MovePickPredicate& selection, const TrfInfo& info,
                           Arr<Atom>* atoms) {
  return element.getMoveHelper()->genericTrfImpl(pick, selection, info, atoms);
}

namespace {

ElementIdSet withAllThatMustMove(const ADocument& document, const ElementIdSet& picked) {
  ElementIdSet all;
  std::vector<ElementId> open(picked.begin(), picked.end());
  while (!open.empty()) {
    const ElementId id = open.back();
    open.pop_back();
    Element* element = document.getElement(id);
    if (!element || !all.insert(id).second) continue;
    ElementIdSet more;
    element->getMoveHelper()->expandMovePick(nullptr, more);
    open.insert(open.end(), more.begin(), more.end());
  }
  return all;
}

bool mayBeTransformed(Element& element, const PickPredicate& selection, bool isShift) {
  const MoveHelper& helper = *element.getMoveHelper();
  const Pick pick(element.getId());
  return helper.canMovePickImpl(pick, selection, nullptr) &&
         (isShift || helper.canRotatePick(pick, selection, nullptr, element.getDocument()));
}

bool isRigid(const Trf& trf) {
  return trf.isConformal() && doublesAlmostEqual(vecLength(trf.x), 1) && std::isfinite(vecLength(trf.origin));
}

}  // namespace

Err transformElements(ADocument& document, const ElementIdSet& picked, const Trf& trf) {
  if (!isRigid(trf)) return ErrCode::badArgument;
  const ElementIdSet ids = withAllThatMustMove(document, picked);
  const PickPredicate selection(ids);
  std::vector<ElementId> moving;
  for (ElementId id : ids) {
    Element& element = *document.getElement(id);
    if (!mayBeTransformed(element, selection, trf.isTranslation())) return ErrCode::failed;
    if (!MoveHelper::shouldSuppressGenTrf(element, nullptr, selection)) moving.push_back(id);
  }

  SubTransaction edit(&document);
  if (edit.start() != TransactionStatus::Started) return ErrCode::failed;
  const TrfInfo info(trf);
  for (ElementId id : moving) {
    Element* element = document.getElement(id);
    if (!element) continue;
    Arr<Atom> dependsOn;
    if (const Err err = MoveHelper::genericTrf(*element, nullptr, selection, info, &dependsOn)) return err;
    if (const Err err = MoveHelper::genericTrf(*element, nullptr, selection, info, nullptr)) return err;
  }
  if (const Err err = document.regenerate("transformElements")) return err;
  edit.commit();
  return ErrCode::ok;
}
