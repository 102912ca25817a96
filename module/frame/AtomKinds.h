#pragma once

// The kinds of atoms that pass between the steps of the module. Those that mean something to the host are in AtomKind.

// Kinds of atoms of a stairs that carry no parameter. The set of components is the host's kind 986.
namespace StairsAtom {
inline constexpr int typeLimits = 989;              // checked
inline constexpr int riserElevations = 996;         // where the risers lie in height
inline constexpr int editingFinished = 1013;        // the edit mode ended with the stairs
inline constexpr int integrity = 1015;              // checked
inline constexpr int fittedToTreadDepth = 1049;     // all components
inline constexpr int elevationSpan = 1115;          // levels and offsets
inline constexpr int sharedFaces = 1178;            // of its components, hidden
inline constexpr int memberElevations = 1289;       // a member of a multistory stairs follows its levels
inline constexpr int alignedWithFirstRiser = 1318;  // of the standard stairs
inline constexpr int pinned = 1329;                 // a member follows the standard stairs
inline constexpr int multistoryData = 1357;         // its cell for the multistory stairs
inline constexpr int fittedToStorey = 2003;         // what waited for the runs of a member can go on
}  // namespace StairsAtom

// Of runs, landings and supports.
namespace StairsComponentAtom {
inline constexpr int sketch = 23;
inline constexpr int flipped = 43;             // the direction of a sketched run
inline constexpr int phases = 83;              // follow those of the stairs
inline constexpr int stringerOverrides = 201;  // slopes and heights of supports along the sketch
inline constexpr int lostPeer = 577;           // a join went with its other component
inline constexpr int layoutInfo = 970;
inline constexpr int treadRunInfo = 971;
inline constexpr int runLayout = 976;
inline constexpr int runCell = 982;
inline constexpr int locationPathEnd = 983;  // third = 0 or 1
inline constexpr int runPath = 984;          // fitted to the tread depth
inline constexpr int intermediateSupports = 988;
inline constexpr int automaticLanding = 990;
inline constexpr int landingShape = 991;  // the same for an automatic landing
inline constexpr int joinCheck = 997;
inline constexpr int automaticSupports = 1005;
inline constexpr int joins = 1009;
inline constexpr int orphanedSupports = 1025;
inline constexpr int minWidthOnWalkLine = 1054;
inline constexpr int baseLine = 1083;    // follows the widths of the stringers
inline constexpr int riserIndex = 2001;  // of a run, on another riser line; third = 0 bottom, 1 top
inline constexpr int runLength = 2002;   // follows it; third = the end that moves
inline constexpr int givenTop = 2004;    // of a run, which what is joined above follows
}  // namespace StairsComponentAtom

// Kinds of atoms of landings that no other component has.
namespace LandingAtom {
// An automatic landing becomes a sketched one: it is due, is done, has its sketch, whose curves are joined.
inline constexpr int beingConverted = 1111;
inline constexpr int conversion = 1022;
inline constexpr int converted = 1144;
inline constexpr int sketchJoining = 1134;
}  // namespace LandingAtom

// Of supports.
namespace SupportAtom {
inline constexpr int endJoins = 977;        // follow the joins of the host
inline constexpr int joinedSupports = 978;  // another one is joined, or in another way
inline constexpr int shortness = 1000;      // decided
inline constexpr int isShort = 1001;        // changed
inline constexpr int orphanRemoval = 1003;
inline constexpr int onLanding = 1018;
}  // namespace SupportAtom

// Of a multistory stairs.
namespace MultistoryStairsAtom {
inline constexpr int integrity = 1290;
inline constexpr int memberElevations = 1328;  // after which its members follow their levels
}  // namespace MultistoryStairsAtom

namespace RailingTypeAtom {
inline constexpr int rails = 110;      // the non-continuous ones
inline constexpr int balusters = 181;  // anything in the patterns of balusters and posts
inline constexpr int posts = 182;      // their pattern was assigned
}  // namespace RailingTypeAtom

// Of the types of top rails and hand rails.
namespace RailTypeAtom {
inline constexpr int offset = 1012;
inline constexpr int railsReset = 1059;  // the rail under edit starts anew
}  // namespace RailTypeAtom

// Of a top rail or hand rail.
namespace RailAtom {
inline constexpr int pathRewritten = 314;
inline constexpr int sweepProfile = 351;
inline constexpr int path = 974;  // is being computed
inline constexpr int supportPlacement = 975;
inline constexpr int systemGenerated = 985;
inline constexpr int joinInfos = 1010;
inline constexpr int supportOverride = 1031;  // third = the support
inline constexpr int supportOverrides = 1044;
inline constexpr int resetRequest = 1058;
inline constexpr int lock = 1065;
inline constexpr int multistoryFinish = 1219;  // the edit of its stairs ended
inline constexpr int joinCheck = 1262;
inline constexpr int multistorySupports = 1308;
}  // namespace RailAtom

// Of the family instance that is a support of a hand rail.
namespace RailSupportAtom {
inline constexpr int placement = 1060;  // it is back on its rail
inline constexpr int lock = 1066;
}  // namespace RailSupportAtom

// Of a railing.
namespace RailingAtom {
inline constexpr int host = 10;             // and the instances of a stairs on which it stands
inline constexpr int sketchCurveData = 49;  // of a curve element of its sketch
inline constexpr int coordinateSystem = 60;
inline constexpr int curveOverrides = 186;
inline constexpr int sketch = 235;  // must follow the stairs
inline constexpr int transform = 236;
inline constexpr int registration = 424;
inline constexpr int continuousRails = 972;
inline constexpr int continuousRailIds = 1019;
inline constexpr int locationInDoubt = 1043;
inline constexpr int locationUpdate = 1056;
inline constexpr int onHostPosition = 1220;
}  // namespace RailingAtom

// Of the symbol of a railing.
namespace RailingSymbolAtom {
inline constexpr int balustersRestored = 116;
inline constexpr int sweepPath = 310;
inline constexpr int flipped = 1030;
}  // namespace RailingSymbolAtom
