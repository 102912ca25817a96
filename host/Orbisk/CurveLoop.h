#pragma once
#include "Lumora/GCurve.h"

// Names the line that closes a gap between two neighbours.
class GapTagHelper {
 public:
  virtual ~GapTagHelper() = default;
  virtual CurveId getGapTag(CurveId before, CurveId after) const = 0;
};

struct TrimCurvesOptions {
  bool joinWhatCannotMeet = false;  // parallel neighbours and jumps are joined by a new line
  const GapTagHelper* gapTags = nullptr;
};

// An ordered chain of curves that it owns, open or closed. An entry may be null, but not in a loop that is stored. An
// operation that fails leaves the loop as it was.
class CurveLoop : public AObject {
  RUNTIME_CLASS(CurveLoop, AObject)
 public:
  CurveLoop() = default;
  CurveLoop(CurveLoop&&) = default;
  CurveLoop& operator=(CurveLoop&&) = default;
  Owner<CurveLoop> copy() const;  // with ids and open state

  int numCurves() const { return m_curves.count(); }
  bool isEmpty() const { return m_curves.empty(); }
  GCurve* getCurve(int i) { return m_curves[static_cast<std::size_t>(i)].get(); }
  const GCurve* getCurve(int i) const { return m_curves[static_cast<std::size_t>(i)].get(); }
  GCurve* first() { return isEmpty() ? nullptr : m_curves.front().get(); }
  const GCurve* first() const { return isEmpty() ? nullptr : m_curves.front().get(); }
  GCurve* last() { return isEmpty() ? nullptr : m_curves.back().get(); }
  const GCurve* last() const { return isEmpty() ? nullptr : m_curves.back().get(); }
  OwnerArr<GCurve>& getCurveArray() { return m_curves; }
  const OwnerArr<GCurve>& getCurveArray() const { return m_curves; }
  OwnerArr<GCurve> relinquishCurves();

  void append(Owner<GCurve> curve) { m_curves.append(std::move(curve)); }
  void appendCopy(const GCurve& curve) { m_curves.append(curve.copy()); }
  void prepend(Owner<GCurve> curve) { m_curves.insertAt(0, std::move(curve)); }
  void insertBefore(int position, Owner<GCurve> curve) {
    m_curves.insertAt(static_cast<std::size_t>(position), std::move(curve));
  }
  void insertAfter(int position, Owner<GCurve> curve) { insertBefore(position + 1, std::move(curve)); }
  Owner<GCurve> remove(int position);

  void flip();
  void move(const XYZ& vector);
  Err transformLoop(const Trf& trf, bool = true);
  // k > 0 brings the last k curves to the front, k < 0 undoes it.
  void shiftCurves(int k);

  bool isOpen() const { return m_isOpen; }
  void setIsOpen(bool open) { m_isOpen = open; }
  // Open when the last end and the first start are at least the vertex tolerance apart.
  void updateOpenStatus();
  void computeContinuityAndClosure(bool& continuous, bool& closed) const;
  bool isContinuousWithinTolerance() const;

  // Has curves, none null or degenerate, consecutive ends meet; a closed flat loop does not cross itself.
  bool isValid() const;
  // Sign of the enclosed area about the axis. Below 1e-9 it is undecided, and false.
  bool isCCW(const XYZ& axis = {0, 0, 1}, bool* undecided = nullptr) const;
  XYZ getCentroid() const;
  std::optional<Outline> computeBBox() const;  // exact
  // The plane of the curves; `straight` when a line leaves it undetermined.
  Err getPlane(Owner<Plane>& plane, bool* straight = nullptr) const;

  // Cuts or lengthens neighbours to the meeting of their carriers nearest to the joint; `ring`: last and first are
  // neighbours too. Ends that meet stay as they are. Where neighbours meet in plan only, a jump in height stays. Curves
  // that vanish go to `removed`.
  Err trimCurvesToNbrs(const TrimCurvesOptions& options, OwnerArr<GCurve>* removed, bool ring);
  // Merges neighbours on one carrier that continue each other, in a closed loop also the last with the first; the id of
  // the one that comes first in walking order stays.
  void aggregateAdjacentCurves();
  // Reverses single curves until each start meets the end before; false, and unchanged, when impossible.
  bool flipCurvesToMakeContinuous();

 private:
  OwnerArr<GCurve> m_curves;
  bool m_isOpen = true;
};

// Joins loose curves by their ends. A loop runs in the direction of its first given curve; a gap starts a new loop.
Err getCurveLoopsFromCurves(const OwnerArr<GCurve>& curves, OwnerArr<CurveLoop>& loops);
// 0 and all counter-clockwise about the normal, else the code of what is wrong with them.
Err checkAndFlipCurveLoops(OwnerArr<CurveLoop>& loops, const XYZ& normal = {0, 0, 1});
// Moves the curves of the piece over and leaves it empty.
void mergeCurveLoopsInPlace(CurveLoop& piece, CurveLoop& main, bool atStart);
std::optional<Outline> computeCurveLoopBBox(const CurveLoop& loop);
// Level lines through these corners of the box, in this order.
Owner<CurveLoop> createClosedLoopFromOutlineCorners(const Outline& outline,
                                                    const std::array<int, 4>& corners = {0, 1, 2, 3});
