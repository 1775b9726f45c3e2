/*
 * Exits with 0 if the converted text matches, otherwise 1.
 */
#include "host/utility/WString.h"

int main() { return ToUtf8(u"outer") != "outer"; }
