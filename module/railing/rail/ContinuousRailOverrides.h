#pragma once
#include "Tarvek/Numbers.h"
#include "Tarvek/RuntimeClass.h"

// What the user did to one continuous rail of a railing. A rail without an override is there and locked, unlike the
// default of this class.
struct ContinuousRailOverride {
  RUNTIME_RECORD(ContinuousRailOverride, NoBase)
 public:
  ContinuousRailOverride() = default;
  ContinuousRailOverride(bool lockToSystem, bool deleted) : m_bDeleted(deleted), m_bLockToSystem(lockToSystem) {}
  bool operator==(const ContinuousRailOverride&) const = default;

  bool m_bDeleted = true;
  bool m_bLockToSystem = false;  // the railing regenerates it
};

// The same for one support of a hand rail.
struct ContinuousRailSupportOverride {
  RUNTIME_RECORD(ContinuousRailSupportOverride, NoBase)
 public:
  bool operator==(const ContinuousRailSupportOverride& other) const {
    return doublesAlmostEqual(m_dOffset, other.m_dOffset) && m_bLockToSystem == other.m_bLockToSystem &&
           m_bDeleted == other.m_bDeleted;
  }

  double m_dOffset = 0;         // from 0 to 1 along the rail, as last placed
  bool m_bLockToSystem = true;  // follows the layout of the type
  bool m_bDeleted = false;
};
