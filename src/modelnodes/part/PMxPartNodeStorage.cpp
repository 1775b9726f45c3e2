// What older documents hold of a part node, by its version:
//   0 to 3  the part's only body; in version 1 its faces and edges go by their places
//   3, 4    the outlines of features, which component nodes store since
//   0 to 5  no node for the centre of gravity below it

#include "framework/core/SegmentMigration.h"
#include "host/framework/model/ModelObjects.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

namespace {

// The body of an old part on its way into a node of its own.
class BodyInside : public RSeMigrationPacket {
 public:
  BodyInside(const PMxPartNode* part, PMxBodyNode* body) : RSeMigrationPacket(part), m_body(body) {}

  static PMxBodyNode* Of(const PMxPartNode* part) {  // null for a part without
    const auto* packet = RSeMigrationPacketManager::Get().Find<BodyInside>(part);
    return packet ? packet->m_body.GetTarget() : nullptr;
  }

 private:
  RSeRef<PMxBodyNode> m_body;
};

// The two lowest bits of such an id tell the kind.
PassiveFaceEdges IdsOfPlaces(const PassiveFaceEdges& places) {
  const auto idOf = [](std::int32_t place, std::uint32_t kind) {
    return static_cast<std::int32_t>(static_cast<std::uint32_t>(place) << 2 | kind);
  };
  PassiveFaceEdges::Map ids;
  for (const auto& [face, edge] : places.All()) ids.emplace(idOf(face, 1), idOf(edge, 3));
  return ids;
}

}  // namespace

PMxBodyNode* PMxPartNode::m_pBodyNode = nullptr;

void PMxPartNode::LoadMigrate(RSeStream& stream) {
  const std::uint16_t stored = stream.GetMetaContext().GetMT()->Version();
  if (stored <= 3) {
    auto* body = new (RSeMeta<PMxBodyNode>::Get(), RSe::SegmentOf(this)) PMxBodyNode;
    new BodyInside(this, body);  // the runtime deletes it after the load
    m_pBodyNode = body;
    body->m_partNode = this;
    body->m_isDisplayListValid = true;
    RSeCodec<TGxBodyDisplayList>::Load(body->m_bodyDL, stream);
    RSeCodec<PassiveFaceEdges>::Load(body->m_faceEdges.Passive(), stream);
  }
  RSeCodec<GRxMaterial>::Load(m_material, stream);
  if (stored == 3 || stored == 4) ReadFeatureIdOutlineMap(stream);
}

void PMxPartNode::FixPtrsMigrate(RSeMetaContext& context) {
  if (PMxBodyNode* body = BodyInside::Of(this)) RSeCodec<TGxBodyDisplayList>::Fix(body->m_bodyDL, context);
}

UTxResult PMxPartNode::PostRestoreMigrate(RSeMetaContext& context) {
  const std::uint16_t stored = context.GetMT()->Version();
  const auto waitFor = [this](RSeSegment* segment, std::int32_t step) {
    QueueForMigration(this, segment, {RSeMeta<PMxPartNode>::Get(), step}, true);
  };
  constexpr std::int32_t c_findBody = 3, c_addCentreOfGravity = 5;

  UTxResult result;
  if (PMxBodyNode* body = BodyInside::Of(this)) {
    result = RSeCodec<TGxBodyDisplayList>::PostRestore(body->m_bodyDL, context);
    PassiveFaceEdges& ids = body->m_faceEdges.Passive();
    if (stored == 1) ids = IdsOfPlaces(ids);
    if (body->m_bodyDL.GetBuilder()->KnowsPlaces()) ids.TakeIdsForPlaces();
    waitFor(RSe::SegmentOf(GetLogicalComponent()), c_findBody);
    AddChild(body);
  }
  if (stored == 3) CreateFeatureRefOutlineMap(true);
  if (stored <= 5) waitFor(RSe::SegmentOf(this), c_addCentreOfGravity);
  return result;
}
