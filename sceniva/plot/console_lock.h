#pragma once

namespace Plot
{

// While the console's user has locked it, the plot neither selects nor edits.
bool refusedByConsoleLock();

} // namespace Plot
