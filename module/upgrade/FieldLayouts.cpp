// Tells the host, when it asks, how the types on which the field tables rest are laid out in this module.
#include <deque>

#include "Lumora/GCurve.h"
#include "Lumora/Pick.h"
#include "Sorvik/SweepHelper.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/ElementIdIndexPairSet.h"
#include "Tarvek/HostOrLinkElementId.h"
#include "Tarvek/Trf.h"
#include "Tarvek/VerifyFieldProperties.h"
#include "Tarvek/XYZ.h"
#include "layout/StairsRunLayoutInfo.h"
#include "railing/baluster/BalusterVariants.h"
#include "railing/drawing/RailingCurveLoopData.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingCurveOverrides.h"
#include "railing/path/RailingSweepPath.h"
#include "railing/path/RailingSweepSegment.h"
#include "railing/path/RailingSweepSegmentProjectionData.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/rail/ContinuousRailOverrides.h"
#include "railing/rail/HandRail.h"
#include "railing/rail/TopRail.h"
#include "railing/rail/symbol/ContinuousRailSymbol.h"
#include "railing/sketch/RailingCurveData.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/symbol/RailingSymbolSteps.h"
#include "railing/type/BalusterInfo.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/BalusterPlacement.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/ContinuousRailType.h"
#include "railing/type/HandRailType.h"
#include "railing/type/NonContinuousRailInfo.h"
#include "railing/type/NonContinuousRailStructure.h"
#include "railing/type/ParamDefBalusterSymbol.h"
#include "railing/type/PostPattern.h"
#include "railing/type/StairsRailingAttr.h"
#include "railing/type/TopRailType.h"
#include "stairs/annotation/CutMarkType.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/annotation/StairsPathType.h"
#include "stairs/component/StairsLogicJoin.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/editing/StairsControls.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunCellBase.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/StairsStraightRunCell.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"
#include "stairs/run/winder/StairsWinderPattern.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportCell.h"
#include "stairs/support/StairsSupportGeomRef.h"
#include "stairs/support/StairsSupportType.h"
#include "stairs/support/StairsWinderRunSupportCell.h"

namespace {

// The class record is asked for only with the event: some come into being at the first request.
struct TypeLayout : VerifyFieldProperties::TolvaneClass {
  // A pointer to the function and not its result, so that filling the table does not call it.
  ARuntimeClass* (*getRecord)();

