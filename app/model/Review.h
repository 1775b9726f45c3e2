#pragma once

#include "framework/nodes/KWxGlyphNode.h"
#include "host/framework/model/PartObjects.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/scene/nodes/TGxImageNode.h"

class CAxViewNode;
class Document;
class KWxClientFeatureNode;
class KWxComponentNode;
class RSeMetaContext;
class TGxPersistentImage;
class UTxResult;

// What a design review leaves in the document of a part.

// A body that the review tool shows in the part without adding it to the model.
class ReviewBody : public RDxClientFeature {
  RSE_CLASS(ReviewBody)
 public:
  explicit ReviewBody(RSeRef<RDxBody> body) : m_body(body) {}
  explicit ReviewBody(const RSeStream* stream) : RDxClientFeature(stream) {}

  MIxBODY GetBody() const { return m_body.HasTarget() ? m_body->GetBody() : MIxBODY(); }
  void SetBody(const MIxBODY& body);  // and tells whoever shows it

 private:
  RSeRef<RDxBody> m_body;
};

// A frame with a title around what a reviewer means. It lies in the plane z = 0 of its placement, around the origin.
class ReviewFrame : public RSeIDed {
  RSE_CLASS(ReviewFrame)
 public:
  ReviewFrame(const WString& title, double width, double height, const OlGeMatrix3d& placement)
      : m_title(title), m_width(width), m_height(height), m_placement(placement) {}
  explicit ReviewFrame(const RSeStream* stream) : RSeIDed(stream) {}

  const WString& Title() const { return m_title; }
  double Width() const { return m_width; }
  double Height() const { return m_height; }
  const OlGeMatrix3d& Placement() const { return m_placement; }

 private:
  WString m_title;
  double m_width = 0, m_height = 0;
  OlGeMatrix3d m_placement;
};

// Marks a point that somebody has remarked on.
class ReviewPin : public KWxGlyphNode {
  RSE_CLASS(ReviewPin)
 public:
  enum EState : std::int32_t { Open = 0, Settled = 1 };

  ReviewPin(const OlGePoint3d& point, EState state) : KWxGlyphNode(point), m_state(state) {}
  explicit ReviewPin(const RSeStream* stream) : KWxGlyphNode(stream) {}

  std::int32_t GetStyleID() override;
  void LoadImages(GRxMarkerStyle* style) override;
  std::int32_t ImageID(TGxRenderContext*) override { return m_state; }

 private:
  EState m_state = Open;
};

// Shows a picture that is stored with the document.
class ReviewPicture : public TGxImageNode {
  RSE_CLASS(ReviewPicture)
 public:
  explicit ReviewPicture(RSeRef<TGxPersistentImage> picture);
  explicit ReviewPicture(const RSeStream* stream) : TGxImageNode(stream) {}

 private:
  void Show();
  UTxResult PostRestore(RSeMetaContext&);

  RSeRef<TGxPersistentImage> m_picture;
};

struct Review {
  RSeRef<KWxComponentNode> part;  // all of these stand below it
  RSeRef<KWxClientFeatureNode> body;
  RSeRef<CAxViewNode> frame;
  RSeRef<ReviewPicture> picture;
};

// Puts a drilled plate into the document, shown as outlines, and a review of it: where it is loaded most, the tool that
// is to stand on it, and remarks.
Review MakeReview(Document& document);
