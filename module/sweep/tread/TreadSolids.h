#pragma once
#include "sweep/tread/SolidBuild.h"

// Treads, risers, nosings and the blocks under them. The builders with an output replace it, and leave it null when
// they make nothing.

// The slab, or the tread profile swept along the front.
Err generateTreadGeom(const TreadRecord& tread, const SolidBuild& build, Owner<Geometry>& out);
// A sweep that fails costs the riser and sets a warning; it is no error.
Err generateRiserGeom(const TreadRecord& tread, const SolidBuild& build, Owner<Geometry>& out);
Err generateRearRiserGeom(const TreadRecord& tread, const SolidBuild& build, Owner<Geometry>& out);
// Lets front and back of the slab follow slanted risers.
Err addFrontAndRearSlantToTreadGeom(const TreadRecord& tread, const SolidBuild& build, Geometry& slab);
Err addNosingGeom(const TreadRecord& tread, const SolidBuild& build, ElementId material, Geometry& target);
// With a wedge behind each slanted riser, and the nosing of a bare tread. `warning` is the flag for what fails.
Err generateFillerGeom(const FillerRecord& filler, const SolidBuild& build, int warning, Owner<Geometry>& out);

// All solids of a row of treads, side by side or as one. A tread that is like the one before is a moved copy of it, as
// far as the generator's reuse level allows: from 1 on, and from 2 on not before the third tread, so that faces keep
// their ids when the first tread changes. After an error the target has the treads before.
Err buildTreadsAndRisers(const Arr<TreadRecord>& treads, const SolidBuild& build, bool join, Geometry& target);
// The blocks of a row of treads, each with ids of its own. After an error all are there that could be made.
Err buildFillerBlocks(const Arr<FillerRecord>& fillers, const SolidBuild& build, int warning,
                      OwnerArr<Geometry>& blocks);
