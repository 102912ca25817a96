#pragma once
#include "Lumora/GCurve.h"
#include "Tarvek/CopyingOwner.h"
#include "TolvaneDB/DocAccess.h"

// One segment of a riser that is drawn as a chain of sketch lines.
class SegmentCurve {
  RUNTIME_RECORD(SegmentCurve, NoBase)
 public:
  CopyingOwner<GCurve> m_pCurve;  // not stored; without it the curve is that of the sketch line
  ElementId m_segId;              // the sketch line
  int m_segNumber = 0;            // from 0 in walking order
};

// A riser made of several segments that meet end to end.
class MultiSegmentCurve {
  RUNTIME_RECORD(MultiSegmentCurve, NoBase)
 public:
  MultiSegmentCurve() = default;
  explicit MultiSegmentCurve(const ControlledDocAccess& access) : m_cda(access) {}

  Arr<SegmentCurve> m_segmentCurve;
  CopyingOwner<GLine> m_pChordCurve;  // from the first segment's start to the last segment's end
  int m_riserNum = -1;
  ControlledDocAccess m_cda;  // finds the sketch lines
};
