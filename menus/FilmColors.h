// The colours that keys and menu rows change. Unless a person keeps them ("KeepKeyColors"), they end with the
// film, and those of the preferences come back.
#pragma once

#include "engine/Listeners.h"
#include "engine/Player.h"

class TFilmColors : TPlayerListener {
public:
    explicit TFilmColors(TPlayer& player);

    template <class T> static void Set(const TPlayer& player, TOption<T>& option, T value)
    {
        option.Use(value);
        if (AreKept(player))
            option.Save();
    }
    static void Reset(const TPlayer& player); // as they are kept; where they are so already, none are kept either
    static void Say(const TPlayer& player, const QString& text); // with the key that takes the change back

private:
    static bool AreKept(const TPlayer& player);
    void ItemOpened() override;
    void BecameIdle(bool restoreWindow) override;

    TPlayer& player;
    QObject listener;
};
