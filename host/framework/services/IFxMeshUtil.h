#pragma once

#include "host/framework/model/IFxDocument.h"
#include "host/graphics/values/GRxPoint3f.h"
#include "host/utility/WString.h"

#include <vector>

class MIxBlendrixBody;
class MIxMeshData;
class MIxPartition;
class RSeDatabase;
class TGxSceneNode;

// What the application knows about meshes, for the whole process. It may be missing.
class IFxMeshUtil : public IFxNamedInterface<UTxGuidForIFxMeshUtil, IFxStaticInterface> {
 public:
  static IFxMeshUtil* Find();  // null when it is missing

  // Old documents show a mesh as client graphics: that of client 1 begins an object, those of client 0 belong to it.
  enum EClient : std::int32_t { MemberClient = 0, HeadClient = 1 };
  virtual WString GetClientId(std::int32_t client) const = 0;

  // Makes one mesh object of them; without a head when the document has none.
  virtual void FixClientFeature(RSeRef<TGxSceneNode> head, const std::vector<RSeRef<TGxSceneNode>>& members) = 0;

  // All three keep the number and order of the indices, so that facets keep their colours; an index beyond the points
  // stays one. The first two make one point of those that are equal to so many decimals, the last drops unused ones.
  static constexpr std::int32_t c_usualDecimals = 4;
  virtual void Prepare(MIxMeshData& mesh, std::int32_t decimals) = 0;
  virtual void RemoveDuplicateVertices(std::vector<GRxPoint3f>& points, std::vector<std::uint32_t>& indices,
                                       std::int32_t decimals) = 0;
  virtual void CleanUp(std::vector<GRxPoint3f>& points, std::vector<std::uint32_t>& indices) = 0;

  // Of a mesh body node: its mesh for the toolkit, which stays the model's and may be null; and having the model of a
  // migrated node loaded, which may fail.
  virtual MIxBlendrixBody* GetMeshBody(RSeRef<TGxSceneNode> node) = 0;
  virtual bool ForceLoad(RSeRef<TGxSceneNode> node) = 0;
  virtual RSeRef<MIxPartition> GetPartition(RSeDatabase* database) = 0;  // may be empty
};

// Notes the old objects that it is asked to mend. What only the model knows it asks of those who have one.
class FWxMeshUtil : public IFxMeshUtil, public RSeStaticInterface {
 public:
  struct Object {
    RSeRef<TGxSceneNode> head;
    std::vector<RSeRef<TGxSceneNode>> members;
  };

  FWxMeshUtil();
  static FWxMeshUtil& Get();

  WString GetClientId(std::int32_t client) const override;
  void FixClientFeature(RSeRef<TGxSceneNode> head, const std::vector<RSeRef<TGxSceneNode>>& members) override;

  void Prepare(MIxMeshData& mesh, std::int32_t decimals) override;
  void RemoveDuplicateVertices(std::vector<GRxPoint3f>& points, std::vector<std::uint32_t>& indices,
                               std::int32_t decimals) override;
  void CleanUp(std::vector<GRxPoint3f>& points, std::vector<std::uint32_t>& indices) override;

  MIxBlendrixBody* GetMeshBody(RSeRef<TGxSceneNode> node) override;
  bool ForceLoad(RSeRef<TGxSceneNode> node) override;
  RSeRef<MIxPartition> GetPartition(RSeDatabase* database) override;

  // Each may be null.
  struct Model {
    MIxBlendrixBody* (*meshBodyOf)(TGxSceneNode& node) = nullptr;
    bool (*load)(TGxSceneNode& node) = nullptr;
    RSeRef<MIxPartition> (*partitionOf)(RSeDatabase& database) = nullptr;
  } model;

  std::vector<Object> fixed;
};
