#pragma once
#include <functional>

#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"
#include "Tarvek/TrueFalseMaybe.h"
#include "TolvaneDB/Atom.h"
#include "TolvaneDB/ElementHelper.h"

enum class CurveType;
struct ResourceId;
class ADocument;
class CurveElem;
class DBView;
class FailureDefinitionId;
class GRep;
class Plane;
class GeomRef;
class Sketch;
class UserElemCurveData;

// A curve of a sketch for which the sketch's user chooses the data.
class UserElemCurveDataAccess {
 public:
  UserElemCurveDataAccess(CurveElem& curve, Sketch& sketch) : m_curve(curve), m_sketch(sketch) {}
  CurveElem& getCurveElem() const { return m_curve; }
  const Sketch& getSketch() const { return m_sketch; }
  const UserElemCurveData* getUserData() const;
  void setUserData(Owner<UserElemCurveData> data) const;  // null takes the data away

 private:
  CurveElem& m_curve;
  Sketch& m_sketch;
};

// Says on which planes a sketch may lie.
using PlaneValidator = std::function<bool(const Plane&)>;
PlaneValidator newAnyLevelPlaneValidator();  // all that are level

// What an older document must mend in the plane of a sketch.
struct SketchPlanePatchInfo {
  bool patchesPlane = false, patchesCurves = false;
};

// What the user of a sketch, such as a run, has to say about it.
class SketchHelper : public ElementHelper {
  RUNTIME_CLASS(SketchHelper, AObject)
 public:
  static constexpr HelperKind kind = HelperKind::Sketch;
  using ElementHelper::ElementHelper;

  Sketch* getSketch(int index = 0) const;
  virtual ElementId getSketchId(int /*index*/) const { return invalidElementId; }
  virtual ResourceId getSketchBasedElementNameIDS() const;  // what the editor calls the user
  virtual bool hasLevelBasedSketch() const { return false; }
  // Whether the sketch may go to another plane; the validator, when one is set, is then asked about the plane.
  virtual bool allowSketchPlane(const Sketch&, PlaneValidator*) const { return true; }
  virtual void getSketchPlanePatchInfoImpl(int /*documentVersion*/, SketchPlanePatchInfo&) const {}
  virtual void getParamSetKeyData(bool& /*usesCategory*/) const {}

  // -- An edit by the user
  virtual void startEditingUpdate() {}
  virtual void endEditingUpdate(ADocument*, bool) {}
  // Gives each curve that the user draws the data that it needs.
  virtual void updateCurveAuxData(const UserElemCurveDataAccess&) const {}
  virtual TrueFalseMaybe::Enum allowCurveType_SH_impl(ElementId /*curve*/, CurveType, bool /*isBound*/,
                                                      ResourceId* /*message*/) const {
    return TrueFalseMaybe::Maybe;
  }
  // Whether the curves make a valid shape. Else the references at fault, and the failure to post.
  virtual Err validateSketch(const Sketch&, Arr<GeomRef>*, FailureDefinitionId*) const { return ErrCode::ok; }
  virtual bool canFinishSketch() const { return true; }
  virtual bool userWantsConstraintsOff() const { return false; }
  // What a view shows beside the curves while the sketch is edited.
  virtual bool shouldCreateEditingViewSpecificGRep(ElementId /*sketchId*/) const { return false; }
  virtual Owner<GRep> getEditingSketchGraphics(const DBView&) const;
  // Asked when the edit shall end; may mend the sketch.
  virtual Err updateForChangedSketch(ADocument* document, Sketch* sketch, Arr<GeomRef>* references,
                                     FailureDefinitionId* failure);
  virtual void updateForNewSketchPlane(ADocument*, Sketch*, ElementId /*planeId*/) {}

  // -- The step of the sketch
  virtual bool forceSketchRegen() const { return false; }
  // Adds the atoms on which the curves depend; 7: the sketch is free.
  virtual Err getUserParents(Arr<Atom>&) const { return ErrCode::notApplicable; }
  // Makes the curves anew where they follow the user; 7: nothing to do.
  virtual Err railingRegenHack() { return ErrCode::notApplicable; }
};
