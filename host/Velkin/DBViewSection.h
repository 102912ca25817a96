#pragma once
#include "Velkin/DBView.h"

// The building cut open by a plane: what lies between the plane and the eye is taken away.
class DBViewSection : public DBView {
  RUNTIME_CLASS(DBViewSection, DBView)
 public:
  DBViewSection() = default;
  DBViewSection(const ControlledDocAccess& access, const XYZ& point, const XYZ& lookingAlong)
      : DBView(access, lookingAlong, DBViewKind::Section), m_point(point) {}

  int getSectionViewType_() const { return 0; }  // 1 would be a detail
  Owner<GenericCutterBase> getCutter() const override;

 protected:
  XYZ getOrigin() const override { return m_point; }
  bool isCutAway(const Element& element) const override;

 private:
  XYZ m_point;
};
