// The members draw themselves. What a multistory stairs adds is seen while it is selected: all of them, in a frame.
#include "Lumora/GCurve.h"
#include "Lumora/GInstance.h"
#include "Lumora/GRep.h"
#include "Pintal/TextElementAttributes.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/DBView.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairs.h"

namespace {

constexpr int borderMarginSetting = 5;

// Bit i of the number chooses the maximum along axis i.
XYZ cornerOfBox(const Outline& box, int number) {
  const XYZ &low = box.getMin(), &high = box.getMax();
  return {number & 1 ? high.x : low.x, number & 2 ? high.y : low.y, number & 4 ? high.z : low.z};
}

void addBorderLine(GRep& graphics, const XYZ& from, const XYZ& to, ElementId style) {
  auto line = makeOwner<GLine>(from, to);
  line->setGStyleId(style);
  line->setVisibleType(whileSelected);
  graphics.attachSubNode(std::move(line));
}

void addBBox3DBordersToGRep(GRep& graphics, const Outline& box, ElementId style) {
  for (int axis : {1, 2, 4})
    for (int corner = 0; corner < 8; ++corner)
      if (!(corner & axis)) addBorderLine(graphics, cornerOfBox(box, corner), cornerOfBox(box, corner | axis), style);
}

// The rectangle around the box as the view sees it, in front of the box.
void addBBoxBordersToGRep(GRep& graphics, const Outline& box, const DBView& view, ElementId style) {
  XYZ right, up, toEye;
  view.getViewDirections(right, up, toEye);
  Outline seen;
  for (int number = 0; number < 8; ++number) {
    const XYZ corner = cornerOfBox(box, number);
    seen.grow(XYZ(vecDot(corner, right), vecDot(corner, up), vecDot(corner, toEye)));
  }
  const auto frontCorner = [&](int number) {
    const XYZ corner = cornerOfBox(seen, number | 4);
    return right * corner.x + up * corner.y + toEye * corner.z;
  };
  for (int between : {2, 1}) {
    addBorderLine(graphics, frontCorner(0), frontCorner(between), style);
    addBorderLine(graphics, frontCorner(between), frontCorner(3), style);
  }
}

}  // namespace

void MultistoryStairs::createModelGRep() {
  GRep& model = *getOrCreateAndAddBaseGRep();
  model.deleteSubNodes();
  model.setElementId(getId());
  Outline box;
  for (const StairsElement* stairs : getAllStairs()) {
    auto instance = makeOwner<GInstance>(InstanceInfo{getDocument(), {}, stairs->getId()});
    instance->setVisibleType(isUnplaced_() ? VisibleType::Hidden : whileSelected);
    model.attachSubNode(std::move(instance));
    if (stairs->getGRep()) box.grow(stairs->getGRep()->getBBox());
  }
  model.setBBox_(box);
}

// Empty until it is tweaked.
Owner<GRep> MultistoryStairs::generateGRep(const DBView&, bool* shown) const {
  assignOutput(shown, true);
  auto graphics = makeOwner<GRep>();
  graphics->setObjectType(3);
  return graphics;
}

Err MultistoryStairs::tweakGRepsInView(const DBView& view, const Arr<ElementId>&) const {
  const std::shared_ptr<GRep> graphics = view.getGRep_Impl(getId());
  const GRep* model = getGRep();
  if (!graphics || !model) return ErrCode::ok;
  graphics->deleteSubNodes();
  for (int i = 0; i < model->numSubNodes(); ++i) graphics->attachSubNode(model->getSubNode(i)->copyObject());
  graphics->setBBox_(model->getBBox());
  if (model->getBBox().isEmpty()) return ErrCode::ok;

  const double margin = annotationSetting(borderMarginSetting, getDocument()->getAUnits_()) / view.getViewScale_();
  const XYZ around(margin, margin, margin);
  const Outline box(model->getBBox().getMin() - around, model->getBBox().getMax() + around);
  const ElementId style =
      getDocument()->getStyleSettings().getCategoryTable().getGStyleId(SketchCategory::borders, GStyleKind::Projection);
  if (view.getKind() == DBViewKind::ThreeD)
    addBBox3DBordersToGRep(*graphics, box, style);
  else
    addBBoxBordersToGRep(*graphics, box, view, style);
  return ErrCode::ok;
}
