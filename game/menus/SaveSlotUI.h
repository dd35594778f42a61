// A card for one saved world: what is in it, and buttons to play and delete it.
#pragma once

#include "engine/ui/canvas/UiText.h"
#include "game/save/SaveSlots.h"

#include <functional>

class SaveSlotUI : public Component {
    COMPONENT(SaveSlotUI, Component);

public:
    using Choice = std::function<void(int slot)>;
    void Bind(int index, bool taken, const std::optional<SlotSaveMeta>& meta, Choice onPlay, Choice onDelete);
    std::string Contents() const; // day and money

    void Play() { _onPlay(_index); }
    void Delete() { _onDelete(_index); }

private:
    // Set in content.
    Ref<GameObject> _emptyPanel, _takenPanel, _incompatibleLabel, _unrankedLabel, _finishedLabel;
    Ref<UiText> _header, _dayText, _balanceText;
    Color _incompatibleColor{0.9f, 0.25f, 0.25f};

    int _index = 0;
    Choice _onPlay, _onDelete;
};
