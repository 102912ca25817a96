/*
 * Keeps a document's warnings in step with the conditions that posters report, and gives the plain
 * record its order, its message and the check of its elements. updateWarning compares what is kept
 * with what is reported before it changes anything.
 */
#include "TolvaneDB/PostedWarning.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDBCore/HostFailures.h"

RUNTIME_CLASS_IMPL(PostedWarning, 1)
RUNTIME_CLASS_IMPL(BasicWarning, 1, makeADDEntry("m_id", &Self::m_id), makeADDEntry("m_type", &Self::m_type))

Err PostedWarning::updateWarning(const ControlledDocAccess& access, bool condition) const {
  ADocument* document = access.getDocument();
  if (!document) return ErrCode::ok;
  const ADocWarnings* warnings = ADocWarnings::get(document);
  const bool isKept = warnings && warnings->getKept().contains(*this);
  if (isKept == condition) return ErrCode::ok;
  // Write access is asked for only past the comparison, so a repeated report leaves nothing for
  // undo.
  KeptWarnings& kept = ADocWarnings::getForWrite(*document).getKept();
  if (condition)
    kept.keep(*this);
  else
    kept.withdraw(*this);
  return ErrCode::ok;
}

Owner<PostedWarning> PostedWarning::internalCopy() const { return cloneAs(*this); }

bool PostedWarning::isStillValid(const ControlledConstDocAccess& access) const {
  ElementIdSet ids;
  elemsPosted(ids);
  // A record that posts no elements is valid at all times, as all_of is true for an empty set.
  return std::all_of(ids.begin(), ids.end(), [&](ElementId id) { return access.getElement(id) != nullptr; });
}

int BasicWarning::internalCompare(const PostedWarning& other) const {
  // The cast holds only for records of one class, which the caller must see to.
  const auto& basic = static_cast<const BasicWarning&>(other);
  const auto order = std::pair(m_type, m_id) <=> std::pair(basic.m_type, basic.m_id);
  return order < 0 ? -1 : order > 0;
}

Owner<FailureMessage> BasicWarning::createBasicFailureMessage(const ControlledConstDocAccess&, bool) const {
  auto message = makeOwner<FailureMessage>(WarningFailures::BasicWarning);
  const AString text = Enum::getText<BasicWarningType>(static_cast<BasicWarningType::Enum>(m_type));
  if (!text.isEmpty()) message->setDescriptionText(text);
  message->setRefsToShow({m_id});
  return message;
}
