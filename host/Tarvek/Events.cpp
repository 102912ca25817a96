/*
 * Counts observer ids up from 0 and stays at the invalid value once reached.
 */
#include "Tarvek/Events.h"

ObserverId ObserverId::generateGenericObserverId() {
  static ObserverId next = [] {
    ObserverId first;
    first.m_value = 0;
    return first;
  }();
  const ObserverId id = next;
  if (next.isValid()) ++next.m_value;
  return id;
}
