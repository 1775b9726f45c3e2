// A document with everything that the framework shows: it comes back as it was, or not at all.

#include "app/model/Review.h"

#include "app/model/Document.h"
#include "app/view/Canvas.h"
#include "framework/nodes/KWxClientFeatureNode.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/runtime/RSeMetaContext.h"
#include "host/scene/view/TGxXMLContext.h"

#include <gtest/gtest.h>

namespace {

// A view that stays open.
class Window {
 public:
  explicit Window(const Document& document) : m_view(m_canvas, 0, document.SceneRoot()) {
    m_view.From({0.8, -1.6, 1.5}, BBox({0, 0, 0}, {4, 4, 2}));
  }
  std::vector<std::uint32_t> Pixels() {
    m_canvas.Target().Clear(GRxBuffer::ColorAndDepth);
    m_view.Draw();
    return m_canvas.Target().Picture().colors;
  }

 private:
  Canvas m_canvas{1, 1, 240, 180};
  CanvasView m_view;
};

void Describe(TGxSceneNode& node, TGxXMLContext& xml) {
  const auto element = xml.NewElement(u"shown");
  node.AddToXML(&xml);
  if (const auto* group = dynamic_cast<TGxGroupNode*>(&node))
    for (const RSeRef<TGxSceneNode>& child : group->GetChildren()) Describe(*child.GetTarget(), xml);
}

void Print(const TGxXMLContext::Node& element, std::string& text, int depth = 0) {
  text += "\n" + std::string(depth, ' ') + ToUtf8(element.tag);
  for (const auto& [name, value] : element.attributes) text += " " + ToUtf8(name) + "=" + ToUtf8(value);
  text += " " + ToUtf8(element.text);
  for (const auto& child : element.children) Print(*child, text, depth + 1);
}

std::string XmlOf(const Document& document) {
  TGxXMLContext xml;
  Describe(*document.SceneRoot().GetTarget(), xml);
  std::string text;
  Print(xml.Root(), text);
  return text;
}

TEST(Review, ComesBackAsItWas) {
  Document document;
  MakeReview(document);
  const Document loaded(document.Save());
  const std::string xml = XmlOf(document);
  EXPECT_NE(xml.find("KWxComponentNode"), std::string::npos);
  EXPECT_EQ(XmlOf(loaded), xml);

  const auto picture = Window(document).Pixels();
  EXPECT_EQ(Window(loaded).Pixels(), picture);
  const Document empty;
  EXPECT_NE(Window(empty).Pixels(), picture);
}

TEST(Review, FollowsTheBodyThatItShows) {
  Document document;
  const Review review = MakeReview(document);
  Window window(document);
  const auto atFirst = window.Pixels();

  auto* body = static_cast<ReviewBody*>(review.body->GetClientFeature().GetTarget());
  body->SetBody(mix::make_box(document.Partition(), {2, 2, 1}, OlGeMatrix3d::translation({1, 1, 0.5})));
  const auto replaced = window.Pixels();
  EXPECT_NE(replaced, atFirst);
  EXPECT_EQ(replaced, Window(document).Pixels());

  delete body;
  EXPECT_FALSE(review.body.HasTarget());
  EXPECT_NE(window.Pixels(), replaced);
}

TEST(Review, IsRefusedWholeWhenItsDocumentIsDamaged) {
  const auto image = [](std::int32_t height, std::int32_t width) {
    return [=](RSeStream& stream) {
      stream.Write(true), stream.Write(true);
      stream.Write(height), stream.Write(width);
      for (int i = 0; i < 100; ++i) stream.Write(std::uint8_t{1});
    };
  };
  const struct {
    const char* damage;
    const RSeMetaType* type;
    std::function<void(RSeStream&)> write;
  } cases[] = {
      {"negative size", RSeMeta<TGxPersistentImage>::Get(), image(-2, -2)},
      {"more pixels than bytes", RSeMeta<TGxPersistentImage>::Get(), image(5, 5)},
      {"a size that overflows", RSeMeta<TGxPersistentImage>::Get(), image(0x10000, 0x10000)},
      {"the largest size", RSeMeta<TGxPersistentImage>::Get(), image(INT32_MAX, INT32_MAX)},
      {"an object beyond the document", RSeMeta<KWxClientFeatureNode>::Get(),
       [](RSeStream& stream) {
         for (const std::uint32_t value : {0u, 1000000u, 1u}) stream.Write(value);
       }},
      {"an object of another class", RSeMeta<KWxClientFeatureNode>::Get(),
       [](RSeStream& stream) {
         for (const std::uint32_t value : {0u, 1u, 1u}) stream.Write(value);
       }},
      {"more outlines than bytes", RSeMeta<KWxComponentNode>::Get(),
       [](RSeStream& stream) {
         for (const std::uint32_t value : {0u, 0x30000006u, 0x7fffffffu}) stream.Write(value);
       }},
  };
  Document document;
  MakeReview(document);
  const std::string xml = XmlOf(document);
  for (const auto& [damage, type, write] : cases) {
    SCOPED_TRACE(damage);
    document.Database().StoreAs(type, type->Version(), [&](const void* object, RSeStream& stream) {
      stream.GetMetaContext().GetBaseMT()->_Save(const_cast<void*>(object), stream);
      write(stream);
    });
    const RSeBytes damaged = document.Save();
    RSeDatabase database;
    try {
      database.Restore(damaged);
      ADD_FAILURE() << "was accepted";
    } catch (const UTxException& error) {
      EXPECT_EQ(error.Code(), 0xe00203ed);
    }
    EXPECT_TRUE(database.Segments().empty());
  }
  EXPECT_EQ(XmlOf(document), xml);
  EXPECT_EQ(XmlOf(Document(document.Save())), xml) << "the document in memory is as good as before";
}

}  // namespace
