#pragma once
#include "sweep/tread/SolidBuild.h"

class StairsRunAndLanding;

// The space that the monolithic bodies of a component and of its neighbours may fill; see CutterPieces.h. The step of
// the component is the generator. `retry` tries the other way to make the underside of a winder.
Err createCutterGeometry(const StairsRunAndLanding& component, const SolidBuild& build, bool retry,
                         Owner<Geometry>& cutter);
