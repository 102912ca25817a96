#pragma once

// The types of the histories that name the curves of stairs, and what the indexes after them mean. Tables of different
// steps do not meet.
namespace CurveHistType {
inline constexpr int plainOutline = 0;          // as a tread's outline
inline constexpr int reference = 2;             // kind of curve, in the numbers of the step that makes it
inline constexpr int treadOutline = 16;         // side, index in its chain, riser
inline constexpr int splitLandingEdge = 16;     // curve of the whole edge, piece
inline constexpr int gap = 17;                  // the neighbours
inline constexpr int fillerOutline = 23;        // as a tread's outline
inline constexpr int runSupportPath = 161;      // tag of the boundary curve, segment
inline constexpr int middleSupportPath = 162;   // side index of the support, segment
inline constexpr int landingSupportPath = 163;  // piece of the edge; of the underside path: 2, boundary curve
}  // namespace CurveHistType
