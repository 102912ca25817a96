/*
 * Grows a chain of curve elements outwards from the links it is given, first at the front and then
 * at the back, by following the joins at the curve ends. A side stops where no partner is left; a
 * branch is an error, and a ring ends the search.
 */
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "Velkin/CurveElem.h"
#include "frame/AscendraFailures.h"
#include "railing/element/BaseRailing.h"
#include "railing/symbol/BaseRailingSym.h"

namespace {
Arr<EndInfo> findPartnersAt(const ControlledDocAccess& access, ElementId id, int end) {
  const auto* element = as<CurveElem>(access.getElement(id));
  Arr<EndInfo> partners = element ? element->getCurveDriver()->getElemsAtControlJoin(end) : Arr<EndInfo>();
  // The element itself and joins other than at ends 0 and 1 do not continue a chain.
  std::erase_if(partners, [&](const EndInfo& other) { return other.id == id || other.end > 1; });
  return partners;
}
}  // namespace

// The chain must hold at least one link on entry, and links added before a failure stay in it.
Err BaseRailingSym::gatherCurves(const ControlledDocAccess& access, Arr<DirectedCurveElem>& chain, bool closedForbidden,
                                 int expectedCount, unsigned* messageNumber) {
  const auto fail = [&](Err err, ElementIdSet failing) {
    const bool closes = err == ErrCode::chainCloses;
    // A caller that passes messageNumber gets the number and the precise error, and nothing is
    // posted.
    if (messageNumber) {
      *messageNumber = closes ? 38800 : 38799;
      return err;
    }
    if (ADocument* document = access.getDocument())
      document->postFailure(makeOwner<FailureMessage>(
          closes ? AscendraFailures::RailingDoublyConnected : AscendraFailures::RailingNotConnected,
          std::move(failing)));
    return ErrCode::failed;
  };

  ElementIdSet visited;
  for (const DirectedCurveElem& link : chain) visited.insert(link.id);
  bool isClosed = false;
  for (int side = 0; side < 2 && !isClosed; ++side)
    while (!isClosed) {
      const DirectedCurveElem outermost = side ? chain.back() : chain.front();
      const Arr<EndInfo> partners = findPartnersAt(access, outermost.id, outermost.reversed ? 1 - side : side);
      if (partners.empty()) break;
      if (partners.count() > 1) {
        ElementIdSet branches;
        for (const EndInfo& branch : partners) branches.insert(branch.id);
        return fail(ErrCode::notOneLoop, branches);
      }
      const EndInfo& partner = partners.front();
      isClosed = !visited.insert(partner.id).second;
      if (isClosed && closedForbidden) return fail(ErrCode::chainCloses, {partner.id, outermost.id});
      // A partner that touches the back with its end 1 runs against the chain, and so does one
      // that touches the front with its end 0; both are stored as reversed.
      if (!isClosed) chain.insertAt(side ? chain.size() : 0, {partner.id, partner.end == side});
    }
  return chain.count() == expectedCount ? ErrCode::ok : fail(ErrCode::notOneLoop, {});
}
