#pragma once

// Scopes by which the application times long operations, when they last longer than that many seconds. This host has
// no use for the times.
class BlockTimerToJournal {
 public:
  BlockTimerToJournal(const char* name, double /*threshold*/) : m_name(name) {}
  BlockTimerToJournal(const BlockTimerToJournal&) = delete;
  const char* getName() const { return m_name; }

 private:
  const char* m_name;
};

class BlockTimerToXml : public BlockTimerToJournal {
 public:
  using BlockTimerToJournal::BlockTimerToJournal;
};