  // Can be called any number of times: it changes only a copy, and the stored layout stays without
  // a record.
  void report(VerifyFieldProperties& event) const {
    // The copy keeps just the base part, which is what the event takes; getRecord is cut off and
    // called through this object instead.
    VerifyFieldProperties::TolvaneClass record = *this;
    record.runTimeClass = getRecord();
    event.verify(record);
  }
};

// Size and alignment are what the compiler uses for T in this module, with its own settings and
// headers. T must be a complete type here, which is why the header of each listed type is included
// above. It also needs a static s_GetARunTimeClass of the signature that getRecord has.
template <class T>
TypeLayout layoutOf(const char* declarationFile) {
  // The inner braces fill the base and the second value is getRecord. This works only while
  // TypeLayout and its base remain aggregates: a constructor or a virtual function in either would
  // stop it from compiling. The designated fields must keep the order of their declaration, and
  // those not named get their defaults.
  return {{.declarationFile = declarationFile, .size = sizeof(T), .alignment = alignof(T)}, &T::s_GetARunTimeClass};
}

template <class T>
TypeLayout generated(const char* declarationFile) {
  TypeLayout layout = layoutOf<T>(declarationFile);
  // The one difference from layoutOf; size, alignment and record are found in the same way.
  layout.isGenerated = true;
  return layout;
}

// A value type, with the size and alignment that its declaration states.
TypeLayout plain(TypeLayout layout, std::uint64_t size, std::uint64_t alignment) {
  layout.plainValueFlags = 257;
  // These numbers are written out by hand in the table, while `size` and `alignment` come from the
  // compiler. Both pairs travel with the event. Filling in sizeof here would make them agree by
  // construction, and a changed type could no longer be told from its declaration.
  layout.declaredSize = size;
  layout.declaredAlignment = alignment;
  return layout;
}

// One row of the table below: a type, its layout, and how many observers answer for it.
struct VerifiedType {
  // The name that the observers are registered under. It is typed separately from the template
  // argument, so renaming a type means changing both.
  const char* name;
  TypeLayout layout;
  // Rows that leave it out get one observer. ElementId has 29, all with the same layout; if one
  // more declaration file came to rest on it, the number would have to become 30.
  int numObservers = 1;  // one for each declaration file that rests on it
};

// Each row joins a name with its layout. Several types may share a declaration file, as the two
// from railingcurveoverrides.decl do. `plain` takes a finished layout and so goes around either
// helper: ContinuousRailOverride is generated and plain, with 2 bytes at alignment 1, while
// ElementId is plain only, with 8 bytes at alignment 8. A new type needs its header above and a
// row here. When a plain type changes its size, the numbers in its row must change along with its
// declaration.
std::vector<VerifiedType> verifiedTypes() {
  return {
      {"BalusterInfo", generated<BalusterInfo>("elem/balusterinfo.decl")},
      {"BalusterPattern", generated<BalusterPattern>("elem/balusterpattern.decl")},
      {"BalusterPlacement", generated<BalusterPlacement>("elem/balusterplacement.decl")},
      {"ContinuousRail", layoutOf<ContinuousRail>("elem/continuousrail.decl")},
      {"ProfileData", layoutOf<ProfileData>("elem/continuousrail.decl")},
      {"ContinuousRailJoinInfoCell", generated<ContinuousRailJoinInfoCell>("elem/continuousrailjoininfo.decl")},
      {"ContinuousRailOverride", plain(generated<ContinuousRailOverride>("elem/continuousrailoverride.decl"), 2, 1)},
      {"ContinuousRailSymbol", generated<ContinuousRailSymbol>("elem/continuousrailsymbol.decl")},
      {"ContinuousRailType", layoutOf<ContinuousRailType>("elem/continuousrailtype.decl")},
      {"CutMarkType", layoutOf<CutMarkType>("elem/kbz_cutmarktype.decl")},
      {"HandRail", layoutOf<HandRail>("elem/kbz_handrail.decl")},
      {"HandRailType", layoutOf<HandRailType>("elem/kbz_handrailtype.decl")},
      {"MultistoryStairs", generated<MultistoryStairs>("elem/kbz_multistorystairs.decl")},
      {"MultistoryStairsDataCell", generated<MultistoryStairsDataCell>("elem/multistorystairsdatacell.decl")},
      {"NonContinuousRailInfo", generated<NonContinuousRailInfo>("elem/noncontinuousrailinfo.decl")},
      {"NonContinuousRailStructure", generated<NonContinuousRailStructure>("elem/noncontinuousrailstructure.decl")},
      {"NumberSystem", generated<NumberSystem>("elem/kbz_numbersystem.decl")},
      {"PostPattern", generated<PostPattern>("elem/postpattern.decl")},
      {"RailingCurveLoopData", layoutOf<RailingCurveLoopData>("elem/railingcurveloopdata.decl")},
      {"RailingCurveConnectionOverrides", layoutOf<RailingCurveConnectionOverrides>("elem/railingcurveoverrides.decl")},
      {"RailingCurveOverrides", layoutOf<RailingCurveOverrides>("elem/railingcurveoverrides.decl")},
      {"RailingSketchCurveData", generated<RailingSketchCurveData>("elem/railingsketchcurvedata.decl")},
      {"RailingSweepPath", generated<RailingSweepPath>("elem/railingsweeppath.decl")},
      {"RailingSweepSegment", generated<RailingSweepSegment>("elem/railingsweepsegment.decl")},
      {"RailingSweepSegmentProjectionData",
       generated<RailingSweepSegmentProjectionData>("elem/railingsweepsegmentprojectiondata.decl")},
      {"StairsCommonRunCell", layoutOf<StairsCommonRunCell>("elem/kbz_stairscommonruncell.decl")},
      {"StairsRunAndLanding", layoutOf<StairsRunAndLanding>("elem/kbz_stairscomponent.decl")},
      {"StairsElement", generated<StairsElement>("elem/kbz_stairselement.decl")},
      {"StairsLogicJoin", layoutOf<StairsLogicJoin>("elem/kbz_stairsjoin.decl")},
      {"StairsLanding", layoutOf<StairsLanding>("elem/kbz_stairslanding.decl")},
      {"StairsLandingDragControl", layoutOf<StairsLandingDragControl>("elem/stairslandingcontrol.decl")},
      {"StairsLandingType", layoutOf<StairsLandingType>("elem/kbz_stairslandingtype.decl")},
      {"StairsLockControl", generated<StairsLockControl>("elem/stairslockcontrol.decl")},
      {"StairsPathElement", layoutOf<StairsPathElement>("elem/kbz_stairspathelement.decl")},
      {"StairsPathType", layoutOf<StairsPathType>("elem/kbz_stairspathtype.decl")},
      {"BaseRailing", generated<BaseRailing>("elem/stairsrailing.decl")},
      {"BaseRailingAttr", generated<BaseRailingAttr>("elem/stairsrailingattr.decl")},
      {"ParamDefBalusterSymbol", generated<ParamDefBalusterSymbol>("elem/stairsrailingattr.decl")},
      {"StairsRailingAttr", generated<StairsRailingAttr>("elem/stairsrailingattr.decl")},
      {"BaseRailingSym", generated<BaseRailingSym>("elem/stairsrailingsym.decl")},
      {"BaseRailingSymBaseGStep", generated<BaseRailingSymBaseGStep>("elem/stairsrailingsym.decl")},
      {"paramsAndId", generated<paramsAndId>("elem/stairsrailingsym.decl")},
      {"StairsRun", layoutOf<StairsRun>("elem/kbz_stairsrun.decl")},
      {"StairsRunCellBase", layoutOf<StairsRunCellBase>("elem/kbz_stairsruncellbase.decl")},
      {"StairsRunEndControl", layoutOf<StairsRunEndControl>("elem/stairsruncontrol.decl")},
      {"StairsRunType", layoutOf<StairsRunType>("elem/kbz_stairsruntype.decl")},
      {"StairsSketchedRunCell", layoutOf<StairsSketchedRunCell>("elem/kbz_stairssketchedruncell.decl")},
      {"StairsSpiralRunCell", layoutOf<StairsSpiralRunCell>("elem/kbz_stairsspiralruncell.decl")},
      {"StairsStraightRunCell", layoutOf<StairsStraightRunCell>("elem/kbz_stairsstraightruncell.decl")},
      {"StairsSupport", layoutOf<StairsSupport>("elem/kbz_stairssupport.decl")},
      {"StairsSupportGeomRef", layoutOf<StairsSupportGeomRef>("elem/kbz_stairssupport.decl")},
      {"StairsLandingSupportCell", layoutOf<StairsLandingSupportCell>("elem/kbz_stairssupportcell.decl")},
      {"StairsSketchedRunSupportCell", layoutOf<StairsSketchedRunSupportCell>("elem/kbz_stairssupportcell.decl")},
      {"StairsSpiralRunSupportCell", layoutOf<StairsSpiralRunSupportCell>("elem/kbz_stairssupportcell.decl")},
      {"StairsStraightRunSupportCell", layoutOf<StairsStraightRunSupportCell>("elem/kbz_stairssupportcell.decl")},
      {"StairsSupportCell", layoutOf<StairsSupportCell>("elem/kbz_stairssupportcell.decl")},
      {"StairsWinderRunSupportCell", layoutOf<StairsWinderRunSupportCell>("elem/kbz_stairssupportcell.decl")},
      {"StairsSupportType", layoutOf<StairsSupportType>("elem/kbz_stairssupporttype.decl")},
      {"StairsType", layoutOf<StairsType>("elem/kbz_stairstype.decl")},
      {"StairsBalancedPattern", layoutOf<StairsBalancedPattern>("elem/kbz_stairswinderpattern.decl")},
      {"StairsMathematicalPattern", layoutOf<StairsMathematicalPattern>("elem/kbz_stairswinderpattern.decl")},
      {"StairsSinglePointPattern", layoutOf<StairsSinglePointPattern>("elem/kbz_stairswinderpattern.decl")},
      {"StairsWinderPattern", layoutOf<StairsWinderPattern>("elem/kbz_stairswinderpattern.decl")},
      {"StairsWinderRunCell", layoutOf<StairsWinderRunCell>("elem/kbz_stairswinderruncell.decl")},
      {"TopRail", layoutOf<TopRail>("elem/kbz_toprail.decl")},
      {"TopRailType", layoutOf<TopRailType>("elem/kbz_toprailtype.decl")},
      {"ElementId", plain(layoutOf<ElementId>("host/elementid.decl"), 8, 8), 29},
      {"ElementIdIndexPairSet", layoutOf<ElementIdIndexPairSet>("host/elementid.decl"), 1},
      {"HostOrLinkElementId", plain(layoutOf<HostOrLinkElementId>("host/roomboundingitem.decl"), 8, 4), 2},
      {"StairsLogicJoinInfo", layoutOf<StairsLogicJoinInfo>("host/externaltypes.decl"), 1},
      {"StairsRunLayoutInfo", layoutOf<StairsRunLayoutInfo>("host/externaltypes.decl"), 1},
      {"GLine", layoutOf<GLine>("host/gnode.decl"), 1},
      {"XYZ", plain(layoutOf<XYZ>("host/xyz.decl"), 24, 8), 4},
      {"Trf", plain(layoutOf<Trf>("host/trf.decl"), 96, 8), 1},
      {"GeomRef", layoutOf<GeomRef>("host/externaltypes.decl"), 1},
  };
}

// Exists for its constructor and destructor alone: the one object below registers the observers
// when the module is loaded and keeps them until it is unloaded. Nothing else refers to it, so a
// linker that drops unreferenced objects from a static library would drop the registration too,
// without an error.
class FieldLayoutObservers {
 public:
  // Runs during static initialization, when objects of other source files may not be constructed
  // yet. The table therefore only takes the addresses of the record functions and calls none of
  // them.
  FieldLayoutObservers() {
    // The table is a temporary that lives until the loop ends. Each observer outlives it, so the
    // lambda holds a copy of the layout; a reference to `type` would dangle by the time the event
    // arrives. The inner loop repeats the same name and layout, so XYZ, with 4, is registered four
    // times.
    for (const VerifiedType& type : verifiedTypes())
      for (int i = 0; i < type.numObservers; ++i)
        m_observers.emplace_back(type.name,
                                 [layout = type.layout](VerifyFieldProperties& event) { layout.report(event); });
  }

 private:
  // A deque leaves its elements where they are when it grows at the end. The observers register
  // themselves, so their addresses have to last; a vector would move them on growth, and would not
  // compile if they cannot be moved.
  std::deque<SelfRegisteringEventObserver<VerifyFieldProperties>> m_observers;
} fieldLayoutObservers;

}  // namespace
