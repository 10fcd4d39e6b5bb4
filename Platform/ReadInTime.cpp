#include "Platform/ReadInTime.h"

#include <unistd.h>

namespace Platform
{

void leaveOurFiles() { ::close_range(STDERR_FILENO + 1, ~0U, CLOSE_RANGE_UNSHARE); }

} // namespace Platform
