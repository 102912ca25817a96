// What the element types say of the treads, risers and nosings of runs and landings, and the profiles made from it.
#include "Sorvik/FamilySymbol.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"

namespace {
// The parameters getProfileLoop accepts; it refuses any other id.
constexpr ElementId nosingProfile(TreadParameter::nosingProfile), treadProfile(TreadParameter::treadProfile),
    riserProfile(RunTypeParameter::riserProfile);

// The answer of the type that there is, else the neutral value.
template <class Types, class V>
V ask(const Types& types, V (StairsRunType::*ofRun)() const, V (StairsLandingType::*ofLanding)() const) {
  // The run type is asked first. A null ofLanding means that landings have no such property, and
  // they get the neutral value: 0 for a length, false for a flag.
  if (types.run) return (types.run->*ofRun)();
  return types.landing && ofLanding ? (types.landing->*ofLanding)() : V{};
}

// Hands the types through unchanged, so that it can be wrapped around the argument of ask. It only
// warns; the getter still returns the neutral value.
template <class Types>
Types orWarn(const Types& types, const StairsRunAndLanding& of) {
  if (!types.run && !types.landing)
    warn(of.isRun() ? "Null pRunType." : of.isLanding() ? "Null pLandingType." : "Expect run or landing.");
  return types;
}
}  // namespace

// -- Types

StairsRunAndLanding::Types StairsRunAndLanding::ownTypes() const {
  // At most one of the two pointers is set, and neither for a component that is no run and no
  // landing. Callers have to allow for both being null.
  if (isRun()) return {.run = getOther<StairsRunType>(getTypeId())};
  if (isLanding()) return {.landing = getOther<StairsLandingType>(getTypeId())};
  return {};
}

// Differs from ownTypes for a landing that takes its treads from the run: it then answers with the
// run type of the stairs and no landing type, so ask reads the run's values. If the stairs have no
// run type, the landing's own type still serves. Anything about treads or nosings should start
// from here.
StairsRunAndLanding::Types StairsRunAndLanding::treadTypes() const {
  const Types types = ownTypes();
  if (types.landing && types.landing->getUseSameTriserAsRun())
    if (const StairsRunType* ofStairs = getRunTypeFromStairsType()) return {.run = ofStairs};
  return types;
}

ElementId StairsRunAndLanding::getNosingProfileId() const {
  return ask(orWarn(treadTypes(), *this), &StairsRunType::getNosingProfileTypeId,
             &StairsLandingType::getNosingProfileTypeId);
}
ElementId StairsRunAndLanding::getTreadProfileId() const {
  return ask(orWarn(treadTypes(), *this), &StairsRunType::getTreadProfileTypeId,
             &StairsLandingType::getTreadProfileTypeId);
}
ElementId StairsRunAndLanding::getTreadMaterialId() const {
  return ask(orWarn(treadTypes(), *this), &StairsRunType::getTreadMaterialId, &StairsLandingType::getTreadMaterialId);
}
// Taken from ownTypes on purpose of the difference above: a landing with the treads of the run
// still has its own landing material.
ElementId StairsRunAndLanding::getFillerMaterialId() const {
  return ask(ownTypes(), &StairsRunType::getRunMaterialId, &StairsLandingType::getLandingMaterialId);
}
double StairsRunAndLanding::getNosingLength() const {
  return ask(treadTypes(), &StairsRunType::getNosingLength, &StairsLandingType::getNosingLength);
}
double StairsRunAndLanding::getTreadThickness() const {
  return ask(treadTypes(), &StairsRunType::getTreadThickness, &StairsLandingType::getTreadThickness);
}
// Landings have no riser thickness, so this is 0 for them even when they share the run's treads.
// The template arguments are spelled out because they cannot be deduced from nullptr.
double StairsRunAndLanding::getRiserThickness() const {
  return ask<Types, double>(ownTypes(), &StairsRunType::getRiserThickness, nullptr);
}
bool StairsRunAndLanding::hasTread() const {
  return ask(treadTypes(), &StairsRunType::getHasTread, &StairsLandingType::getHasTread);
}
bool StairsRunAndLanding::hasRiser() const {
  return ask<Types, bool>(ownTypes(), &StairsRunType::getHasRiser, nullptr);
}
bool StairsRunAndLanding::hasMonolithicSupport() const {
  if (!isRun() && !isLanding()) return warnAnd("it should be a run or landing", false);
  return ask(ownTypes(), &StairsRunType::getHasMonolithicSupport, &StairsLandingType::getHasMonolithicSupport);
}

