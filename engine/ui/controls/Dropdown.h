// For choosing one of several texts from a list that opens below it.
#pragma once

#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"

class Dropdown : public Selectable, public PointerClickHandler, public SubmitHandler, public CancelHandler {
    COMPONENT(Dropdown, Selectable);

public:
    Ref<UiText> label; // shows the chosen option
    // The list is an inactive child. It contains the row that is copied for each option: the row's text shows
    // the option, and its child "Mark" is active on the chosen one.
    Ref<RectTransform> list;
    Ref<Button> item;
    Event<int> chosen; // by the player; may be the same option again

    const std::vector<std::string>& Options() const { return _options; }
    void SetOptions(std::vector<std::string> options); // raises no event
    int Value() const { return _value; }
    void SetValue(int value); // raises no event

    bool IsOpen() const { return bool(_blocker); }
    static Dropdown* FindOpen(); // null if there is none
    void Open();
    void Close();
    Selectable* ChosenRow() const; // in the open list; null without options

    void OnPointerClick(PointerEvent& event) override;
    void OnSubmit(SubmitEvent& event) override;
    void OnCancel(SubmitEvent& event) override;

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    void PlaceList();

    std::vector<std::string> _options;
    int _value = 0;
    float _listHeight = 0; // at most
    Ref<GameObject> _blocker;
    std::vector<Ref<GameObject>> _items;
};
