/*
 * Holds the one dispatcher that all callers share, built on first use.
 */
#include "Tarvek/VerifyFieldProperties.h"

EventDispatcher<MutableEventPolicy>& VerifyFieldProperties::getDispatcherStatic() {
  static EventDispatcher<MutableEventPolicy> dispatcher;
  return dispatcher;
}
