#pragma once
#include "stairs/component/StairsLogicJoin.h"

class ADocument;
class StairsElement;
class StairsLanding;
class StairsRun;
class StairsRunAndLanding;
struct Trf;

// Makes, removes and measures joins of runs and landings. Both components of a join keep a record of it.
namespace StairJoinUtils {
using EndType = StairsLogicJoin::EndType;

void makeOneLogicJoin(StairsRunAndLanding* a, EndType aEnd, StairsRunAndLanding* b, EndType bEnd);
// From that component only; the caller removes the mirrored record from the peer.
void removeOneLogicJoin(StairsRunAndLanding* component, const StairsLogicJoin& join);
// What the two move from now on is measured from here.
void alignLogicJoin(StairsRunAndLanding* a, StairsRunAndLanding* b);
// Whether the free end of the run at the landing's height may be joined; which end that is.
bool canMakeLogicJoin(const StairsRun* run, const StairsLanding* landing, EndType* runEnd = nullptr,
                      EndType* landingEnd = nullptr);
// The transform that has moved b against a since they were aligned.
Err computerLoigcalJoinLineRefTrf(const StairsRunAndLanding* a, const StairsRunAndLanding* b, Trf* trf);

// Removes the joins of the component that its shape no longer bears out, and joins it with what it meets.
void autoJoinStairsComponent(StairsRunAndLanding* component, bool join, bool removeInvalid);
void autoJoinStairsComponents(const StairsElement* stairs, bool join, bool removeInvalid);
}  // namespace StairJoinUtils

// Whether the join leads to the component below. Between landings the nearest run tells.
bool isJoinToPrevComponent(const ADocument* document, const StairsLogicJoin& join);
