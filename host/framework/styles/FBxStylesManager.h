#pragma once

#include "host/framework/styles/FWxStyle.h"
#include "host/utility/UTxResult.h"

#include <vector>

class RSeMetaContext;
class RSeSegment;

// The styles of one kind in a document. Stored with the document; owns none of them.
class FWxStylesCollection : public RSeIDed {
  RSE_CLASS(FWxStylesCollection)
 public:
  explicit FWxStylesCollection(const char* internalName) : m_internalName(FromUtf8(internalName)) {}
  explicit FWxStylesCollection(const RSeStream* stream) : RSeIDed(stream) {}

  void AddStyle(FWxStyle* style);
  void RemoveStyle(FWxStyle* style);

  FWxStyle* GetDefaultStyle() const;  // the first one, unless set; null when there is none
  void SetDefaultStyle(FWxStyle* style) { m_default = style; }
  FWxStyle* GetStyleByName(const WString& name, std::int32_t = 2) const;  // null when there is none

  const WString& InternalName() const { return m_internalName; }
  const std::vector<RSeRef<FWxStyle>>& Styles() const { return m_styles; }  // some may have been deleted

 private:
  UTxResult PostRestore(RSeMetaContext& context);

  WString m_internalName;
  RSeRef<FWxStyle> m_default;
  std::vector<RSeRef<FWxStyle>> m_styles;
};

// Leads to a document's collections.
class FBxStylesManager {
 public:
  static constexpr const char* c_RenderingCollection = "Rendering";
  static constexpr const char* c_MaterialCollection = "Material";
  static constexpr const char* c_LightingCollection = "Lighting";

  // By the name that the styles in it give. Null when there is none.
  FWxStylesCollection* GetCollection(const char* internalName) const;

  // Makes a collection in the segment. Those of a restored document are known by themselves.
  FWxStylesCollection* MakeCollection(const char* internalName, RSeSegment* segment);
  void AddCollection(FWxStylesCollection* collection) { m_collections.push_back(collection); }

  // A scene option of the document.
  bool GetUseEnhancedMeshes() const { return m_useEnhancedMeshes; }
  void SetUseEnhancedMeshes(bool use) { m_useEnhancedMeshes = use; }

 private:
  std::vector<RSeRef<FWxStylesCollection>> m_collections;
  bool m_useEnhancedMeshes = false;
};
