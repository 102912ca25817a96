#pragma once
#include "Tarvek/AObject.h"

class ADocument;

// Information of one type that the document keeps beside its elements; stored and undone with it.
class AppInfo : public AObject, public ReferenceableClass {
  RUNTIME_CLASS(AppInfo, AObject)
 public:
  virtual int getInfoType() const { return 0; }
  ADocument* getDocument() const { return m_document; }
  void preTouchAppInfo();

  static const AppInfo* getAppInfo(const ADocument* document, int type);
  static AppInfo* getAppInfoFW(ADocument* document, int type);  // announces the change
  template <class T>
  static const T* get(const ADocument* document, int type) {
    return as<T>(getAppInfo(document, type));
  }
  template <class T>
  static T* getForWrite(ADocument* document, int type) {
    return as<T>(getAppInfoFW(document, type));
  }

 private:
  friend class ADocument;
  friend class UndoStack;
  ADocument* m_document = nullptr;
};

namespace AppInfoType {
inline constexpr int symbolIdMgr = 2;
inline constexpr int dbViewInfo = 3;
inline constexpr int elementTracking = 14;
inline constexpr int docWarnings = 26;
inline constexpr int paramBindings = 40;
inline constexpr int stairsEditMode = 175;
inline constexpr int railPathEditMode = 177;
inline constexpr int connectedLevels = 201;
inline constexpr int levelLandings = 202;
}  // namespace AppInfoType
