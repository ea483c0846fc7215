#pragma once

class MediaManager;
class Player;

// Offers the basic media package once the player has started, if there is a server to get it from.
void offerBasicMediaAtStart(Player *player, MediaManager *media);
