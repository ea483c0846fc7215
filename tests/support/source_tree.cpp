#include "tests/support/source_tree.h"

// Only this file knows where the tree lies, so that other worktrees can use the compiled rest.
QString source_path(const QString &relative)
{
    return STAGE_SOURCE_DIR "/" + relative;
}
