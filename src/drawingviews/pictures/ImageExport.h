#pragma once

#include "host/utility/WString.h"

class GRxImage;

// "image/jpeg" or "image/png", in the case of the path's extension; empty for any other.
WString MimeTypeOf(const WString& path);

// Answers what went wrong; empty when the file is written.
WString ExportImage(GRxImage& image, const WString& path, double dotsPerInch);
