/*
 * Copies the run's finished video from the credits player into a folder of the player's own, and
 * tells in a status text how it went. Save and Copy both go through SaveToVideos, which remembers
 * the copy in _savedPath, and differ only in what they do with it. Update follows the export and
 * writes the status only when preparing begins or ends, so that messages from the buttons stay in
 * between.
 */
#include "game/cameras/timelapse/TimelapseShareUI.h"

#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/data/Format.h"
#include "engine/objects/GameObject.h"
#include "engine/services/Desktop.h"
#include "engine/ui/canvas/UiText.h"
#include "game/cameras/timelapse/TimelapseCreditsPlayer.h"
#include "game/words/LocalizationManager.h"

#include <filesystem>

COMPONENT_CLASS(TimelapseShareUI) {
    FIELDS(player, status);
    OPERATION(Save);
    OPERATION(Copy);
}

// Never overwrites another video, and leaves nothing behind if the disk is full.
static void CopyVideo(const std::string& from, const std::string& to) {
    // This check has to come first. copy_file would refuse an existing file as well, but the
    // cleanup below would then delete that other video.
    if (FileExists(to)) throw FileError(fmt::format("'{}' exists", to));
    std::error_code error, ignored;
    std::filesystem::copy_file(from, to, error);
    if (!error) return;
    std::filesystem::remove(to, ignored);
    throw FileError(fmt::format("cannot write '{}': {}", to, error.message()));
}

void TimelapseShareUI::Awake() {
    if (!player) LogError("[TimelapseShareUI] '{}' has no Timelapse Credits Player.", gameObject.name);
    if (!status) LogError("[TimelapseShareUI] '{}' has no Status text.", gameObject.name);
    SetStatus("");
}

void TimelapseShareUI::Update() {
    const TimelapseMp4Export* video = player ? player->Video().get() : nullptr;
    bool isPreparing = video && !video->IsDone();
    // The exchange stands last, so the flag is set only by a real failure. It is never reset, so a
    // failed second attempt isn't logged here again.
    if (video && !isPreparing && !video->Result().ok && !std::exchange(_reportedFailure, true))
        LogError("[TimelapseShareUI] video creation failed: {}", video->Result().error);
    // Goes on only when the state has changed: from false to true the text appears, and from true
    // to false it is cleared or replaced by the failure.
    if (std::exchange(_showingPreparing, isPreparing) == isPreparing) return;
    const char* state = isPreparing          ? "Timelapse_Preparing"
                        : video->Result().ok ? ""
                                             : "Timelapse_SaveFailed";
    SetStatus(*state ? LocalizationManager::Get(state) : "");
}

void TimelapseShareUI::Save() {
    if (!SaveToVideos()) return;
    // The copy exists by now, so a missing file manager costs only a warning, and the status still
    // names the folder.
    if (!Desktop::ShowInFileManager(_savedPath))
        LogWarning("[TimelapseShareUI] no file manager could show '{}'", _savedPath);
    ShowSaved();
}

void TimelapseShareUI::Copy() {
    if (!SaveToVideos()) return;
    // If the clipboard doesn't take the file, the player at least learns where it is.
    if (Desktop::CopyFileToClipboard(_savedPath))
        SetStatus(LocalizationManager::Get("Timelapse_Copied"));
    else
        ShowSaved();
}

bool TimelapseShareUI::SaveToVideos() {
    constexpr const char* Product = "Eggshift";
    // Pressing again uses the same copy, unless it has been deleted or moved since; then a new one
    // is made.
    if (!_savedPath.empty() && FileExists(_savedPath)) return true;
    const TimelapseMp4Export* video = player ? player->Video().get() : nullptr;
    if (video && video->IsDone() && !video->Result().ok) { // there may be room on the disk by now
        player->MakeVideo();
        // MakeVideo replaces the player's export, so the old pointer must not be used any more.
        // The new export is normally still running, so the check below reports that it is being
        // prepared, and the player has to press again later.
        video = player->Video().get();
    }
    if (video && !video->IsDone()) {
        SetStatus(LocalizationManager::Get("Timelapse_Preparing"));
        return false;
    }
    try {
        // Covers a missing player, an export that was never started and one that has failed again;
        // all end in the same message as a failed copy.
        if (!video || !video->Result().ok) throw FileError("there is no video");
        std::string videos = Desktop::VideosFolder();
        if (videos.empty()) {
            LogWarning("[TimelapseShareUI] no Videos folder, using Desktop");
            videos = Desktop::DesktopFolder();
        }
        if (videos.empty()) videos = Desktop::HomeFolder(); // plain systems have neither
        if (videos.empty()) throw FileError("there is no home folder either");
        std::string folder = videos + "/" + Product;
        std::filesystem::create_directories(folder);
        // The time in the name keeps copies apart to the second. If the name is taken all the
        // same, CopyVideo throws.
        std::string path =
            FormatText("{0}/{1} Timelapse {2:yyyy-MM-dd HH-mm-ss}.mp4", {folder, Product, LocalTime()});
        CopyVideo(video->Result().path, path);
        // Set only after the copy has succeeded, or a failed attempt would later pass for a saved
        // one.
        _savedPath = path;
        return true;
    } catch (const std::exception& error) {
        LogError("[TimelapseShareUI] video save failed: {}", error.what());
        SetStatus(LocalizationManager::Get("Timelapse_SaveFailed"));
        return false;
    }
}

void TimelapseShareUI::ShowSaved() const {
    std::string folder = std::filesystem::path(_savedPath).parent_path();
    SetStatus(LocalizationManager::Get("Timelapse_Saved", {folder}));
}

void TimelapseShareUI::SetStatus(std::string text) const {
    if (status) status->text = std::move(text);
}
