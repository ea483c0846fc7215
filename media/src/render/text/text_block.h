// A text in its font: how large it is, and how it looks. Lines break only where the text says so.
#pragma once

#include <QFont>
#include <QRect>
#include <QString>
#include <vector>

class QPainter;

class TextBlock
{
public:
    TextBlock();

    void setText(const QString &newText);
    // Family x 4 + style: normal, bold, italic, bold italic. Numbers from 24 on change nothing.
    void setFont(int index);
    void setPixelHeight(int height); // the font shrinks until its lines are no further apart

    // Paints the text in white, from the rectangle's top left corner. Parts at negative coordinates, or
    // beyond the rectangle, cost no time.
    void paint(QPainter &painter, const QRect &rect) const;

    bool isEmpty() const { return text.isEmpty(); }
    const QFont &currentFont() const { return font; }
    int pixelHeight() const { return fontPixelHeight; }
    QSize extent() const { return {extentWidth, extentHeight}; }    // in pixels
    QSize characters() const { return {maxLineLength, lineCount}; } // of the longest line, and the lines

private:
    // A line, or a part of a long one: a ticker is one line, of which little is seen at a time.
    struct Piece {
        QString text;
        int line;
        double left = 0; // pixels
        double width = 0;
    };

    void addLine(QString line);
    void measure();

    QString text;
    std::vector<Piece> pieces; // in reading order
    QFont font;
    int fontPixelHeight = 30;
    int extentWidth = -1;
    int extentHeight = -1;
    int maxLineLength = -1;
    int lineCount = -1;
};
