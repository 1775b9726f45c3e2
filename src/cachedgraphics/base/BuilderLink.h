#pragma once

#include <memory>

class KWxCachedGraphicsSceneBuilder;

// How a node knows the builder of its scene. Nodes end in any order, and the root takes the builder with it: from then
// on the link is empty.
class BuilderLink {
  using Cell = std::shared_ptr<KWxCachedGraphicsSceneBuilder*>;

 public:
  // The builder's end of all links.
  class Anchor {
   public:
    explicit Anchor(KWxCachedGraphicsSceneBuilder* builder)
        : m_cell(std::make_shared<KWxCachedGraphicsSceneBuilder*>(builder)) {}
    Anchor(const Anchor&) = delete;
    Anchor& operator=(const Anchor&) = delete;
    ~Anchor() { *m_cell = nullptr; }

   private:
    friend BuilderLink;
    Cell m_cell;
  };

  BuilderLink() = default;
  explicit BuilderLink(const Anchor& anchor) : m_cell(anchor.m_cell) {}

  KWxCachedGraphicsSceneBuilder* Get() const { return m_cell ? *m_cell : nullptr; }

 private:
  Cell m_cell;
};
