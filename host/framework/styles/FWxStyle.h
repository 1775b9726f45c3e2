#pragma once

#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeRef.h"
#include "host/utility/WString.h"

#include <cstdint>
#include <vector>

// A named set of values in a document, which objects refer to instead of holding the values themselves. It lies in a
// segment and stands in a collection (FBxStylesManager.h).
class FWxStyle : public RSeIDed {
  RSE_CLASS(FWxStyle)
 public:
  enum FWxStyleEditFlag : std::int32_t {};  // of the dialogs; only handed through

  explicit FWxStyle(const WString& name, FWxStyleEditFlag = {}) : m_name(name) {}
  explicit FWxStyle(const RSeStream* stream) : RSeIDed(stream) {}
  FWxStyle(const FWxStyle& other) : RSeIDed(other), m_name(other.m_name) {}

  // Takes over the values and the name, not the uses.
  virtual FWxStyle& operator=(const FWxStyle& other);
  virtual bool operator==(const FWxStyle& other) const;  // class, name and values
  bool operator!=(const FWxStyle& other) const { return !(*this == other); }  // or == is ambiguous in derived classes

  // Tells those who follow the style that it was edited, and counts it as unedited again.
  virtual void UpdateDependents();
  virtual void GetReferencedStyles(std::vector<RSeRef<FWxStyle>>& styles, std::vector<WString>& names);
  virtual std::int32_t SaveAttributes() { return 1; }
  virtual WString GetStylesCollectionName();  // as users read it
  virtual const char* GetInternalStylesCollectionName() { return ""; }

  const WString& GetStyleName() const { return m_name; }
  void SetStyleName(const WString& name) { m_name = name; }
  void Delete() { delete this; }  // ends a copy that was made for a while

  // Says what was edited; 0 is nothing.
  void MarkEdited(std::uint16_t editWord) { m_editWord = editWord; }

  // Whoever holds the style counts in and out. The count is not stored: users count in again after loading.
  void IncrementUseCount(void* user = nullptr);
  void DecrementUseCount(void* user = nullptr, std::int32_t times = 1);
  std::int32_t GetUseCount() const { return m_useCount; }

 private:
  WString m_name;
  std::uint16_t m_editWord = 0;
  std::int32_t m_useCount = 0;
};

class FWxStyleEditEvent : public RSeEvent {
 public:
  FWxStyleEditEvent(FWxStyle* style, std::int32_t change, std::uint16_t editWord)
      : RSeEvent(style, ObjectChanged, false), m_change(change), m_editWord(editWord) {}

  std::int32_t Change() const { return m_change; }
  std::uint16_t EditWord() const { return m_editWord; }

 private:
  std::int32_t m_change;
  std::uint16_t m_editWord;
};
