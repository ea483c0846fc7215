/*
 * Turns the fields of an index line into an entry, tests the entry against the disk and turns it
 * back into a line. makeMediaEntry reports no errors: an unreadable number becomes zero, or one
 * for the length, and Entry::check decides later whether the result can be used. indexLine writes
 * the fields in the order in which makeMediaEntry reads them, so the two must change together.
 * Lines hold bare file names, while entries hold full paths.
 */
#include "media/src/library/media_index.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/logger.h"
#include "media/src/library/image_size.h"
#include "media/src/library/media_names.h"

#include <QRegularExpression>
#include <cstdarg>
#include <sys/stat.h>

namespace
{

constexpr float HIGHEST_FRAME_RATE = 100;

// Asks for the log level once, so that a silent check formats no messages.
class Problems
{
public:
    explicit Problems(bool log) : log(log && Logger::isEnabled(LEVEL_WARNING)) {}

    // The object itself counts as argument 1, so the format is 2 and its values start at 3.
    void warn(const char *format, ...) const __attribute__((format(printf, 2, 3)))
    {
        if (!log)
            return;
        va_list arguments;
        va_start(arguments, format);
        Logger::vprintf(LEVEL_WARNING, format, arguments);
        va_end(arguments);
    }

private:
    bool log;
};

// The array is a temporary: its constData() may be used only within the call that it is passed to.
QByteArray shown(const QString &text)
{
    return text.toUtf8();
}

// QFileInfo takes several times as long, and an index asks for thousands of files.
bool is_file(const QString &path)
{
    struct stat status;
    return stat(QFile::encodeName(path), &status) == 0 && S_ISREG(status.st_mode);
}

// Some disks store an umlaut as a letter and its dots, others as one character. A film that came from one to
// the other is still the one that the index names.
QString as_on_disk(const QString &path)
{
    const int name = path.lastIndexOf('/') + 1;
    for (const auto form : {QString::NormalizationForm_D, QString::NormalizationForm_C}) {
        const QString other = path.left(name) + path.mid(name).normalized(form);
        // A plain ASCII name is equal in both forms and costs no disk access here. If the path
        // exists as given, it wins over the other form.
        if (other != path && is_file(other) && !is_file(path))
            return other;
    }
    return path;
}

QString file_name(const QString &path)
{
    return path.mid(path.lastIndexOf('/') + 1);
}

// Fields have neither quotes nor escapes.
bool fits_field(const QString &text)
{
    return !text.contains(',') && !text.contains('\n') && !text.contains('\r');
}

// "film_012_034.jpg" fits library 12, element 34. With more numbers in a row, the last two count,
// since \w+ takes as much as it can.
bool check_thumbnail(const MediaLibrary::Entry &entry, const Problems &problems)
{
    static const QRegularExpression numbers("^\\w+_(\\d\\d\\d)_(\\d\\d\\d).+");
    const QString name = file_name(entry.thumbPath);
    // A thumbnail with a known size has just been read.
    if (entry.thumbWidth < 1 && !is_file(entry.thumbPath)) {
        problems.warn("%u/%u thumb file missing '%s'", entry.library, entry.element,
                      shown(entry.thumbPath).constData());
        return true; // a missing thumbnail is made later
    }
    const QRegularExpressionMatch match = numbers.match(name);
    if (!match.hasMatch()) {
        // These fixed names carry no numbers, so they fit every element.
        if (name == TEXT_THUMBNAIL || name == AUDIO_THUMBNAIL)
            return true;
        problems.warn("Thumb filename doesn't include library/element numbers: '%s'",
                      shown(entry.thumbPath).constData());
        return false;
    }
    const QString library = threeDigitNumber(entry.library), element = threeDigitNumber(entry.element);
    if (match.captured(1) == library && match.captured(2) == element)
        return true;
    problems.warn("Number(s) in thumb filename don't match index: '%s_%s' should be '%s_%s' in %s",
                  shown(match.captured(1)).constData(), shown(match.captured(2)).constData(),
                  shown(library).constData(), shown(element).constData(), shown(entry.mediaPath).constData());
    return false;
}

bool check_values(const MediaLibrary::Entry &entry, const Problems &problems)
{
    bool valid = true;
    if (entry.name.isEmpty()) {
        problems.warn("%u/%u name field empty '%s'", entry.library, entry.element, "");
        valid = false;
    }
    if (entry.width < 1 || entry.height < 1) {
        problems.warn("%u/%u invalid size %d x %d", entry.library, entry.element, entry.width, entry.height);
        valid = false;
    }
    if (entry.length < 1) {
        problems.warn("%u/%u invalid length %d", entry.library, entry.element, entry.length);
        valid = false;
    }
    // Written as a negation so that NaN, for which each comparison is false, is refused too. A
    // rate of 0 passes.
    if (!(entry.frameRate <= HIGHEST_FRAME_RATE)) {
        problems.warn("%u/%u invalid frame rate %f", entry.library, entry.element, double(entry.frameRate));
        valid = false;
    }
    return valid;
}

bool check_media_name(const MediaLibrary::Entry &entry, const Problems &problems)
{
    static const QRegularExpression number("^(\\d\\d\\d)_.+");
    const QString name = file_name(entry.mediaPath);
    const QRegularExpressionMatch match = number.match(name);
    if (!match.hasMatch()) {
        problems.warn("Filename doesn't start with media number: '%s'", shown(entry.mediaPath).constData());
        return false;
    }
    // indexLine writes this name unchanged, so a comma in it would shift the fields behind it.
    if (!fits_field(name)) {
        problems.warn("Filename can't stand in the index: '%s'", shown(entry.mediaPath).constData());
        return false;
    }
    const QString element = threeDigitNumber(entry.element);
    if (match.captured(1) == element)
        return true;
    problems.warn("Number in filename doesn't match index: '%s' should be '%s' in %s",
                  shown(match.captured(1)).constData(), shown(element).constData(),
                  shown(entry.mediaPath).constData());
    return false;
}

// The frame rate, cut to a whole number. An invalid one becomes a value that every check refuses.
float whole_frame_rate(const QString &field)
{
    // Outside this range the cast to uint32_t would be undefined. "29.97" gives 29, "-0.5" and
    // plain text give 0, and "-1" or "nan" gives about 4.29 billion, far above HIGHEST_FRAME_RATE.
    const double rate = field.toDouble();
    return rate > -1 && rate < UINT32_MAX ? float(uint32_t(qMax(rate, 0.0))) : float(UINT32_MAX);
}

// 3000000000 becomes 2147483647 rather than a negative number. Text and negative numbers give 0,
// which check_values refuses as a width or height.
int32_t size_field(const QString &field)
{
    return int32_t(qMin(field.toUInt(), uint32_t(INT32_MAX)));
}

} // namespace

