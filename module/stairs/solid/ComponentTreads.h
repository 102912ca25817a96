#pragma once
#include "curves/StairsGapTagHelper.h"
#include "sweep/tread/SolidBuild.h"

class StairsRunAndLanding;

// Reads a run or landing into the records from which the solids of its treads are built. It lives for one build; the
// generator names the curves of the outlines.
class ComponentTreads {
 public:
  ComponentTreads(const StairsRunAndLanding& component, const SolidBuild& build);

  // From the bottom up. After an error the array has the treads before.
  Err describeTreads(Arr<TreadRecord>& treads) const;
  // Treads that enclose no area have no block.
  Err describeFillers(Arr<FillerRecord>& fillers) const;

  // The tangents of the angles of the risers at a tread of a run; 0 for upright ones. A landing asks its runs.
  struct Slants {
    double front = 0, back = 0;
  };
  // The tread over a given outline, without risers.
  Err describeTread(Owner<CurveLoop> outline, int index, const Slants& slants, TreadRecord& tread) const;

  // How far behind its front riser line, and beyond its back one, an outline of a run begins and ends.
  struct Offsets {
    double front = 0, rear = 0;
  };
  // `ErrCode::nothingToBuild` for a tread without area.
  Err describeFiller(int index, const Offsets& offsets, double slant, FillerRecord& filler, SharedSides& beside) const;

  // The riser behind the last tread: the given profile, else that of the type, moved up the run and upwards.
  Err makeRearRiserProfile(const CurveLoop* customProfile, int index, const XYZ& shift, TreadProfile& profile) const;

 private:
  Offsets offsetsOf(int index, double slant, bool treadOutline, bool notchAtEnds, bool* isSlanted = nullptr) const;
  Err makeOutline(int index, int curveType, const Offsets& offsets, bool treadOutline, bool notchAtEnds,
                  Owner<CurveLoop>& outline) const;
  Err makeTreadOutline(int index, bool notchAtEnds, Owner<CurveLoop>& outline) const;
  Offsets fillerOffsetsOf(int index, bool* isSlanted = nullptr) const;
  static Owner<CurveLoop> makeBlockOutline(const StairsRunAndLanding& run, bool isLast);
  static SharedSides sidesBelow(const StairsRunAndLanding& landing);
  SharedSides sidesBeside() const;
  Err markRisers(int index, const Slants& slants, MarkedOutline& outline) const;
  Err markNosings(int index, MarkedOutline& outline) const;
  Slants slantsOf(int index) const;
  Err addRisers(TreadRecord& tread) const;
  double getRoomBelow(int index) const;
  double fillerDepth(int index) const;

  const StairsRunAndLanding& m_component;
  SolidBuild m_build;
  StairsGapTagHelper m_gapTags;
  const StairsRunAndLanding *m_previous, *m_next;  // the first one on each side
  int m_numTreads;
  double m_riserHeight;
  TreadProfile m_nosingProfile, m_treadProfile, m_riserProfile;  // those of the type
  double m_slant;
};
