#pragma once

class KWxCOGNode;

// A centre of gravity is worked out when it is shown, and again at each change of its component while it stays so.
void SetShown(KWxCOGNode& centre, bool shown);
