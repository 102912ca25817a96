#pragma once
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Dependents.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/RegenHelper.h"
#include "Velkin/LinkInstance.h"
#include "frame/Warn.h"
#include "stairs/drawing/PlanCut.h"

// What stairs paths and number systems share: each belongs to a view and annotates one element, which `getHost` names.

template <class Annotation>
Annotation* addAnnotation(ADocument& document, Owner<Annotation> annotation, const char* refusal) {
  Annotation* const added = annotation.get();
  if (!document.addElement_impl(std::move(annotation))) return warnAnd<Annotation*>(refusal, nullptr);
  document.addDetermStepsToRegen(added);
  return added;
}

// In all views, by ascending id.
template <class Annotation, auto getHost>
Arr<Annotation*> findAnnotationsOf(const ADocument& document, const HostOrLinkElementId& host) {
  Arr<Annotation*> found;
  for (ElementId id : document.dependents().findCandidates(host.id))
    if (auto* annotation = document.get<Annotation>(id); annotation && (annotation->*getHost)() == host)
      found.append(annotation);
  return found;
}

// What a primary view holds shows in the views that depend on it.
inline bool annotatesView(const Element& annotation, ElementId viewId) {
  const auto* view = annotation.getOther<DBView>(viewId);
  const ElementId owner = annotation.getOwnerDBViewId();
  return view && owner.isValid() && (owner == viewId || owner == view->getPrimaryViewId());
}

// A plan leaves out what lies above its cut or below its depth.
inline bool liesInRangeOf(const DBView& view, const HostOrLinkElementId& id) {
  const Element* element = getElementFromCorrectDocument(view.getDocAccess(), id);
  const std::shared_ptr<const DBView> seenFrom = getDBViewForElement(id, view);
  const auto* plan = as<DBViewPlan>(seenFrom.get());
  return element && (!plan || findPlanCut(*plan, *element).condition != ViewCondition::NotShown);
}

template <class Annotation, auto getHost>
class AnnotationRegenHelper : public RegenHelper {
 public:
  using RegenHelper::RegenHelper;
  void addAppearanceParents(Arr<Atom>& atoms) const override {
    if (const ElementId id = (static_cast<Annotation*>(getElement())->*getHost)().id; id.isValid())
      atoms.append({AtomKind::appearance, id});
  }
};

// An annotation that is pasted without its element looks for another.
template <class Annotation, auto getHost>
class AnnotationPasteHelper : public PasteHelper {
 public:
  using PasteHelper::PasteHelper;
  void addDummyParents(ElementIdSet* parents) const override {
    if (const ElementId id = (getAnnotation().*getHost)().id; parents && id.isValid()) parents->insert(id);
  }

 protected:
  Annotation& getAnnotation() const { return static_cast<Annotation&>(*getElement()); }
  std::optional<HostOrLinkElementId> findReplacement(const HostOrLinkElementId& old, const ElementIdSet& dummies,
                                                     const FindNewHostArgs* args) const {
    const ElementId* id = args && dummies.contains(old.id) ? args->newIds.lookup(old.id) : nullptr;
    if (!id || !getElement()->getOtherElement(*id)) return std::nullopt;
    return HostOrLinkElementId(*id, old.getForeignId());
  }
  // A copy that found no other element would lie on its original.
  Err refuseIfDoubled(const auto& isAlike) const {
    const Annotation& copy = getAnnotation();
    for (const Annotation* other : findAnnotationsOf<Annotation, getHost>(*copy.getDocument(), (copy.*getHost)()))
      if (other != &copy && annotatesView(*other, copy.getOwnerDBViewId()) && isAlike(*other)) return ErrCode::failed;
    return ErrCode::ok;
  }
};
