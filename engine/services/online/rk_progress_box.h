// A progress dialog that shows at once and stays above other windows.
#pragma once

#include <QProgressDialog>

class RKProgressBox : public QProgressDialog
{
    Q_OBJECT

public:
    RKProgressBox(const QString &label, int minimum, int maximum, QWidget *parent = nullptr)
        : QProgressDialog(label, tr("Cancel"), minimum, maximum, parent)
    {
        setAutoReset(false);
        setMinimumDuration(0);
        setMinimumSize(300, 200);
        setWindowFlag(Qt::WindowStaysOnTopHint);
    }
};
