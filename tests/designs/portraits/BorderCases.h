#pragma once
#include "designs/laws/Treads.h"
#include "designs/portraits/Portrait.h"

class BaseRailing;
class StairsSupport;

// Tells what a hair decides of the railings and supports in a document, so that other drawings of its design may show
// it otherwise. In them points may have moved by so many feet.
class BorderCases : public Portrait::BorderCases {
 public:
  BorderCases(const ADocument& document, const Trf& place, double moved, bool isForMirrorImage);

  // It stands next to a riser or to where two stringers meet: on which step or stringer is open.
  bool areOfFoot(const Outline& baluster, const Outline& other) const override;
  // It stands as far from an upright piece of the top rail, or from a joint of that, as it may to be cut to it.
  bool isOfTop(const Outline& baluster) const override;
  // It stands on a segment of its railing into which the last pattern or baluster just fits, or just does not; or, in a
  // mirror image, on a railing that may begin at either end.
  bool isOfNumber(const Outline& baluster) const override;
  // That of a railing which may bend at one nosing or at another there; else 0.
  double getSlackOfBend(const Outline& part) const override;
  // It runs beside a winder, where its path may bend otherwise, or beside a support that has just room enough; or a
  // step ends right at its start, and it may be deeper under that.
  bool isOfOpenPath(const Outline& support) const override;

 private:
  void addTightSupport(const StairsSupport& support);
  void addSupportOfOpenDepth(StairsSupport& support);  // of a copy of the document
  void addOpenSupport(const StairsSupport& support);
  void addTightSegments(const BaseRailing& railing);
  void addTurnsOfTopRail(const BaseRailing& railing);
  bool isStep(const XYZ& foot) const;
  bool isOnSupport(const XYZ& foot, double halfWidth) const;

  Trf m_place;
  double m_moved;
  bool m_isForMirrorImage;
  std::vector<ShownBody> m_bodies;
  Treads m_treads;
  OwnerArr<GCurve> m_tightSegments;
  struct Bend {
    Outline plan;  // in the frame
    double slack;
  };
  std::vector<Bend> m_openBends;
  struct Turn {
    XYZ place;
    double reach;  // in plan
  };
  std::vector<Turn> m_turnsOfTopRails;
  struct OpenSupport {
    Owner<GCurve> path;  // in plan
    double reach;        // up to which supports are of this side
  };
  std::vector<OpenSupport> m_openSupports;
};
