#include "Terbin/SiteSurface.h"
#include "TolvaneDB/ADocument.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "railing/element/BaseRailing.h"

// What other modules of the host ask about railings.

void DLLAccess_AscendraDBImpl::addDefaultStairsRailingType(ADocument* document) {
  BaseRailing::addDefaultStairsRailingType(document);
}

bool DLLAccess_AscendraDBImpl::isBaseRailing(const Element* element) const { return as<BaseRailing>(element); }

void DLLAccess_AscendraDBImpl::setRailingHostId(ADocument* document, ElementId railingId, ElementId hostId) {
  if (auto* railing = document->get<BaseRailing>(railingId)) railing->setHostId(hostId);
}

ElementId DLLAccess_AscendraDBImpl::getRailingHostId(const ADocument* document, ElementId railingId) const {
  const auto* railing = document->get<BaseRailing>(railingId);
  return railing ? railing->getHostId() : invalidElementId;
}

void DLLAccess_AscendraDBImpl::registerRailingsWithSiteSurfaces(ADocument* document) {
  for (const BaseRailing* railing : document->all<BaseRailing>())
    if (auto* site = as<SiteSurface>(railing->getHost())) site->addHostedRailing_(railing->getId());
}
