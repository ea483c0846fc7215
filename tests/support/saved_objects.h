#pragma once
// The whole show as it would be saved, for a comparison with what an undo brings back.

#include <QByteArrayList>
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <gtest/gtest.h>

#include "engine/showfile/show_file.h"

// The records of all objects. Their order doesn't count: what comes back goes to the end of its list.
inline QByteArrayList saved_objects()
{
    char *text = nullptr;
    size_t size = 0;
    FILE *file = open_memstream(&text, &size);
    for (SaveStage stage : {SAVE_SETTINGS, SAVE_PATCH, SAVE_PALETTES, SAVE_GROUPS, SAVE_CUES, SAVE_STACKS})
        show_write_stage(file, stage, "");
    fclose(file);
    QByteArrayList records;
    for (const QByteArray &record : QByteArray(text, int(size)).replace(";\n", "\f").split('\f'))
        if (const QByteArray plain = record.trimmed(); !plain.isEmpty() && !strchr("\\TY", plain[0]))
            records += plain;
    free(text);
    std::sort(records.begin(), records.end());
    return records;
}

inline testing::AssertionResult show_is(const QByteArrayList &expected)
{
    const QByteArrayList present = saved_objects();
    if (present == expected)
        return testing::AssertionSuccess();
    const auto first_only_in = [](const QByteArrayList &a, const QByteArrayList &b) {
        QByteArrayList only;
        std::set_difference(a.begin(), a.end(), b.begin(), b.end(), std::back_inserter(only));
        return only.value(0).toStdString();
    };
    const std::string has = first_only_in(present, expected), lacks = first_only_in(expected, present);
    // Long records differ somewhere in the middle.
    const auto same = size_t(std::ranges::mismatch(has, lacks).in1 - has.begin());
    const auto part = [same](const std::string &record) {
        return record.substr(0, 40) + " ... " +
               record.substr(std::min(record.size(), same - std::min(same, size_t(60))), 400);
    };
    return testing::AssertionFailure() << "has:\n" << part(has) << "\nlacks:\n" << part(lacks);
}
