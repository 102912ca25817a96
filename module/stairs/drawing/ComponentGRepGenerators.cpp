// What runs, landings and supports draw for themselves.
#include "Lumora/GRep.h"
#include "Lumora/GVisitor.h"
#include "Orbisk/Geometry.h"
#include "curves/CurveLoopRange.h"
#include "frame/Categories.h"
#include "stairs/drawing/StairsGRepGenerator.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/reference/ReferenceGeometry.h"

using namespace StairsGRepUtils;

namespace {

// Nothing snaps to it any more.
void makeNonreferenceable(GNode& graphics) {
  constexpr int faceKind = 15, curveKind = 27;
  // The edges of a face are sent to the visitor by hand and the sub nodes are walked on from here,
  // so that the flag is also cleared further down and not just on the node itself.
  const auto clear = [](GVisitor& visitor, GNode& node) {
    node.setFlag(ReferenceFlag::reference, false);
    if (auto* face = as<Face>(&node); face && face->getFirstLoopForWrite())
      for (Owner<GCurve>& edge : face->getFirstLoopForWrite()->getCurveArray()) visitor.visit(*edge);
    visitor.visitSubNodes(node);
  };
  // The lambda captures nothing, so one map can serve every call.
  static const GVisitorActionMap actions{{faceKind, clear}, {curveKind, clear}};
  GVisitor(actions).visit(graphics);
}

// As it stands, that of a support.
class StairsComponentGRepGenerator : public StairsGRepGeneratorBase {
 public:
  StairsComponentGRepGenerator(const StairsCompGeomInfo& component, const DBView& view)
      : StairsGRepGeneratorBase(view, component.getStairsId()), m_component(component) {}

 protected:
  Owner<GRep> generatePlanGRep() const override {
    // The copy is changed below, so the component's own graphics are not touched. A component
    // without graphics draws nothing in plan.
    Owner<GRep> copy = m_component.getGRep() ? GCopyTrfVisitor().exec(*m_component.getGRep()) : nullptr;
    if (!copy) return nullptr;
    copy->setVisibleType(isStairsBeingEdited() ? VisibleType::Shown : VisibleType::WhileHighlighted);
    if (!isStairsBeingEdited() && !DebugModes::Stairs_AllowRunSnappingToEverything.isOn()) makeNonreferenceable(*copy);
    return copy;
  }

  // The cut geometry is there for highlighting: its visible type is the same whether the stairs is
  // edited or not.
  Owner<GRep> generateModelGRep(const GenericCutterBase& cutter) const override {
    Owner<GRep> root = makeElementGraphics();
    root->attachSubNode(generateCutGRep(cutter));
    root->setVisibleType(VisibleType::WhileHighlighted);
    return root;
  }

 private:
  Owner<GGroup> generateCutGRep(const GenericCutterBase& cutter) const {
    Owner<GGroup> own = cutGeometryForView(invalidElementId, m_component.getSupportGeometry().get(), cutter,
                                           StairsCategory::supports.below);
    Owner<GGroup> treads = cutGeometryForView(m_component.getTriserSymbolId(), m_component.getTriserGeometry().get(),
                                              cutter, StairsCategory::treadsAndRisers);
    // Treads are attached before the supports. Without treads the support group goes out as it is,
    // with no group around it.
    if (!treads) return own;
    Owner<GGroup> both = makeGroup();
    both->attachSubNode(std::move(treads));
    both->attachSubNode(std::move(own));
    return both;
  }

  // Held by reference, so the component has to outlive the generator.
  const StairsCompGeomInfo& m_component;
};
using StairsSupportGRepGenerator = StairsComponentGRepGenerator;

class StairsRunGRepGenerator : public StairsComponentGRepGenerator {
 public:
  StairsRunGRepGenerator(const RunGeomInfo& run, const DBView& view)
      : StairsComponentGRepGenerator(run, view), m_run(run) {}

 private:
  Owner<GRep> generatePlanGRep() const override {
    // Outside editing the run's own graphics serve, with the number references added. While the
    // stairs is edited, the picture is built anew from the nosings and the two boundaries, all of
    // them referenceable.
    if (!isStairsBeingEdited()) return withNumberReferences(StairsComponentGRepGenerator::generatePlanGRep());
    Owner<GRep> root = makeElementGraphics();
    for (const CurveLoop* nosing : m_run.getOrderedNosingCurves()) addReferenceableCurves(nosing, *root);
    for (const int side : {0, 1}) addReferenceableCurves(m_run.getBoundary(side).first.get(), *root);
    return root;
  }

  Owner<GRep> generateModelGRep(const GenericCutterBase& cutter) const override {
    return withNumberReferences(StairsComponentGRepGenerator::generateModelGRep(cutter));
  }

  Owner<GRep> withNumberReferences(Owner<GRep> graphics) const {
    // The plan graphics may be null, and then there is nothing to hang references on.
    if (graphics) StairsGRepGenerator::addNumberSystemReferences(m_run, *graphics, nullptr, 0);
    return graphics;
  }

  const RunGeomInfo& m_run;
};

class StairsLandingGRepGenerator : public StairsComponentGRepGenerator {
 public:
  StairsLandingGRepGenerator(const LandingGeomInfo& landing, const DBView& view)
      : StairsComponentGRepGenerator(landing, view), m_landing(landing) {}

 private:
  Owner<GRep> generatePlanGRep() const override {
    // As with a run, editing replaces the copied graphics by referenceable curves, here those of
    // the boundary.
    if (!isStairsBeingEdited()) return StairsComponentGRepGenerator::generatePlanGRep();
    Owner<GRep> root = makeElementGraphics();
    addReferenceableCurves(m_landing.getBoundaryCurves(), *root);
    return root;
  }

  const LandingGeomInfo& m_landing;
};

}  // namespace

Owner<StairsGRepGeneratorBase> StairsGRepGeneratorBase::create(const StairsCompGeomInfo& component,
                                                               const DBView& view) {
  // The dynamic type decides: a run or a landing gets its own generator, and whatever else comes
  // is drawn as a support.
  if (const auto* run = dynamic_cast<const RunGeomInfo*>(&component))
    return makeOwner<StairsRunGRepGenerator>(*run, view);
  if (const auto* landing = dynamic_cast<const LandingGeomInfo*>(&component))
    return makeOwner<StairsLandingGRepGenerator>(*landing, view);
  return makeOwner<StairsSupportGRepGenerator>(component, view);
}

// While the stairs is edited, a component without graphics still counts as visible if its
// generator does; at other times missing graphics make it invisible.
Owner<GRep> generateComponentGRep(const StairsCompGeomInfo& component, const DBView& view, bool& isVisible) {
  const Owner<StairsGRepGeneratorBase> generator = StairsGRepGeneratorBase::create(component, view);
  Owner<GRep> graphics = generator->generateGRep();
  // The model representation of a component shows in that of its stairs, and by itself only while that is edited.
  isVisible = generator->isVisible() && (graphics || generator->isStairsBeingEdited());
  return graphics;
}
