#pragma once
#include "Tarvek/AString.h"
#include "Tarvek/Err.h"
#include "Tarvek/XYZ.h"
#include "TolvaneDB/HelperFromFactory.h"

class CurveElem;

// Where the profile of a sweep comes from: a sketch of its own or a family symbol, on a reference plane.
struct ProfileData {
  RUNTIME_RECORD(ProfileData, NoBase)
 public:
  ElementId profileSketchId, profileFamSymId, profileRefPlaneId;
  bool operator==(const ProfileData&) const = default;
};

// What the editor of sweeps asks about an element that is one. It has one profile, number 0.
class SweepHelper : public HelperFromFactory<SweepHelper> {
 public:
  using HelperFromFactory::HelperFromFactory;

  // Another number has no profile.
  ElementId getProfileSketchId(int number) const { return get(number, &ProfileData::profileSketchId); }
  ElementId getProfileFamSymId(int number) const { return get(number, &ProfileData::profileFamSymId); }
  void setProfileSketchId(int number, ElementId id) { set(number, &ProfileData::profileSketchId, id); }
  void setProfileFamSymId(int number, ElementId id) { set(number, &ProfileData::profileFamSymId, id); }

  virtual ElementId getPathId() const = 0;
  virtual const ProfileData* getProfileData() const = 0;
  virtual ProfileData* getProfileDataForWrite() = 0;  // announces the change
  virtual ResourceId getProfileLabel() const { return {}; }
  // At a normalised parameter of a curve of the path.
  virtual Err getProfileUpDirection(const CurveElem*, double /*param*/, XYZ& /*up*/) const {
    return ErrCode::notApplicable;
  }
  virtual Err getSweepInputCodes(Arr<int>&) const { return ErrCode::ok; }

 private:
  ElementId get(int number, ElementId ProfileData::*field) const;
  void set(int number, ElementId ProfileData::*field, ElementId id);
};
