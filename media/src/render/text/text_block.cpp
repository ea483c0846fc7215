/*
 * Splits a text into lines and long lines into pieces, measures them in the current font, and
 * paints those in sight. A change of the text, the font or the height ends in measure, which
 * places the pieces side by side and works out the extent. paint relies on these places and on the
 * reading order of the pieces, so that it can skip what lies outside without measuring again.
 */
#include "media/src/render/text/text_block.h"

#include "engine/foundation/host/logger.h"

#include <QFontInfo>
#include <QFontMetricsF>
#include <QPainter>
#include <QRegularExpression>
#include <algorithm>
#include <cmath>

namespace
{
struct FontFamily {
    const char *name;
    QFont::StyleHint likeness; // chooses another font where this one isn't installed
};

constexpr FontFamily fontTable[] = {
    {"Arial", QFont::SansSerif}, {"Courier", QFont::TypeWriter}, {"Times New Roman", QFont::Serif},
    {"Script", QFont::Cursive},  {"Georgia", QFont::Serif},      {"Impact", QFont::SansSerif},
};
constexpr int FONT_STYLES = 4;
constexpr int FONT_BOLD = 1;
constexpr int FONT_ITALIC = 2;
constexpr int LONGEST_PIECE = 120; // characters

// How long the first piece of a line is. A piece ends behind a blank where there is one, so that no word
// loses its kerning.
int first_piece_length(const QStringRef &line)
{
    if (line.size() <= LONGEST_PIECE)
        return line.size();
    const int blank = line.left(LONGEST_PIECE).lastIndexOf(' ');
    // A blank in the first half would make the piece too short, so it is ignored: one at 115 gives
    // a piece of 116 characters, one at 40 a cut at 120.
    if (blank >= LONGEST_PIECE / 2)
        return blank + 1;
    // Keeps the two halves of a surrogate pair in the same piece.
    return line.at(LONGEST_PIECE).isLowSurrogate() ? LONGEST_PIECE - 1 : LONGEST_PIECE;
}
} // namespace

TextBlock::TextBlock() : font(fontTable[0].name, 30)
{
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
}

void TextBlock::setText(const QString &newText)
{
    // The pairs stand before the single characters, so that "\r\n" is one break and not two.
    static const QRegularExpression line_break("\r\n|\n\r|[\n\f\r]");
    text = newText;
    pieces.clear();
    lineCount = maxLineLength = 0;
    for (const QString &line : text.split(line_break))
        addLine(line);
    measure();
}

void TextBlock::addLine(QString line)
{
    line.replace('\t', ' ');
    // An empty line gets no piece, but it is counted below and so keeps its height.
    for (QStringRef rest(&line); !rest.isEmpty();) {
        const int length = first_piece_length(rest);
        pieces.push_back({rest.left(length).toString(), lineCount});
        rest = rest.mid(length);
    }
    maxLineLength = std::max(maxLineLength, line.size());
    ++lineCount;
}

void TextBlock::setFont(int index)
{
    if (index < 0 || index >= int(std::size(fontTable)) * FONT_STYLES)
        return;
    // Index 13 is family 3, "Script", with style 1, bold.
    const FontFamily &family = fontTable[index / FONT_STYLES];
    font.setFamily(family.name);
    // Without the second argument the strategy would fall back to its default, and the
    // constructor's choice would be lost.
    font.setStyleHint(family.likeness, font.styleStrategy());
    font.setBold(index & FONT_BOLD);
    font.setItalic(index & FONT_ITALIC);
    const QString used = QFontInfo(font).family();
    if (used != family.name && Logger::isEnabled(LEVEL_WARNING))
        log_printf(LEVEL_WARNING, "Couldn't find font %s: used %s instead", family.name,
                   qUtf8Printable(used));
    // Another font has another line spacing, so the size is fitted and the text measured again.
    setPixelHeight(fontPixelHeight);
}

void TextBlock::setPixelHeight(int height)
{
    fontPixelHeight = std::max(height, 0);
    for (int size = fontPixelHeight;;) {
        font.setPixelSize(std::max(size, 1));
        const int spacing = QFontMetrics(font).lineSpacing();
        if (spacing <= fontPixelHeight || size <= 1)
            break;
        // At a height of 40, a spacing of 50 brings the size from 40 to 32. The factor is below 1
        // and the result is cut down, so the size falls each time and the loop ends.
        size = int(double(fontPixelHeight) / spacing * size);
    }
    measure();
}

void TextBlock::measure()
{
    const QFontMetricsF metrics(font);
    double widest = 0;
    const Piece *before = nullptr;
    for (Piece &piece : pieces) {
        // The first piece of a line starts at 0, the others where the one before ends.
        piece.left = before && before->line == piece.line ? before->left + before->width : 0;
        piece.width = metrics.horizontalAdvance(piece.text);
        widest = std::max(widest, piece.left + piece.width);
        before = &piece;
    }
    constexpr double slant = 0.25; // the last letter of a line leans out of its place
    const double overhang = font.italic() && widest > 0 ? slant * metrics.ascent() : 0;
    extentWidth = int(std::ceil(widest + overhang));
    // lineCount is -1 before the first text, which gives a height of 0. A spacing of at least 1 is
    // what paint gets back from its division.
    extentHeight = std::max(lineCount, 0) * std::max(QFontMetrics(font).lineSpacing(), 1);
}

void TextBlock::paint(QPainter &painter, const QRect &rect) const
{
    // Also keeps the division below from a lineCount of 0 or less, since a piece belongs to a
    // counted line.
    if (pieces.empty())
        return;
    painter.setFont(font);
    painter.setPen(Qt::white);
    const int spacing = extentHeight / lineCount;
    const int ascent = QFontMetrics(font).ascent();
    const int reach = spacing; // how far accents and slanted letters reach beyond their place
    const auto above = [&](const Piece &piece) { return rect.top() + (piece.line + 1) * spacing < -reach; };
    for (auto piece = std::partition_point(pieces.begin(), pieces.end(), above); piece != pieces.end();
         ++piece) {
        // The upper left corner of the piece. drawText wants the baseline, so the ascent is added
        // there.
        const QPointF corner(rect.left() + piece->left, rect.top() + piece->line * spacing);
        if (corner.y() > rect.bottom() + reach)
            break;
        if (corner.x() + piece->width > -reach && corner.x() < rect.right() + reach)
            painter.drawText(corner + QPointF(0, ascent), piece->text);
    }
}