// Each pointer may be null when the caller has no use for that side.
void StairsRunAndLanding::hasNosing(bool* front, bool* left, bool* right, bool* back) const {
  const Types types = treadTypes();
  if (front) *front = ask(types, &StairsRunType::getHasFrontNosing, &StairsLandingType::getHasFrontNosing);
  if (left) *left = ask(types, &StairsRunType::getHasLeftNosing, &StairsLandingType::getHasLeftNosing);
  if (right) *right = ask(types, &StairsRunType::getHasRightNosing, &StairsLandingType::getHasRightNosing);
  if (back) *back = ask(types, &StairsRunType::getHasBackNosing, &StairsLandingType::getHasBackNosing);
}

// A landing follows the runs of its stairs in how risers stand.
const StairsRunType* StairsRunAndLanding::riserType() const {
  return isLanding() ? getRunTypeFromStairsType() : ownTypes().run;
}

// Without a run type the riser counts as upright.
bool StairsRunAndLanding::getStairsRiserIsSlanted() const {
  const StairsRunType* type = riserType();
  return type && type->getRiserIsSlanted();
}
bool StairsRunAndLanding::shouldExtendTreadUnderRiser() const {
  const StairsRunType* type = riserType();
  return type && type->getRiserTreadConnection() == StairsRiserToTreadConnection::TreadUnderRiser;
}
// Tread and riser become one only if the type asks for it and both have the same material. False
// for landings, which have no run type of their own.
bool StairsRunAndLanding::shouldJoinTreadRiser() const {
  const StairsRunType* type = ownTypes().run;
  return type && type->getTreadMaterialId() == type->getRiserMaterialId() &&
         type->getRiserTreadConnection() == StairsRiserToTreadConnection::JoinAll;
}
bool StairsRunAndLanding::allowHelicalBottom() const {
  const StairsRunType* type = ownTypes().run;
  return type && type->getUndersideSurfaceType() == StairsUndersideSurfaceType::Smooth;
}
bool StairsRunAndLanding::allowSteppedBottom() const {
  const StairsRunType* type = ownTypes().run;
  return type && type->getUndersideSurfaceType() == StairsUndersideSurfaceType::Stepped;
}

// The tread's material comes first, and one shared with the riser is listed once: tread 5 and
// riser 5 give one id, 5 and 7 give two. A component without a run type gets a warning and the
// tread's material alone.
Arr<ElementId> StairsRunAndLanding::getTreadAndRiserMaterialIds() const {
  Arr<ElementId> ids;
  const ElementId ofTread = getTreadMaterialId();
  if (ofTread.isValid()) ids.append(ofTread);
  const StairsRunType* type = ownTypes().run;
  if (!type) return warnAnd("Cannot get valid run type.", ids);
  const ElementId ofRiser = type->getRiserMaterialId();
  if (ofRiser.isValid() && ofRiser != ofTread) ids.append(ofRiser);
  return ids;
}

// -- Neighbours

const StairsLanding* StairsRunAndLanding::getNextLanding() const {
  Arr<ElementId> next;
  if (isRun()) getPrevAndNextComponentIds(nullptr, &next);
  // Only the first component after the run is looked at; a landing or a run at the top gets null.
  return next.empty() ? nullptr : getOther<StairsLanding>(next.front());
}

// Riser -1 stands for what lies before the first riser, as createRiserProfile asks with riser - 1
// for riser 0. That is the tread of the previous component or, at the very bottom, as much as the
// run reaches below its base: thickness 0.2 and offset -0.1 give 0.1. An offset above the base
// gives a negative result, which createRiserProfile raises to 0.
double StairsRunAndLanding::getTreadOrLandingThickness(int riser) const {
  const double thickness = getTreadThickness();
  if (riser != -1) return thickness;
  Arr<ElementId> previous;
  getPrevAndNextComponentIds(&previous, nullptr);
  if (previous.empty()) return std::min(thickness, -getBottomCutPlaneOffset());
  const auto* component = getOther<StairsRunAndLanding>(previous.front());
  return component ? component->getTreadThickness() : thickness;
}

