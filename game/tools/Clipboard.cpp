#include "game/tools/Clipboard.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "game/input/ControlGlyphs.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/services/Achievements.h"
#include "game/words/LocalizedText.h"

COMPONENT_CLASS(Clipboard) {
    FIELDS(pages, pageText, pageObjects, pageNumber, loreBit, startPage, flipSound);
    COMMAND(CmdSetPage);
}

void Clipboard::Awake() {
    Super::Awake();
    if (pages.empty() && pageObjects.empty())
        LogError("[Clipboard] '{}' has no Pages or Page Objects", gameObject.name);
    if (!pages.empty() && !pageObjects.empty())
        LogError("[Clipboard] '{}' has both Pages and Page Objects; only Page Objects are shown",
                 gameObject.name);
    if (pageObjects.empty() && !pageText) LogError("[Clipboard] '{}' has no Page Text", gameObject.name);
    if (loreBit < -1 || loreBit > 30)
        LogError("[Clipboard] '{}' has invalid Lore Bit {} (-1, or 0-30)", gameObject.name, loreBit);
    if (PageCount() > 0 && startPage >= PageCount())
        LogError("[Clipboard] '{}' Start Page {} is past its last page ({})", gameObject.name, startPage,
                 PageCount() - 1);
}

void Clipboard::OnServerStart() {
    Super::OnServerStart();
    syncedPage = ClampPage(startPage);
}

void Clipboard::OnPickUp() {
    const Player* reader = IsServer() && holder ? holder->GetPlayer() : nullptr;
    const PlayerController* controller = reader ? reader->playerController.Get() : nullptr;
    if (controller && loreBit >= 0 && loreBit <= 30)
        Achievements::ServerSetStatBits(controller->steamId, "LORE_MASK", "LORE_READ", 1 << loreBit);
}

// Pages

void Clipboard::Show(int page) {
    if (PageCount() < 1) return;
    _page = ClampPage(page);
    for (int i = 0; i < int(pageObjects.size()); ++i)
        if (pageObjects[size_t(i)]) pageObjects[size_t(i)]->SetActive(i == _page);
    if (pageObjects.empty() && pageText) pageText->SetKey(pages[size_t(_page)]);
    if (!pageNumber) return;
    pageNumber->gameObject.SetActive(PageCount() > 1);
    pageNumber->text = fmt::format("{}/{}", _page + 1, PageCount());
}

void Clipboard::Flip(int delta) {
    int page = ClampPage(_page + delta);
    if (!IsOwner() || page == _page) return;
    Show(page);
    SoundFX::PlayAttached(flipSound, transform);
    Send<&Clipboard::CmdSetPage>(page);
}

// The holder has already turned the page.
void Clipboard::OnSyncedPageChanged(int, int now) {
    if (!IsOwner() || !holder) Show(now);
}

void Clipboard::GetActionPrompts(std::vector<std::string>& prompts) const {
    if (PageCount() < 2) return;
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_NextPage"));
    prompts.push_back(ControlGlyphs::Prompt("secondary", "Prompt_PrevPage"));
}

// Saving

HeldItem::SaveData Clipboard::GetItemSaveData() const {
    SaveData data = Super::GetItemSaveData();
    data["page"] = std::to_string(syncedPage);
    return data;
}

void Clipboard::ApplyItemSaveData(const SaveData& data) {
    SERVER_ONLY();
    Super::ApplyItemSaveData(data);
    if (auto page = SavedNumber(data, "page")) syncedPage = ClampPage(*page);
}
