/*
 * Builds a document with one railing and gives the tests short ways to change it and to read its
 * top rail back as text. Changes go through edit(), which wraps them in a transaction, regenerates
 * and checks that the document has settled. The accessors look their elements up by id at every
 * call, so they still serve after an edit that put another rail in place of the first.
 */
#pragma once
#include "TolvaneDB/MoveElements.h"
#include "Velkin/Path3d.h"
#include "fixtures/RailingFamilies.h"
#include "fixtures/Railings.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/rail/HandRail.h"
#include "railing/rail/RailPathEditModeMgr.h"
#include "railing/rail/RailPathProvider.h"
#include "railing/rail/TopRail.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/HandRailType.h"
#include "railing/type/TopRailType.h"

inline std::string show(OwnerArr<GCurve> curves) {
  CurveLoop loop;
  loop.getCurveArray() = std::move(curves);
  // No curves give an empty text, which is how a rail that has lost its path shows up in path().
  return loop.isEmpty() ? "" : show(loop);
}

// A railing on the ground, 10 feet east and then 6 north, whose top rail runs 3 feet above its path. No transaction is
// open.
class RailTest : public testing::Test {
 protected:
  RailTest() {
    edit([&] {
      const ElementId level = document.addElement(makeOwner<Level>(&document, 0.));
      railingTypeId = defaultRailingType(document);
      railingType().setTopRailHeight(3);
      // Without hand rails the top rail is the one continuous rail that the tests start with.
      railingType().setPrimaryHandRailTypeId(invalidElementId);
      railingType().setSecondaryHandRailTypeId(invalidElementId);
      railingType().setTopRailTypeId(addTopRailType(0));
      const CurveLoop path = polyline({{0, 0, 0}, {10, 0, 0}, {10, 6, 0}});
      railingId = BaseRailing::create(&document, &path, railingTypeId, level)->getId();
    });
  }

  // Every edit must leave the document at rest, and no rail but those of the railings.
  template <class Work>
  void edit(const Work& work) {
    Transaction transaction(&document, "edit");
    work();
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    // The first call may still have work to do; after the second the trace must be empty, which
    // shows that the first one settled everything.
    EXPECT_EQ(document.regenerate(), ErrCode::ok);
    EXPECT_EQ(document.regeneration().trace().toText(), "");
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
    EXPECT_EQ(document.regeneration().findStaleElements().size(), 0u);
    for (const ContinuousRail* each : document.all<ContinuousRail>())
      EXPECT_EQ(each->getRailing()->getContinuousRailId(each->getRailPos()), each->getId());
    EXPECT_EQ(document.all<Path3d>().size(), document.all<ContinuousRail>().size());
  }

  ElementId addTopRailType(double offset) {
    TopRailType* type = TopRailType::create(&document, {});
    type->setOffset(offset);
    return type->getId();
  }
  void setPath(const std::vector<XYZ>& points) {
    const CurveLoop path = polyline(points);
    railing().setPath(&path);
  }
  void extendBothEnds(double length) {
    rail().getTypeFW()->setStartExtensionLength(length);
    rail().getTypeFW()->setEndExtensionLength(length);
  }

  BaseRailing& railing() const { return *document.get<BaseRailing>(railingId); }
  BaseRailingAttr& railingType() const { return *document.get<BaseRailingAttr>(railingTypeId); }
  ContinuousRail& rail() const { return *document.get<ContinuousRail>(railing().getTopRail()); }
  std::string path() const { return show(rail().getPath()); }
  int tagOf(int curve) const { return static_cast<int>(rail().getPath()[curve]->getId()); }
  // A curve's id within the path is its tag, and the Path3d leads from there to the element. The
  // index counts a start extension too, which shifts the railing's own curves by one.
  CurveElem& curveElem(int curve) const {
    return *document.get<CurveElem>(rail().getPath3d()->curveTagToElemId(tagOf(curve)));
  }

  ADocument document;
  ElementId railingId, railingTypeId;
};
