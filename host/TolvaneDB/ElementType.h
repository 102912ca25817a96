#pragma once
#include "TolvaneDB/Element.h"

class SymbolIdMgr;

// The kinds of views in which a type is not offered, by number.
class RejectedViewRules {
 public:
  bool viewTypeIsInRange(int viewType) const { return viewType >= 0 && viewType < 32; }
  void setBit(int viewType, bool rejected) { m_bits = rejected ? m_bits | 1u << viewType : m_bits & ~(1u << viewType); }
  bool isRejected(int viewType) const { return viewTypeIsInRange(viewType) && m_bits >> viewType & 1; }

 private:
  unsigned m_bits = 0;
};

// What happens to a type when the standards of one project are taken over into another.
struct TransferStandardsOptions {
  bool isTransferable = false;
};

// Base of all types and symbols. Names compare without case; that they are unique is the caller's work.
class ElementType : public Element {
  RUNTIME_CLASS(ElementType, Element)
 public:
  ElementType() = default;
  explicit ElementType(const ControlledDocAccess& access);

  AString getName() const override { return m_name; }
  bool hasName() const override { return true; }
  void setName(const AString& name);

  // A copy with fields, parameters and owned objects, without an id.
  virtual Owner<ElementType> createIdenticalSymbol() const;
  // Whether the other type may replace this one.
  bool isSimilarType(const ElementType& other) const { return isSimilarTypeImpl(other); }
  // Called once the type stands in its document.
  virtual void postDocAdd() {}
  virtual bool isInplaceFamSym() const { return false; }

  // -- What the host's lists and commands ask
  virtual RejectedViewRules getRejectedViewRules() const { return {}; }
  // The family under which users find the type, and the number of the partition that it goes to.
  virtual void getFamilyNameAndPartitionType(AString& /*name*/, int* /*partitionType*/ = nullptr,
                                             TransferStandardsOptions* = nullptr) const {}
  // The command that makes an instance of this type, with its preparation; -1 for none.
  virtual int getCreateInstanceCommand(const ADocument*, Owner<InstancePreparer>&) const { return -1; }
  virtual bool canCreateInstanceOfSymbolInFamily() const { return false; }
  virtual bool allowMirrorOrRotateZforInstance() const { return true; }
  void dumpElem(ADumpContext& context) const override;

 protected:
  virtual bool isSimilarTypeImpl(const ElementType& other) const {
    return other.getRuntimeClass_() == getRuntimeClass_();
  }

 private:
  AString m_name;
};

// What a command needs to know before the user places an instance.
class InstancePreparer {
 public:
  InstancePreparer(int group, ElementId typeId) : m_group(group), m_typeId(typeId) {}
  virtual ~InstancePreparer() = default;
  // Makes the type the default of its group.
  virtual void setSIMDef(SymbolIdMgr* defaults) const;
  int getGroup() const { return m_group; }
  ElementId getTypeId() const { return m_typeId; }

 private:
  int m_group;
  ElementId m_typeId;
};
