#pragma once
#include <algorithm>
#include <functional>
#include <vector>

#include "Tarvek/AString.h"

// Each class of events has one dispatcher, `getDispatcherStatic()`, and names its `Policy`: whether observers may
// change the event. Nothing is kept of an event that nobody observes.
class Event {
 public:
  virtual ~Event() = default;
};
struct MutableEventPolicy {
  template <class E>
  using Reference = E&;
};
struct ConstEventPolicy {
  template <class E>
  using Reference = const E&;
};

class ObserverId {
 public:
  ObserverId() = default;
  static ObserverId generateGenericObserverId();  // rising; invalid when all are used up
  bool isValid() const { return *this != ObserverId(); }
  auto operator<=>(const ObserverId&) const = default;

 private:
  std::uint32_t m_value = 0xFFFFFFFF;
};

template <class Policy>
class EventObserver {
 public:
  EventObserver() = default;
  EventObserver(const EventObserver&) = delete;
  virtual ~EventObserver() = default;
  virtual AString getObserverName() const = 0;
  virtual void onEvent(typename Policy::template Reference<Event> event) = 0;
};

template <class Policy>
class EventDispatcher {
 public:
  using Observer = EventObserver<Policy>;
  void registerObserver(ObserverId id, Observer* observer) { m_observers.emplace_back(id, observer); }
  void unregisterObserver(ObserverId id, Observer* observer) { std::erase(m_observers, std::pair(id, observer)); }

  // In order of registration. Observers may come and go meanwhile: neither hears of this event.
  void dispatch(typename Policy::template Reference<Event> event) const {
    for (const auto& registered : std::vector(m_observers))
      if (std::ranges::find(m_observers, registered) != m_observers.end()) registered.second->onEvent(event);
  }

 private:
  std::vector<std::pair<ObserverId, Observer*>> m_observers;
};

// The base of an event E that only tells. Its source file holds CONST_EVENT_DISPATCHER(E).
template <class E>
class ConstEvent : public Event {
 public:
  using Policy = ConstEventPolicy;
  static EventDispatcher<Policy>& getDispatcherStatic();
  void raise() const { getDispatcherStatic().dispatch(*this); }
};
#define CONST_EVENT_DISPATCHER(E)                                           \
  template <>                                                               \
  EventDispatcher<ConstEventPolicy>& ConstEvent<E>::getDispatcherStatic() { \
    static EventDispatcher<ConstEventPolicy> dispatcher;                    \
    return dispatcher;                                                      \
  }

// Hands the events of class E to a function for as long as it lives.
template <class E>
class SelfRegisteringEventObserver : public EventObserver<typename E::Policy> {
  template <class T>
  using Reference = typename E::Policy::template Reference<T>;

 public:
  SelfRegisteringEventObserver(AString name, std::function<void(Reference<E>)> observe)
      : m_name(std::move(name)), m_observe(std::move(observe)) {
    if (m_id.isValid()) E::getDispatcherStatic().registerObserver(m_id, this);
  }
  ~SelfRegisteringEventObserver() override { E::getDispatcherStatic().unregisterObserver(m_id, this); }

  AString getObserverName() const override { return m_name; }
  void onEvent(Reference<Event> event) override { m_observe(static_cast<Reference<E>>(event)); }

 private:
  ObserverId m_id = ObserverId::generateGenericObserverId();
  AString m_name;
  std::function<void(Reference<E>)> m_observe;
};
