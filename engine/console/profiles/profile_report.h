#pragma once
// What a profile has changed, as lines of rich text for the user.

#include <QCoreApplication>
#include <QStringList>
#include <type_traits>
#include <utility>

class ProfileReport
{
    Q_DECLARE_TR_FUNCTIONS(SetShowSettings)

public:
    static QString translated(const char *text) { return tr(text); }

    // The values, texts or whole numbers, stand for %1, %2 and so on.
    template <typename... Values> void add(const char *text, const Values &...values)
    {
        if constexpr (sizeof...(values))
            lines += tr(text).arg(as_text(values)...);
        else
            lines += tr(text);
    }

    // Adds the line only when the setting had another value; then it gives true.
    template <typename Setting, typename... Values>
    bool set(Setting &setting, std::type_identity_t<Setting> target, const char *text,
             const Values &...values)
    {
        const bool changed = std::exchange(setting, target) != target;
        if (changed)
            add(text, values...);
        return changed;
    }

    QStringList lines;

private:
    static QString as_text(const QString &text) { return text; }
    static QString as_text(qint64 number) { return QString::number(number); }
};
