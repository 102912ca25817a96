/*
 * Reads and writes the ids of a sweep's one profile through a shared getter and setter that take
 * the field as a member pointer.
 */
#include "Sorvik/SweepHelper.h"

#include "Tarvek/ADDTable.h"

REGISTERED_LIST(HelperFactorySlot<SweepHelper>)
RUNTIME_CLASS_IMPL(ProfileData, 1, makeADDEntry("profileSketchId", &Self::profileSketchId),
                   makeADDEntry("profileFamSymId", &Self::profileFamSymId),
                   makeADDEntry("profileRefPlaneId", &Self::profileRefPlaneId))

ElementId SweepHelper::get(int number, ElementId ProfileData::*field) const {
  const ProfileData* data = number == 0 ? getProfileData() : nullptr;
  return data ? data->*field : invalidElementId;
}

void SweepHelper::set(int number, ElementId ProfileData::*field, ElementId id) {
  // An equal id stops here, because getProfileDataForWrite() would announce a change.
  if (number != 0 || get(number, field) == id) return;
  if (ProfileData* data = getProfileDataForWrite()) data->*field = id;
}
