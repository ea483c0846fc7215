#pragma once

#include <QValidator>

// A validator or spin box for numbers that takes a comma for a point, whatever the desktop's language is: the
// keypad of many keyboards types one. `Field` has to expect a point.
template <class Field> class TypedNumber : public Field
{
public:
    using Field::Field;
    QValidator::State validate(QString &text, int &cursor) const override
    {
        text.replace(',', '.');
        return Field::validate(text, cursor);
    }
};
