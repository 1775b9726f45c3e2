#pragma once

class GRxFontManager;
class GRxImage;
class GRxMarkerStyle;

// Makes what drawing needs. Held by the scene manager; draw targets answer it too. The caller owns what it gets until
// something takes it.
class GRxGraphicsFactory {
 public:
  GRxImage* CreateImage();  // without pixels
  GRxMarkerStyle* CreateMarkerStyle();
  GRxFontManager* CreateFontManager();
};
