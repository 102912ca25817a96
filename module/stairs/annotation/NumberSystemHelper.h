#pragma once
#include <optional>

#include "Lumora/Pick.h"
#include "Tarvek/EnumNames.h"
#include "Tarvek/HostOrLinkElementId.h"
#include "Tarvek/XYZ.h"
#include "TolvaneDB/HelperFromFactory.h"

class ADocument;
class CurveLoop;
class DBView;
class GCurve;

// How the text of a tag reads in its view.
struct TagOrientation {
  enum Enum : int { Horizontal, Vertical, AnyModelDirection };
  static constexpr const char* enumName = "TagOrientation";
  static constexpr EnumMember members[] = {
      {Horizontal, "Horizontal"}, {Vertical, "Vertical"}, {AnyModelDirection, "AnyModelDirection"}};
};

// All that a number system knows of the element that it numbers. Options are those of
// StairsNumberSystemReferenceOption and NumberSystemJustifyOption.
class NumberSystemHelper : public HelperFromFactory<NumberSystemHelper> {
 public:
  using HelperFromFactory::HelperFromFactory;

  // -- Items, in the order of their numbers
  virtual Arr<GeomRef> getNosingCurves(ElementId numberParameter) const = 0;
  virtual bool isNumberVisible(const GeomRef& item, ElementId numberParameter) const = 0;
  virtual std::optional<int> getNumber(const GeomRef& item, ElementId numberParameter) const = 0;
  // A plan shows the number where it shows this point.
  virtual std::optional<XYZ> getTagTestPoint(const GeomRef& item, ElementId numberParameter,
                                             int referenceOption) const = 0;

  // -- The paths along which numbers line up
  virtual Owner<CurveLoop> getReferencePathCurve(int referenceOption) const = 0;
  virtual Owner<Pick> getReference(int referenceOption) const = 0;
  virtual bool isValidReference(const Pick& pick) const = 0;
  virtual int getReferenceOptionFromPick(const Pick& pick) const = 0;  // -1 for one that is not valid

  // -- Where a number goes
  // Curves in the plane of the view that meet where the item crosses the reference path.
  struct Placement {
    Owner<GCurve> onReferencePath, onItem;
  };
  virtual std::optional<Placement> computeNumberPlacement(const GeomRef& item, ElementId numberParameter,
                                                          const DBView& view, int referenceOption) const = 0;
  // From there along the reference path, on paper.
  virtual double getNumberOffset(const GeomRef& item, ElementId numberParameter, const DBView& view,
                                 int justifyOption) const = 0;

  // -- For the application's commands. They throw what NumberSystem::create does.
  virtual ElementId createNumberSystemWithOptions(ADocument* document, ElementId viewId,
                                                  const HostOrLinkElementId& host, TagOrientation::Enum orientation,
                                                  int referenceOption, double referenceOffset,
                                                  const HostOrLinkElementId& placementLevelId) const = 0;
  virtual ElementId createNumberSystem(ADocument* document, ElementId viewId, const HostOrLinkElementId& host,
                                       TagOrientation::Enum orientation, const Pick& reference,
                                       double referenceOffset) const = 0;
};

template <>
std::vector<HelperFactorySlot<NumberSystemHelper>*>& Registered<HelperFactorySlot<NumberSystemHelper>>::list();
