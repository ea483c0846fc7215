/*
 * Takes memory from the heap and reports to the host when there is none; the caller still gets
 * null and must test for it. Memory from new_block is zeroed, that from mem_alloc and
 * mem_alloc_logged is not.
 */
#include "engine/foundation/tables/block.h"

#include <cstring>

#include "engine/foundation/host/host.h"

namespace
{

void report_no_memory(const char *kind)
{
    host_error_message("Out of memory for general malloc");
    if (kind)
        host_error_message("Out of memory for %s data", kind);
}

} // namespace

void *new_block(size_t size, const char *kind)
{
    // A size of 0 asks for one byte, since calloc may answer 0 with null, which would pass for a
    // lack of memory.
    void *block = size <= largest_block ? calloc(1, size ? size : 1) : nullptr;
    if (!block)
        report_no_memory(kind);
    return block;
}

void *mem_alloc(size_t size)
{
    void *block = malloc(size ? size : 1);
    if (!block)
        report_no_memory(nullptr);
    return block;
}

void *mem_alloc_logged(size_t size, const char *label, const char *owner)
{
    // The sum of the sizes asked for here; frees don't lower it, and it wraps at 32 bits.
    static uint32_t total = 0;
    total += uint32_t(size);
    host_log_debug("size: %s %s %zu %u\n", owner, label, size, total);
    return mem_alloc(size);
}

void mem_free(void *block)
{
    free(block);
}

void mem_free_node(void *node)
{
    free(node);
}

// The copy belongs to the caller. Null gives null without an error message.
char *alloc_text(const char *text)
{
    if (!text)
        return nullptr;
    const size_t size = strlen(text) + 1;
    auto *copy = new_array<char>(size, "text");
    if (copy)
        memcpy(copy, text, size);
    return copy;
}

void free_text(char *text)
{
    free(text);
}
