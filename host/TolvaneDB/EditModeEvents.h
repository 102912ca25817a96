#pragma once
#include "Tarvek/Events.h"
#include "TolvaneDB/EditModeMgr.h"

// What edit modes tell the user interface.

struct OnStartEditingEvent : ConstEvent<OnStartEditingEvent> {
  OnStartEditingEvent(const EditModeMgr* mode, ADocument* document, int code)
      : mode(mode), document(document), code(code) {}
  const EditModeMgr* mode;
  ADocument* document;
  int code;  // the command with which the user goes on
};

// An end is told in the closing transaction, so that what observers change belongs to it; its commit may be refused.
struct OnEndOrCancelEditingEvent : ConstEvent<OnEndOrCancelEditingEvent> {
  OnEndOrCancelEditingEvent(const EditModeMgr* mode, ADocument* document, ElementId editedId, EndEditingMode how)
      : mode(mode), document(document), editedId(editedId), how(how) {}
  const EditModeMgr* mode;
  ADocument* document;
  ElementId editedId;  // invalid when the element went with the mode
  EndEditingMode how;
};

// A command for the application's frame.
struct FrameworkNotice : ConstEvent<FrameworkNotice> {
  static constexpr int refresh = 32776;
  explicit FrameworkNotice(int code, int value = 0) : code(code), value(value) {}
  int code, value;
};
