// A ratio as ffmpeg prints it, such as "30000/1001".
#pragma once

#include <QStringList>
#include <cstdint>

struct Fraction {
    // 0/0 unless the text has two parts. A part that is no number is 0.
    explicit Fraction(const QString &text)
    {
        const QStringList parts = text.split('/');
        if (parts.size() != 2)
            return;
        numerator = parts[0].toUInt();
        denominator = parts[1].toUInt();
    }

    float toFloat() const { return denominator ? float(numerator) / float(denominator) : 0; }

    uint32_t numerator = 0;
    uint32_t denominator = 0;
};
