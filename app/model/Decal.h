#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/modeler/MIxENTITY.h"
#include "host/runtime/RSeRef.h"
#include "host/scene/nodes/TGxAttribute.h"

class PMxBodyNode;
class RSeCloneCommander;
class TGxBodyDisplayList;
class TGxDecalTexturePrimAttr;
class TGxPersistentImage;
class UTxResult;

// A picture on a face. Hangs on the node of the face's body and is stored with it.
class Decal : public TGxAttribute {
  RSE_CLASS(Decal)
 public:
  // The placement takes the picture, a square from 0 to 1 in x and y, to where it lies, seen from +z. From there it
  // either falls straight onto the face or is wrapped around it.
  Decal(const MIxFACE& face, RSeRef<TGxPersistentImage> picture, const OlGeMatrix3d& placement, bool isWrapped);
  explicit Decal(const RSeStream* stream);
  ~Decal() override;

  static void PutAllOn(const PMxBodyNode& node, const MIxFACE& face, TGxBodyDisplayList& list);

 private:
  void PutOn(const MIxFACE& face, TGxBodyDisplayList& list) const;
  void ShowPicture();
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostClone(Decal* source, RSeCloneCommander* commander);

  std::int32_t m_face = -1;  // its id in the modeller
  RSeRef<TGxPersistentImage> m_picture;
  SmartPtr<TGxDecalTexturePrimAttr> m_texture;
  std::int32_t m_image = -1;  // that it has given to the textures; a stored or cloned number is somebody else's
};

// A square picture around a point, facing along the cross product of the two directions.
OlGeMatrix3d Placed(const OlGePoint3d& centre, OlGeVector3d right, OlGeVector3d up, double size);

// A round sign of four quarters on a yellow label, stored in that segment.
RSeRef<TGxPersistentImage> DrawSign(RSeSegment* segment);
