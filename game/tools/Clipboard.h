// Something to read: pages of text, or objects that are shown one at a time. Its holder turns the pages, and everyone
// sees the same one. Picking up a clipboard with lore counts as having found that piece.
#pragma once

#include "game/player/items/HeldItem.h"

class LocalizedText;
class UiText;

class Clipboard : public HeldItem {
    COMPONENT(Clipboard, HeldItem);

public:
    int PageCount() const { return int(pageObjects.empty() ? pages.size() : pageObjects.size()); }
    int Page() const { return _page; } // as shown on this peer

    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    SaveData GetItemSaveData() const override;
    void ApplyItemSaveData(const SaveData& data) override;

    void OnPickUp() override;
    void OnUseStart() override { Flip(1); }
    void OnSecondaryUseStart() override { Flip(-1); }

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnClientStart() override { Show(syncedPage); }

private:
    int ClampPage(int page) const { return Clamp(page, 0, std::max(0, PageCount() - 1)); }
    void Show(int page);
    void Flip(int delta);
    void CmdSetPage(int page) { syncedPage = ClampPage(page); }
    void OnSyncedPageChanged(int before, int now);

    // Set in content
    std::vector<std::string> pages; // text keys
    Ref<LocalizedText> pageText;
    std::vector<Ref<GameObject>> pageObjects; // instead of texts
    Ref<UiText> pageNumber;
    int loreBit = -1; // 0 to 30, one for each piece of lore; -1: none
    int startPage = 0;
    Sound flipSound;

    Sync<int> syncedPage{this, &Clipboard::OnSyncedPageChanged};
    int _page = 0;
};
