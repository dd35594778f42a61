// Drives a cart with the keys, as a player does: it only sees the cart as its own peer shows it, late, and so thinks
// ahead.
#pragma once

#include "engine/objects/GameObject.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/player/testing/PlayerCrew.h"

class Chauffeur {
public:
    Chauffeur(PlayingMember& member, GolfCart& cart) : _member(member), _cart(cart) {}

    // Holds the keys that lead there for the next frame; true on arrival. Slow in curves, and backs up when stuck.
    bool DriveTo(Vector3 place, float topSpeed = 8) {
        constexpr float Frame = 0.02f, Ahead = 0.4f; // seconds
        Vector3 here = _cart.transform.Position(), heading = _cart.Forward();
        float turned = SignedAngle(std::exchange(_lastHeading, heading), heading, Vector3::Up());
        _turning = Lerp(_turning, turned / Frame, 0.3f);
        _speed = Lerp(_speed, Dot(here - std::exchange(_lastPlace, here), heading) / Frame, 0.3f);

        Vector3 way = place - here - heading * (_speed * Ahead);
        way.y = 0;
        float angle = SignedAngle(heading, way, Vector3::Up()), left = angle - _turning * Ahead;
        float wanted = Min(topSpeed, Abs(angle) > 60 ? 2.0f : Abs(angle) > 25 ? 3.5f : 8.0f);
        _stuck = Abs(_speed) < 0.3f ? _stuck + 1 : 0;
        if (_stuck > 60) _backwards = 50;
        bool back = _backwards > 0 && _backwards-- > 0;
        Press(back ? 0 : _speed < wanted, back || _speed > wanted + 2, back ? -left : left);
        return way.Length() < (Abs(angle) > 90 ? 3.0f : 1.2f); // or it has just driven past
    }
    void LetGo() { Press(false, false, 0); }

private:
    // Small turns are taps.
    void Press(bool on, bool back, float turn) {
        constexpr int Beat = 15; // frames
        bool taps = Abs(turn) > 4 && float(_frame++ % Beat) < Abs(turn) / 50 * Beat;
        _member.Hold(Key::W, on);
        _member.Hold(Key::S, back);
        _member.Hold(Key::D, taps && turn > 0);
        _member.Hold(Key::A, taps && turn < 0);
    }

    PlayingMember& _member;
    GolfCart& _cart;
    Vector3 _lastPlace, _lastHeading;
    float _speed = 0, _turning = 0;
    int _frame = 0, _stuck = 0, _backwards = 0;
};
