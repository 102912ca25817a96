#pragma once
#include <optional>

#include "TolvaneDB/DataAccessToken.h"

class BaseRailingAttr;
class FunctionId;
struct ClassUpgradeContext;

// A part of the patterns of a railing type. The type learns of each change by a caller: its patterns then no longer
// follow its classic parameters. What it changes itself goes through the setters of DataObject.
class BalusterData : public DataObject {
 protected:
  template <class T>
  void edit(T& field, const std::type_identity_t<T>& value) {
    if (changeField(field, value)) onEdited();
  }
  void onEdited() const;
};

// One baluster or post of a railing type: its family, the distances of its instances, and its base and top, each an
// offset above a reference. A reference id is the host, the top rail, or the id of a non-continuous rail. Lengths are
// in feet.
class BalusterInfo : public BalusterData {
  RUNTIME_RECORD(BalusterInfo, NoBase)
 public:
  BalusterInfo() = default;
  BalusterInfo(ElementId balusterFamilyId, const AString& name, int baseReferenceId, int topReferenceId,
               const Arr<double>& spaces, double baseOffset, double topOffset, double offset, bool isPost);
  BalusterInfo(const BalusterInfo&) = default;
  Owner<BalusterInfo> copy() const { return makeOwner<BalusterInfo>(*this); }
  // Through the setters, with their checks.
  BalusterInfo& operator=(const BalusterInfo& other);
  // Exact; whether they are posts does not count.
  bool operator==(const BalusterInfo& other) const;
  // Whether both would fill one place: they have the same family, offset and refreshed heights.
  bool looksLike(const BalusterInfo& other) const;

  AString getName() const { return m_balusterName; }
  // The id of the railing type itself stands for the baluster that its classic parameters describe.
  ElementId getBalusterFamilyId() const { return m_balusterTypeId; }
  bool getIsPost() const { return m_isPost; }
  // One for each instance in a pattern: its distance from the instance before.
  const Arr<double>& getSpaces() const { return m_spaces; }
  double getDistanceFromPreviousOrSpace() const;  // the only space; 0 when there are none or several
  double getBaseOffset() const { return m_botOffset; }
  double getTopOffset() const { return m_topOffset; }
  double getOffset() const { return m_normOffset; }  // across the path

  void setName(const AString& name);
  void setBalusterFamilyId(ElementId balusterFamilyId);
  void setIsPost(bool isPost) { changeField(m_isPost, isPost); }
  void setDistanceFromPreviousOrSpace(double distanceFromPreviousOrSpace);
  void setBaseOffset(double baseOffset);
  void setTopOffset(double topOffset);
  void setOffset(double offset);
  // Of the spaces, unannounced: for copies that are being laid out.
  void scale(double factor);

  // -- References
  static constexpr int getReferenceIdForHost() { return -1; }
  static constexpr int getReferenceIdForTopRail() { return -2; }
  static AString getReferenceNameForHost();
  static AString getReferenceNameForTopRail();

  int getBaseReferenceId() const { return m_baseReferenceId; }
  int getTopReferenceId() const { return m_topReferenceId; }
  bool isIdReferenced(int id) const { return m_baseReferenceId == id || m_topReferenceId == id; }
  // The name of the host when the owner knows no such reference.
  AString getBaseReferenceName() const { return getReferenceName(m_baseReferenceId); }
  AString getTopReferenceName() const { return getReferenceName(m_topReferenceId); }
  bool isValidReferenceName(const AString& name) const;  // in any letter case
  void setBaseReferenceName(const AString& name);
  void setTopReferenceName(const AString& name);

  // A top that is not among the valid ids takes the default, such a base the host.
  void updateBalusterReferenceIds(const crs::Set<int>& validIds, int defaultTopId);
  // From the top rail to this rail, or to the host for 0; and the other way.
  void updateBalustersAttachementForTopRail(int railId);
  void changeBalusterAttachementToTopRail(int railId) { replaceReference(railId, getReferenceIdForTopRail()); }
  // The ends that lost the top rail, unless the user gave them something else since.
  void returnToTopRail();
  // Older documents stored the references by name. The sets hold the words for host and top rail in all languages.
  void upgradeBalusterReferences(const BaseRailingAttr* baseRailingAttr, const crs::Set<AString>& hostNames,
                                 const crs::Set<AString>& topRailNames);

  // -- Heights, as of the last refresh: above the host, or above the railing's path
  void refreshHeights(const BaseRailingAttr* baseRailingAttr);
  bool getBottomFromHost() const { return m_bottom.isFromHost; }
  double getBottomHeight() const { return m_bottom.height; }
  bool getTopFromHost() const { return m_top.isFromHost; }
  double getTopHeight() const { return m_top.height; }

 private:
  friend class BaseRailingAttr;
  struct End {
    bool isFromHost = false;
    double height = 0;
  };

  static End resolve(const BaseRailingAttr& type, int referenceId, double offset, bool staysAtTopRail);
  bool hasOwnHeightAboveHost() const;  // given since the type lost its top rail
  AString getReferenceName(int id) const;
  void setReferenceName(const FunctionId& operation, int& referenceId, bool& awaitsTopRail, const AString& name);
  void replaceReference(int from, int to);
  bool isValidBalusterFamilyId(ElementId id) const;
  bool hasOneSpace() const;
  template <class T>
  void put(T& field, std::type_identity_t<T> value);
  void setBalusterFamilyId_(ElementId id);

  void upgrade_m_botHeightBaseRef_(const AString& name, const ClassUpgradeContext&) { m_olderBaseName = name; }
  void upgrade_m_topHeightBaseRef_(const AString& name, const ClassUpgradeContext&) { m_olderTopName = name; }

  AString m_balusterName;
  Arr<double> m_spaces;
  ElementId m_balusterTypeId;
  double m_botOffset = 0, m_normOffset = 0, m_topOffset = 0;
  int m_baseReferenceId = getReferenceIdForHost(), m_topReferenceId = getReferenceIdForHost();
  bool m_isPost = false;
  // The type has none for a while. An end on the host stays as high as it was.
  bool m_baseAwaitsTopRail = false, m_topAwaitsTopRail = false;
  double m_offsetToLostTopRail = 0;  // of the top

  End m_bottom, m_top;
  std::optional<AString> m_olderBaseName, m_olderTopName;  // from loading until the references are upgraded
};
