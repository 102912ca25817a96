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
inline constexpr int supportPath = 160;         // tag of the host's curve; of a straight piece at a helix: its path, 1
inline constexpr int runSupportPath = 161;      // tag of the boundary curve, segment; of a winder: leg, place in it
inline constexpr int middleSupportPath = 162;   // side index of the support, segment
inline constexpr int landingSupportPath = 163;  // piece of the edge; of the underside path: 2, boundary curve
inline constexpr int componentSolid = 171;      // index of the component in its stairs

// Paths and profiles of sweeps along a tread: the curve that they are made from, riser.
inline constexpr int frontSlantPath = 18, backSlantPath = 19, nosingPath = 20, riserPath = 21, rearRiserPath = 22;
inline constexpr int wedgePath = 24;
inline constexpr int riserProfile = 27, nosingProfile = 28;  // the latter also of a whole tread
inline constexpr int frontSlantProfile = 29, wedgeProfile = 30, backSlantProfile = 31;

inline constexpr int cutterOutline = 25;          // as a tread's outline
inline constexpr int foreignCutterOutline = 182;  // of the landing of another stairs
inline constexpr int helixProfile = 26;           // side, piece of the cutter
inline constexpr int tabEdge = 72;                // side, tab

inline constexpr int railFillet = 12;        // the neighbours
inline constexpr int railProfile = 13;       // curve of the profile, place of the rail
inline constexpr int railOutlineCap = 49;    // the two curves that it joins
inline constexpr int supportBoundary = 164;  // SupportBoundary; of a side also path curve and piece
}  // namespace CurveHistType
