#pragma once
#include "Tarvek/DebugModes.h"
#include "TolvaneDB/EditModeMgr.h"

namespace DebugModes {
extern DebugMode EnableContinuousRailPathEdit;
}

// The mode in which the user edits the extensions of a rail. Its element is the rail's 3D path. The three commands open
// their own transactions.
class RailPathEditModeMgr : public EditModeMgr {
  RUNTIME_CLASS(RailPathEditModeMgr, EditModeMgr)
 public:
  static Err startEditing(ADocument* document, ElementId pathId, int startValue = 0);
  static Err endEditing(ADocument* document);
  static Err cancelEditing(ADocument* document);

  int getInfoType() const override { return AppInfoType::railPathEditMode; }
  bool isOutOfModeElement(const Element& element) const override;
  bool isElementModifiable(const ElemRecAccess& record, bool) const override;
  bool quickRejectElementVisibilityByEditMode(const ElemRecAccess& record) const override;
};

const RailPathEditModeMgr* getRailPathEditModeMgr(const ADocument* document);  // null before the first edit
RailPathEditModeMgr* getRailPathEditModeMgrFW(ADocument* document);            // null when it cannot be written