// Measured from the base of the run, negative downwards; 0 for a landing.
double StairsRunAndLanding::getBottomCutPlaneOffset() const {
  const auto* run = as<StairsRun>(this);
  if (!run) return 0;
  const double offset = run->getBeginWithRiser() ? run->getExtendBelowRiserBase() : run->getExtendBelowTreadBase();
  if (!StairsUtils::allowLevelLandingCreation()) return offset;
  const StairsLanding* below = run->getLogicJoinedLanding(StairsComponentLogicJoinEndType::ET_RunStart);
  // The run of another stairs' landing reaches down to its underside.
  const bool isOfOtherStairs = below && below->getStairsId() != m_stairsId;
  // The lower of the two wins: an offset of -0.1 over a landing 0.5 thick gives -0.5.
  return isOfOtherStairs ? std::min(offset, -below->getThickness()) : offset;
}

double StairsRunAndLanding::getCutPlaneElev(double offset) const {
  const StairsElement* stairs = getStairs();
  return (stairs ? stairs->getStairsBottomElevation() : 0) + offset;
}

// -- Profiles

Owner<CurveLoop> StairsRunAndLanding::getProfileLoop(ElementId profileParameterId) const {
  // Asking for another parameter is a mistake of the caller, while a missing profile is normal and
  // gives null without a warning.
  if (profileParameterId != nosingProfile && profileParameterId != treadProfile && profileParameterId != riserProfile)
    return warnAnd("Invalid input arguments", nullptr);
  if (isLanding() && profileParameterId == treadProfile) return nullptr;
  // Through treadTypes a landing that shares the run's treads also gets the nosing of the run
  // type.
  const Types types = treadTypes();
  const ElementType* type = types.run ? static_cast<const ElementType*>(types.run) : types.landing;
  if (!type)
    return warnAnd(isRun()       ? "Invalid run type."
                   : isLanding() ? "Invalid landing type."
                                 : "Expect run or landing.",
                   nullptr);

  const Owner<ParameterValue> value = type->getParameterValue(profileParameterId);
  const auto* symbol = value && value->isElementId() ? getOther<FamilySymbol>(value->asElementId()) : nullptr;
  const CurveLoop* loop = symbol && symbol->numProfileLoops() > 0 ? symbol->getProfileLoop(0) : nullptr;
  // Only a closed and valid loop counts as a profile; else callers fall back as if none were
  // chosen. They get a copy, so the family symbol's loop is not touched.
  return loop && !loop->isOpen() && loop->isValid() ? loop->copy() : nullptr;
}
Owner<CurveLoop> StairsRunAndLanding::getNosingProfileLoop() const { return getProfileLoop(nosingProfile); }
Owner<CurveLoop> StairsRunAndLanding::getTreadProfileLoop() const { return getProfileLoop(treadProfile); }
Owner<CurveLoop> StairsRunAndLanding::getRiserProfileLoop() const { return getProfileLoop(riserProfile); }

// Builds a copy of the loop just to see whether there is a usable one, so keep the result when
// asking repeatedly. For a tread profile of a landing it is false.
bool StairsRunAndLanding::hasCustomizedProfile(bool tread) const {
  return static_cast<bool>(tread ? getTreadProfileLoop() : getRiserProfileLoop());
}

// The profile reaches from the riser line towards negative x: a least x of -0.1 gives a width of
// 0.1.
double StairsRunAndLanding::getNosingProfileWidth() const { return std::abs(minXOf(getNosingProfileLoop().get())); }

// An upright riser gives a default slant, so an empty result means only that the calculation
// failed. The run of the slant is the nosing length less the width of the nosing profile: 0.3 and
// 0.1 leave 0.2.
std::optional<RiserSlant> StairsRunAndLanding::computeRiserSlant(const CurveLoop* profile, int riser) const {
  if (!getStairsRiserIsSlanted()) return RiserSlant();
  const StairsElement* stairs = getStairs();
  return ::computeRiserSlant({.treadThickness = getTreadOrLandingThickness(riser),
                              .riserHeight = stairs ? stairs->getActualRiserHeight() : 0,
                              .run = getNosingLength() - getNosingProfileWidth(),
                              .nosingProfile = profile});
}

