// Signals that the player has been created or destroyed.
#pragma once

#include <QObject>

class Player;

class PlayerManager : public QObject
{
    Q_OBJECT

public:
    Player *player() const { return current; }
    void setPlayer(Player *player)
    {
        current = player;
        emit playerChanged(player);
    }

signals:
    void playerChanged(Player *player); // null when the player has gone

private:
    Player *current = nullptr;
};
