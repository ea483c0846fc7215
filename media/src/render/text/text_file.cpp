/*
 * Loads a ".txt" file as a string, up to a size limit, and gives an empty string with a log
 * message when there is nothing usable. The bytes are decoded first and checked for binary data
 * afterwards, because UTF-16 text has zero bytes of its own.
 */
#include "media/src/render/text/text_file.h"

#include "engine/foundation/host/logger.h"

#include <QFile>
#include <QTextCodec>

static QString decode_text_file(const QByteArray &bytes)
{
    QTextCodec::ConverterState state; // holds back a character that the size limit has cut in two
    // A byte order mark chooses the codec; without one the text is tried as UTF-8.
    const QTextCodec *codec = QTextCodec::codecForUtfText(bytes, QTextCodec::codecForName("UTF-8"));
    const QString text = codec->toUnicode(bytes.constData(), bytes.size(), &state);
    // An unfinished character at the end is expected only when the limit was reached. In a shorter
    // file it means that this isn't UTF-8.
    const bool broken =
        state.invalidChars > 0 || (state.remainingChars > 0 && bytes.size() < MAX_TEXT_FILE_BYTES);
    return broken ? QTextCodec::codecForName("Windows-1252")->toUnicode(bytes) : text;
}

static QString refuse_text_file(const QString &path, const char *reason)
{
    if (Logger::isEnabled(LEVEL_WARNING))
        log_printf(LEVEL_WARNING, "Text file \"%s\" %s", qUtf8Printable(path), reason);
    return {};
}

QString readTextFile(const QString &path)
{
    // Case matters here: "A.TXT" is refused.
    if (!path.endsWith(".txt"))
        return refuse_text_file(path, "isn't valid, didn't open.");
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        log_printf(LEVEL_ERROR, "Couldn't open text file %s", qUtf8Printable(path));
        return {};
    }
    const QString text = decode_text_file(file.read(MAX_TEXT_FILE_BYTES));
    if (text.contains(QChar::Null))
        return refuse_text_file(path, "holds binary data, not a text.");
    if (text.isEmpty()) // blanks show the background
        return refuse_text_file(path, "has nothing to show.");
    if (!file.atEnd())
        log_printf(LEVEL_WARNING, "Text file \"%s\" is too long: showing its first %d kB.",
                   qUtf8Printable(path), MAX_TEXT_FILE_BYTES / 1024);
    return text;
}
