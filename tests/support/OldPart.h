#pragma once

#include "bodydl/solid/TGxBodyDLEntity.h"
#include "framework/core/Children.h"
#include "framework/outlines/PMxFeatureOutline.h"
#include "host/framework/model/PartObjects.h"
#include "host/modeler/bodies/mix.h"
#include "tests/support/OldVersion.h"
#include "tests/support/PartFixture.h"

template <class... M>
void Write(RSeStream& stream, const M&... values) {
  (RSeCodec<M>::Save(values, stream), ...);
}

// The next save says of display lists that they know their entities by their places in the body.
inline void StoreBuildersWithPlaces(Document& document) {
  StoreAs<TGxBodyDLBuilder>(document, 1, [](const TGxBodyDLBuilder& builder, RSeStream& stream) {
    constexpr std::uint16_t c_aspects = 7;
    const RSeRef<TGxDisplayList> none, top(builder.GetDisplayList()), faces(builder.GetFaceList()),
        edges(builder.GetEdgeList()), vertices(builder.GetVertexList());
    Write(stream, top, c_aspects, faces, edges, vertices, none, none, builder.GetLODs(), 0.0, 3.0);
  });
}

// A document that is to be saved in an older version.
class OldDocument : public ShownPart {
 public:
  void StoreBody(std::uint16_t version) {
    StoreAs<PMxBodyNode>(document, version, [this, version](const PMxBodyNode& stored, RSeStream& stream) {
      auto& body = const_cast<PMxBodyNode&>(stored);
      Write(stream, body.GetPartNode(), body.GetNodeId(), body.GetFlags(), body.GetBody());
      WriteContent(body, stream);
      if (version >= 4) Write(stream, body.GetSubType());
      if (version >= 6) Write(stream, std::int32_t{77});
    });
  }

  void AddPart(const MIxBODY& modelerBody) {
    auto* another = RSe::New<PMxPartNode>(document.Graphics(), RSe::New<RDxPart>(document.Model()));
    document.SceneRoot()->AddChild(another);
    PMxBodyNode& node = part.Add(modelerBody);
    part.Node().RemoveChild(&node);
    another->AddChild(&node);
  }

  // Up to version 3 the part's node holds the body itself.
  void StorePart(std::uint16_t version) {
    StoreAs<KWxComponentNode>(document, version >= 5 ? 2 : 0,
                              [version](const KWxComponentNode& part, RSeStream& stream) {
                                Write(stream, part.GetLogicalComponent());
                                if (version >= 5) Write(stream, part.FeatureOutlines());
                              });
    StoreAs<PMxPartNode>(document, version, [this, version](const PMxPartNode& part, RSeStream& stream) {
      if (version <= 3) WriteContent(*FindChild<PMxBodyNode>(part).GetTarget(), stream);
      Write(stream, part.GetFaceMaterial());
      if (version == 3 || version == 4) Write(stream, part.FeatureOutlines());
    });
    for (PMxPartNode* node : ChildrenOf<PMxPartNode>(*document.SceneRoot().GetTarget())) {
      node->ReFacetBeforeSaving();
      if (version > 3) continue;
      for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(*node)) body->Placement()->storage = RSe::Transient;
    }
  }

  // Entities are known by their places in the body.
  void StorePlaces() {
    m_hasPlaces = true;
    StoreAs<TGxBodyDLEntity>(document, 1, [this](const TGxBodyDLEntity& entity, RSeStream& stream) {
      Write(stream, IdOf(entity.GetEntity().GetEntity()), entity.GetUserData());
    });
    StoreBuildersWithPlaces(document);
  }

  PassiveFaceEdges::Map IdsOf(PMxBodyNode& body) const {
    PassiveFaceEdges::Map ids;
    for (const MIxFACE& face : mix::get_all_faces(body.GetModelerBody()))
      for (const MIxEDGE& edge : mix::get_all_edges(face)) ids.emplace(IdOf(face), IdOf(edge));
    return ids;
  }

 private:
  std::int32_t IdOf(const MIxENTITY& entity) const {
    if (!m_hasPlaces) return MIxDualCurrency(entity, MIxDualCurrency::c_anyType).GetId();
    const MIxENTITY body = mix::find_owning_entity(entity);
    const auto placeIn = [&](const auto& all) { return std::ranges::find(all, entity) - all.begin(); };
    return static_cast<std::int32_t>(mix::is_FACE(entity) ? placeIn(mix::get_all_faces(body)) << 2 | 1
                                                          : placeIn(mix::get_all_edges(body)) << 2 | 3);
  }
  void WriteContent(PMxBodyNode& body, RSeStream& stream) const { Write(stream, *body.GetBodyDL(), IdsOf(body)); }

  bool m_hasPlaces = false;
};
