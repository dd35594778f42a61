// Covers the picture while a session begins or ends, with a status, a bar and something to read, or with the reason why
// it failed. Texts are keys.
#pragma once

#include <string>

class LoadingScreen {
public:
    static LoadingScreen& Current();

    void Show(std::string status);
    void ShowError(std::string key);
    void Hide();
    void SetStatus(std::string status) { _status = std::move(status); }
    void SetProgress(float progress) { _progress = progress; }

    // With the key or a button that leads back in menus, too.
    static bool AsksToLeave();

    bool IsVisible() const { return _visible; }
    const std::string& Status() const { return _status; }
    const std::string& Message() const { return _message; } // a different one each time the screen is shown
    const std::string& Error() const { return _error; }     // empty: none
    float Progress() const { return _progress; }

private:
    bool _visible = false;
    std::string _status, _message, _error;
    float _progress = 0;
};
