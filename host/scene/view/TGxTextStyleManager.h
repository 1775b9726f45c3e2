#pragma once

#include "host/graphics/images/GRxTextStyle.h"
#include "host/runtime/RSeVMeta.h"

#include <map>

class CStringArray;
class TGxXMLContext;

enum EAddResult : std::int32_t { AlreadyThere = 0, Added = 1 };

// Text styles by number. All scenes share one; documents and drawings have their own.
class TGxTextStyleManager : public RSeIDed {
  RSE_CLASS(TGxTextStyleManager)
 public:
  static constexpr std::int32_t c_workPlaneLabel = 43001;  // in the one of all scenes from the start

  TGxTextStyleManager() = default;
  explicit TGxTextStyleManager(const RSeStream* stream) : RSeIDed(stream) {}
  TGxTextStyleManager(const TGxTextStyleManager& other) = default;
  TGxTextStyleManager& operator=(const TGxTextStyleManager& other) = default;

  virtual EAddResult AddStyle(std::int32_t id, const GRxTextStyleTemplate& made);
  virtual GRxTextStyle* GetStyle(std::int32_t id);  // null when unknown; stays until the manager goes

  bool Exists(const GRxTextStyleTemplate& made, std::int32_t& id) const;  // sets the id only when found
  const GRxTextStyleTemplate* GetStyleTemplate(std::int32_t id) const;    // null when unknown
  std::int32_t GetAvailableId() const;                                    // above all in use

  virtual void AddToDump(CStringArray& lines);
  virtual void AddToXML(TGxXMLContext* xml) const;

 private:
  std::map<std::int32_t, GRxTextStyle> m_styles;
};
