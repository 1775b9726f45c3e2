#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/runtime/RSeRef.h"
#include "host/utility/WString.h"

#include <memory>
#include <vector>

class CachedAssembly;
class Document;
class FWxRenderingStyle;
class RSeObjectObserver;
class TGxSceneNode;

// A part or assembly that is open. While this lives, drawings find the document by its name and follow the changes of
// its bodies; without it their views show what they have stored. It does not own the document, and ends before it.
class ViewedModel {
 public:
  struct Body {
    RSeRef<TGxSceneNode> node;  // a solid; a mesh or a cached body shows only in raster views and as shading
    OlGeMatrix3d place;
    RSeRef<FWxRenderingStyle> colorOfOccurrence;  // that an assembly gives it; empty: it has its own, or its part's
  };

  // An assembly that is open light-weight is viewed as its cached scene has it, until a view needs solids: no part is
  // read, and each edit takes a Reread. This ends before that, too.
  ViewedModel(const WString& name, Document& document, CachedAssembly* lightWeight = nullptr);
  ~ViewedModel();
  ViewedModel(const ViewedModel&) = delete;

  static ViewedModel* Named(const WString& name);  // null when none is open

  Document& GetDocument() const { return m_document; }
  const std::vector<Body>& Bodies() const { return m_bodies; }  // every occurrence that is not hidden, in scene order

  void Reread();      // after bodies or components were added, moved, coloured or deleted; updates its views
  void NeedSolids();  // for precise lines: from now on the models are viewed, and so read

 private:
  WString m_name;
  Document& m_document;
  CachedAssembly* m_cached;  // null when the models are viewed
  std::vector<Body> m_bodies;
  std::vector<std::unique_ptr<RSeObjectObserver>> m_observers;
};
