#pragma once

#include "app/drawing/SheetSource.h"
#include "app/drawingviews/Projection.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/graphics/values/GRxMaterial.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"
#include "host/utility/WString.h"

#include <cstdint>
#include <memory>
#include <tuple>
#include <vector>

class CachedAssembly;
class Document;
class FWxRenderingStyle;
class TGxSceneNode;

// A part or assembly that is open. While this lives, drawings find the document by its name and follow its edits: all
// at once before a sheet is next used, and when this ends. Without it their views show what they have stored. It does
// not own the document, and ends before it.
class ViewedModel final : public SheetSource {
 public:
  struct Body {
    RSeRef<TGxSceneNode> node;  // a solid; a mesh or a cached body shows only in raster views and as shading
    RSeRef<TGxSceneNode> live;  // the same, or what a cached body shows once its part is edited; else empty
    MIxBODY solid;              // that the node shows now; null for a mesh or a cached body
    std::uint32_t id = 0;       // of the node, which its live and its cached scene share
    std::vector<std::uint32_t> occurrence;  // the ids of the instances that lead to it
    OlGeMatrix3d place;
    RSeRef<FWxRenderingStyle> colorOfOccurrence;  // that an assembly gives it; empty: it has its own, or its part's
    GRxMaterial material;                         // whoever gives it

    bool operator==(const Body&) const = default;
    auto Outlined() const { return std::tie(node, live, solid, id, occurrence, place); }  // what its lines come from
    bool IsClear() const { return material.GetTransparency() < 1; }
    operator sheet::BodyName() const { return {occurrence, id}; }
  };

  // An assembly that is open light-weight is viewed as its cached scene has it, and no part is read, until a view needs
  // solids. This ends before that, too.
  ViewedModel(const WString& name, Document& document, CachedAssembly* lightWeight = nullptr);
  ~ViewedModel();

  static ViewedModel* Named(const WString& name);  // null when none is open

  Document& GetDocument() const { return m_document; }
  const std::vector<Body>& Bodies() const { return m_bodies; }  // every occurrence that is not hidden, in scene order

  void CatchUp() override;
  void NeedSolids();  // for precise lines: from now on the models are viewed, and so read

 private:
  class News;

  void Collect();  // the bodies, of which there is no news then
  template <class Visit>
  void ForEachView(Visit visit) const;

  WString m_name;
  Document& m_document;
  CachedAssembly* m_cached;  // null when the models are viewed
  std::vector<Body> m_bodies;
  std::unique_ptr<News> m_news;
};