bool MediaLibrary::Entry::check(bool log) const
{
    const Problems problems(log);
    bool valid = isValidIndex(library, element);
    if (!valid)
        problems.warn("Invalid index %u/%u", library, element);
    // &= runs the next test even after a failure, so the log names several problems of one entry
    // at once.
    valid &= check_thumbnail(*this, problems);
    valid &= check_values(*this, problems);
    if (!is_file(mediaPath)) {
        problems.warn("%u/%u media file missing '%s'", library, element, shown(mediaPath).constData());
        valid = false;
    }
    return valid && check_media_name(*this, problems);
}

QString MediaLibrary::Entry::indexLine() const
{
    // The reader splits at commas, so "Alps, north" is written as "Alps_ north". The entry itself
    // keeps its name.
    QString shownName = name;
    for (QChar &c : shownName)
        if (c == ',' || c == '\n' || c == '\r')
            c = '_';
    QStringList fields = {QString::number(library), QString::number(element),
                          file_name(thumbPath),     shownName,
                          QString::number(width),   QString::number(height),
                          QString::number(length),  QString::number(double(frameRate), 'g', 6),
                          file_name(mediaPath),     QString::number(serial)};
    if (kept > 0)
        fields += QString::number(kept);
    return fields.join(',') + '\n';
}

// Contents holds one such object for all its lines, so the paths aren't worked out again for each.
MediaFolders::MediaFolders()
    : thumbnails(QDir(dataFilePath(THUMBNAIL_FOLDER, {})).absolutePath() + '/'),
      media(QDir(mediaFilePath({})).absolutePath() + '/')
{
}

QString mediaPathOf(const QStringList &fields, const QString &libraryFolder, const MediaFolders &folders)
{
    // Without a library folder the path lies right in the media folder. Contents::mayStore refuses
    // such an entry even if a file is there.
    const QString folder = libraryFolder.isEmpty() ? QString() : libraryFolder + '/';
    return folders.media + folder + fs_safe_name(fields[8]);
}

// Fields 0 to 8 must be there, as their number isn't tested here. Serial and `kept` may be absent.
MediaLibrary::Entry makeMediaEntry(const QStringList &fields, const QString &libraryFolder,
                                   const MediaFolders &folders)
{
    MediaLibrary::Entry entry;
    entry.library = fields[0].toUInt();
    entry.element = fields[1].toUInt();
    entry.thumbPath = folders.thumbnails + fs_safe_name(fields[2]);
    const QSize thumbnail = imageFileSize(entry.thumbPath);
    entry.thumbWidth = thumbnail.width();
    entry.thumbHeight = thumbnail.height();
    entry.name = fields[3];
    entry.width = size_field(fields[4]);
    entry.height = size_field(fields[5]);
    // A length of 0 counts as 1, so that it doesn't make check_values refuse the entry.
    entry.length = qMax(size_field(fields[6]), 1);
    entry.frameRate = whole_frame_rate(fields[7]);
    entry.mediaPath = as_on_disk(mediaPathOf(fields, libraryFolder, folders));
    if (fields.size() > 9)
        entry.serial = fields[9].toUInt();
    if (fields.size() > 10)
        entry.kept = fields[10].toLongLong();
    return entry;
}

bool MediaLibrary::isReadableLine(const QString &line, const QString &libraryFolder)
{
    // Only the text up to the first line break counts. A line with an eleventh field, `kept`, is
    // refused here, and so is a folder with a blank, whose name nameFolders wouldn't take.
    const QStringList fields = line.split('\n').first().split(',');
    return (fields.size() == 9 || fields.size() == 10) && !libraryFolder.contains(' ') &&
           makeMediaEntry(fields, libraryFolder).check(false);
}
