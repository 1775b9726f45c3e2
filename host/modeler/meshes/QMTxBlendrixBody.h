#pragma once

#include "host/runtime/RSeTransactions.h"

#include <cstdint>
#include <memory>
#include <span>

class QMTxBlendrixContext;
namespace QMM {
struct MESH;
}

// A mesh that is cut, or the flat mesh that a cut gives.
class QMTxBlendrixBody {
 public:
  explicit QMTxBlendrixBody(QMTxBlendrixContext* context);
  virtual ~QMTxBlendrixBody();
  QMTxBlendrixBody(const QMTxBlendrixBody&) = delete;
  QMTxBlendrixBody& operator=(const QMTxBlendrixBody&) = delete;

  QMTxBlendrixContext* GetContext() const { return m_context; }  // not owned
  void SetContext(QMTxBlendrixContext* context) { m_context = context; }

  // Three coordinates a point, three indices a triangle. Copies of a point become one; triangles without area and with
  // indices beyond the points are dropped.
  void InitializeMesh(std::span<const float> values, std::span<const std::uint32_t> indices);

  // The same for a mesh that was measured or imported: it may be open or cracked, and its triangles keep their numbers.
  void InitializeScan(std::span<const float> values, std::span<const std::uint32_t> indices);
  void SetMesh(std::unique_ptr<QMM::MESH> mesh);

  QMM::MESH* GetMesh() const { return m_mesh.get(); }  // null when empty
  std::int32_t GetTriangleCount() const;
  void InvalidateMesh();  // releases the mesh; the body stays

  bool IsDirty() const { return m_dirty; }
  void SetDirty(bool dirty) { m_dirty = dirty; }

 private:
  QMTxBlendrixContext* m_context;
  std::unique_ptr<QMM::MESH> m_mesh;
  bool m_dirty = false;
};

// The same as data beside an object in a document. Its owner fills it again after undo and redo.
class MIxBlendrixBody : public RSeTransactedData, public QMTxBlendrixBody {
 public:
  explicit MIxBlendrixBody(QMTxBlendrixContext* context) : QMTxBlendrixBody(context) {}
  void InvalidateData() override { InvalidateMesh(); }
};
