// Helps to build a form whose texts follow the language.
#pragma once

#include <QCoreApplication>
#include <QVariant>
#include <QWidget>
#include <vector>

namespace ScreenCapture
{

// Makes the child widgets of a form and remembers where each text belongs, so that follow can
// translate it again. The strings are kept as pointers, not copied: pass literals, and keep the
// widgets alive as long as the form is used.
class Form
{
public:
    explicit Form(QWidget *owner, const char *name) : owner(owner), context(name)
    {
        owner->setObjectName(name);
    }

    template <class Widget> Widget *make(const char *name, const char *text = nullptr)
    {
        auto *widget = new Widget(owner);
        widget->setObjectName(name);
        // A group box calls its caption "title", whereas labels and buttons have a "text"
        // property. Without a text nothing is recorded, and follow leaves the widget alone.
        if (text)
            setText(widget, widget->inherits("QGroupBox") ? "title" : "text", text);
        return widget;
    }

    void setText(QWidget *widget, const char *property, const char *text)
    {
        show(texts.emplace_back(Text{widget, property, text}));
    }

    // Call this from changeEvent.
    void follow(const QEvent *event) const
    {
        if (event->type() != QEvent::LanguageChange)
            return;
        for (const Text &text : texts)
            show(text);
    }

private:
    struct Text {
        QWidget *widget;
        const char *property;
        const char *source;
    };
    void show(const Text &text) const
    {
        // The form's name is also the translation context, so renaming a form detaches its
        // existing translations.
        text.widget->setProperty(text.property, QCoreApplication::translate(context, text.source));
    }

    QWidget *const owner;
    const char *const context;
    std::vector<Text> texts;
};

} // namespace ScreenCapture