// The same result through optional pointers. On failure they still receive the values of a default
// slant, so the returned code has to be looked at.
Err StairsRunAndLanding::computeRiserTanAngle(const CurveLoop* profile, int riser, double* tan, bool* slanted,
                                              double* offset, double* depth) const {
  const auto slant = computeRiserSlant(profile, riser);
  const RiserSlant result = slant.value_or(RiserSlant());
  if (tan) *tan = result.tan;
  if (slanted) *slanted = result.isSlanted();
  if (offset) *offset = result.offset;
  if (depth) *depth = result.depth;
  return slant ? ErrCode::ok : ErrCode::failed;
}

Err StairsRunAndLanding::createRiserProfile(const CurveLoop* nosing, int riser, Owner<CurveLoop>& profile,
                                            bool considerJoins) const {
  // Success does not promise a profile: without risers the caller's loop is left as it was, and
  // with a tread as thick as the riser is high it is null.
  if (!hasRiser()) return ErrCode::ok;
  profile = nullptr;
  const StairsElement* stairs = getStairs();
  const double riserHeight = stairs ? stairs->getActualRiserHeight() : 0;
  const double thickness = getTreadOrLandingThickness(riser);
  if (riserHeight < thickness + almostZero) return ErrCode::ok;

  // The last riser stands below the landing's nosing.
  const StairsLanding* landing = considerJoins ? getNextLanding() : nullptr;
  // Risers are counted from 0, so with 10 treads riser 9 is the one that meets the landing.
  const bool meetsLanding = landing && riser == getNumberOfTreads() - 1;
  const Owner<CurveLoop> landingNosing = landing ? landing->getNosingProfileLoop() : nullptr;
  double shift = meetsLanding ? getNosingLength() - landing->getNosingLength() : 0;
  // How much further the run's nosing stands out than the landing's. Lengths of 0.1 and 0.04 give
  // 0.06; profiles reaching to -0.02 and -0.03 add 0.01, which makes 0.07.
  if (std::abs(shift) > almostZero) shift += minXOf(nosing) - minXOf(landingNosing.get());
  const bool differs = std::abs(shift) > almostZero;

  const bool extendsTread = shouldExtendTreadUnderRiser();
  // The riser goes on down behind the tread below, unless that tread runs on under it.
  const double below = extendsTread ? 0 : std::max(0., getTreadOrLandingThickness(riser - 1));
  const double front = getNosingLength() + minXOf(nosing);
  double x1 = front, x2 = front, width = getRiserThickness(), top = -thickness;
  if (getStairsRiserIsSlanted()) {
    // A shift can only differ from 0 when the riser meets a landing, so landing is not null here.
    const auto slant = differs ? landing->computeRiserSlant(landingNosing.get(), 0) : computeRiserSlant(nosing, riser);
    if (!slant) return ErrCode::failed;
    // The thickness is measured square to the riser, the width along x. With tan 0.75 the factor
    // is 1.25, and a thickness of 0.04 becomes 0.05.
    width *= std::sqrt(slant->tan * slant->tan + 1);
    x1 = slant->offset + shift;
    // The foot moves on along the slant by the part behind the lower tread: tan 0.75 over 0.2 adds
    // 0.15.
    x2 = front + slant->tan * below;
    top = slant->depth;
  } else if (nosing) {
    // A profile in front of the riser line may hang lower than the tread.
    const bool isThin = thickness < almostZero;
    // On a monolithic run with no tread thickness, a profile that ends right at the riser line
    // counts as well; else it has to lie clearly in front.
    if (front < (isThin && hasMonolithicSupport() ? almostZero : -almostZero))
      top = findLowestOnVertical(*nosing, front, isThin ? 1 : thickness);
  }
  if (landing && !getStairsRiserIsSlanted()) top = -landing->getTreadThickness();
  if (landing && getStairsRiserIsSlanted()) {
    const auto slant = landing->computeRiserSlant(landingNosing.get(), 0);
    if (!slant) return ErrCode::failed;
    top = slant->depth;
  }
  // Heights count from the top of the tread, so a riser of 0.5 that goes 0.1 behind the lower
  // tread ends at -0.6.
  profile = ::createRiserProfile(x1, x2, width, top, -riserHeight - below);
  return ErrCode::ok;
}
