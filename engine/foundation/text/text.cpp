/*
 * Formats, parses, compares and decodes texts, mostly as QString. The IPv4 functions build on each
 * other: ip_to_bytes calls ip_to_qstring, which is ip_to_bold_qstring with an empty mask. File
 * contents go through decode_bytes to find the encoding before text_decode unifies the line ends.
 * Texts bound for fixed buffers end up in qstr_to_utf8_buf, which shortens its argument to match
 * what was stored; qstr_to_cbuf passes it a copy to spare the caller's text.
 */
#include "engine/foundation/text/text.h"

#include <QTextCodec>
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <vector>

const char *text_true_false(bool value)
{
    return value ? "true" : "false";
}

const char *text_yes_no(bool value)
{
    return value ? "yes" : "no";
}

const QString &empty_qstring()
{
    static const QString empty("");
    return empty;
}

QString text_blanks_to_underscores(QString &text)
{
    text.replace(' ', '_');
    return text;
}

QString text_elide(const QString &text, int maximum)
{
    if (text.size() <= maximum)
        return text;
    // There is no room for the dots here, so the text is just cut; a negative maximum gives an
    // empty text.
    if (maximum < 3)
        return text.left(std::max(maximum, 0));
    // With a maximum of 8, "Moving head" becomes "Movin...".
    return text.left(maximum - 3) + "...";
}

QString text_random(int count)
{
    static const char alphabet[] = "0123456789_abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
    QString text(std::max(count, 0), '?');
    // The size without the closing zero keeps that zero out of the result.
    for (int i = text.size() - 1; i >= 0; --i)
        text[i] = QLatin1Char(alphabet[rand() % (sizeof alphabet - 1)]);
    return text;
}

static int octet(uint32_t word, int index)
{
    return (word >> (8 * index)) & 0xFF;
}

QString ip_to_qstring(uint32_t address)
{
    return ip_to_bold_qstring(address, 0);
}

QByteArray ip_to_bytes(uint32_t address)
{
    return ip_to_qstring(address).toLatin1();
}

QString ip_to_bold_qstring(uint32_t address, uint32_t mask)
{
    QString text;
    for (int i = 0; i < 4; ++i) {
        const QString number = QString::number(octet(address, i));
        text += i > 0 ? "." : "";
        text += octet(mask, i) ? "<b>" + number + "</b>" : number;
    }
    return text;
}

float parse_length(const QString &text, uint8_t *ok)
{
    // The order matters: "mm" ends in "m".
    static const struct {
        const char *name;
        float metres;
    } units[] = {{"mm", 0.001f}, {"cm", 0.01f}, {"m", 1}, {"/", 0.3048f}, {"'", 0.3048f}, {"\"", 0.0254f}};

    QString number = text.trimmed();
    float metres = 0.001f;
    for (const auto &unit : units) {
        if (number.endsWith(QLatin1String(unit.name))) {
            metres = unit.metres;
            number.remove(QLatin1String(unit.name));
            break;
        }
    }
    bool is_number = false;
    const float value = number.toFloat(&is_number);
    // toFloat also accepts "inf" and "nan", which are no lengths.
    is_number = is_number && std::isfinite(value);
    if (ok)
        *ok = is_number;
    // A failure gives 0 just as a typed "0" does; only `ok` tells them apart.
    return is_number ? value * metres : 0;
}

QString format_byte_size(uint32_t bytes)
{
    static const char *const units[] = {"bytes", "KB", "MB", "GB", "TB"};
    float value = bytes;
    size_t unit = 0;
    // The second condition keeps the index within the table. 1536 is divided once and gives 1.50
    // with "KB".
    while (value >= 1024 && unit + 1 < std::size(units)) {
        value /= 1024;
        ++unit;
    }
    return QString::number(value, 'f', 2) + ' ' + units[unit];
}

