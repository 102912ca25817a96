#pragma once
#include "Tarvek/Outline.h"
#include "Velkin/DBView.h"

// The building in parallel projection, whole or as far as it lies in a box.
class DBView3d : public DBView {
  RUNTIME_CLASS(DBView3d, DBView)
 public:
  DBView3d() = default;
  explicit DBView3d(const ControlledDocAccess& access, const XYZ& lookingAlong = {-1, 1, -1})
      : DBView(access, lookingAlong, DBViewKind::ThreeD) {}

  void setSectionBox(const Outline& box);  // an empty one: none
  Owner<GenericCutterBase> getCutter() const override;

 private:
  Outline m_sectionBox;
};
