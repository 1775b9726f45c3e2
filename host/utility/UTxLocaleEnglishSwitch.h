#pragma once

// English numbers in formatted text while it lives. Format always writes them, so there is nothing to switch.
struct UTxLocaleEnglishSwitch {
  UTxLocaleEnglishSwitch() {}
};