int text_edit_distance(const QString &a, const QString &b)
{
    // Row i holds the distances between the first i characters of `a` and each beginning of `b`. Two rows
    // back is as far as a swap of neighbours looks.
    std::array<std::vector<int>, 3> rows;
    for (auto &row : rows)
        row.resize(b.size() + 1);
    // From an empty beginning of `a`, j insertions are needed.
    for (int j = 0; j <= b.size(); ++j)
        rows[0][j] = j;
    for (int i = 1; i <= a.size(); ++i) {
        const auto &before = rows[(i - 1) % 3];
        auto &row = rows[i % 3];
        row[0] = i;
        for (int j = 1; j <= b.size(); ++j) {
            const int cost = a[i - 1] == b[j - 1] ? 0 : 1;
            row[j] = std::min({before[j] + 1, row[j - 1] + 1, before[j - 1] + cost});
            // A swap continues from the distance before both characters, so "ab" to "ba" costs 1.
            // A swapped pair isn't edited again: "ca" to "abc" costs 3, although a swap and an
            // insertion between the two letters would make 2.
            if (i > 1 && j > 1 && a[i - 1] == b[j - 2] && a[i - 2] == b[j - 1])
                row[j] = std::min(row[j], rows[(i - 2) % 3][j - 2] + cost);
        }
    }
    // The rows are reused in turn, so the last one lies at a.size() % 3. For an empty `a` that is
    // the first row, which holds b.size().
    return rows[a.size() % 3][b.size()];
}

QString text_longest_common_substring(const QString &a, const QString &b)
{
    int start = 0, longest = 0;
    for (int i = 0; i < a.size(); ++i) {
        for (int k = 0; k < b.size(); ++k) {
            int length = 0;
            while (i + length < a.size() && k + length < b.size() && a[i + length] == b[k + length])
                ++length;
            // Only a longer run replaces the found one, so the earliest in `a` wins a tie. Without
            // a common character both values stay 0 and the result is empty.
            if (length > longest) {
                start = i;
                longest = length;
            }
        }
    }
    return a.mid(start, longest);
}

bool text_regex_has_match(const QString &text, const QString &pattern,
                          QRegularExpression::PatternOptions options)
{
    // The match may lie anywhere in the text unless the pattern anchors it. An invalid pattern
    // gives false.
    return QRegularExpression(pattern, options).match(text).hasMatch();
}

static QString decode_bytes(const QByteArray &bytes)
{
    // With nullptr as the default, a codec comes back only when a byte-order mark is found.
    if (const QTextCodec *marked = QTextCodec::codecForUtfText(bytes, nullptr))
        return marked->toUnicode(bytes);
    QTextCodec::ConverterState state;
    const QString text = QTextCodec::codecForName("UTF-8")->toUnicode(bytes.data(), bytes.size(), &state);
    // One invalid sequence is enough to decode the whole text again as windows-1252. A lone byte
    // E9, for example, isn't valid before an ASCII letter in UTF-8, but is an accented e there.
    return state.invalidChars ? QTextCodec::codecForName("windows-1252")->toUnicode(bytes) : text;
}

QString text_decode(const QByteArray &bytes)
{
    // The pairs must go first, or each "\r\n" would become two line ends.
    return decode_bytes(bytes).replace("\r\n", "\n").replace('\r', '\n');
}

void qstr_to_cbuf(const QString &text, char *buffer, size_t size)
{
    QString copy = text;
    qstr_to_utf8_buf(copy, buffer, size);
}

void qstr_to_utf8_buf(QString &text, char *buffer, size_t size)
{
    if (size == 0) {
        buffer[0] = 0;
        return;
    }
    // Each UTF-16 unit takes at least one byte in UTF-8, so nothing beyond `size` units can fit.
    // Cutting here spares the loop below many single steps.
    if (size_t(text.size()) > size)
        text.truncate(int(size));
    QByteArray bytes = text.toUtf8();
    // Room for the zero is part of the condition: "abé" takes 4 bytes, so a buffer of 4 gets "ab"
    // and two zeros. Chopping half of a surrogate pair leaves a high surrogate at the end, which
    // has to go as well.
    while (size_t(bytes.size()) >= size || (!text.isEmpty() && text.at(text.size() - 1).isHighSurrogate())) {
        text.chop(1);
        bytes = text.toUtf8();
    }
    memcpy(buffer, bytes.constData(), bytes.size());
    memset(buffer + bytes.size(), 0, size - bytes.size());
}

QByteArray name_allowed_chars(const char *name, int maximum)
{
    QByteArray allowed;
    // Skipped characters count towards the maximum, too: "a b-c" with a maximum of 3 gives "ab".
    for (int i = 0; i < maximum && name[i]; ++i) {
        const char c = name[i];
        if ((c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' ||
            c == '_')
            allowed += c;
    }
    return allowed;
}

bool text_ext_equals(const char *name, const char *extension)
{
    const char *found = strchr(name, '.');
    // The extension includes its dot, and case matters. A name without a dot matches nothing.
    return found && strcmp(found, extension) == 0;
}
