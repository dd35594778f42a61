#include "engine/audio/AudioClip.h"

#include "engine/audio/mix/Voice.h"
#include "engine/objects/Peer.h"

#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>

TEST_CASE("recordings are read, and broken ones are reported") {
    std::filesystem::path folder = std::filesystem::temp_directory_path() / "audio-clip-test";
    std::filesystem::create_directories(folder);
    std::string header(
        "RIFF\x2c\0\0\0WAVEfmt \x10\0\0\0\x01\0\x02\0\x22\x56\0\0\x88\x58\x01\0\x04\0\x10\0data\x08\0\0\0",
        44);
    std::ofstream(folder / "Two.wav", std::ios::binary)
        << header << std::string("\x01\0\x02\0\x03\0\xff\xff", 8);
    std::ofstream(folder / "Broken.wav") << "RIFF and no more";
    std::ofstream(folder / "Broken.ogg") << "OggS and no more";

    Peer peer({.contentFolder = folder.string()});
    Peer::Scope scope(peer);
    auto load = [](const char* path) {
        return LoadAsset(Json(path), static_cast<const AudioClip*>(nullptr));
    };
    auto clip = load("Two");
    REQUIRE(clip);
    CHECK(clip == load("Two"));
    CHECK(clip->name == "Two");
    CHECK(clip->channels == 2);
    CHECK(clip->frequency == 22050);
    CHECK(clip->samples == 2);
    CHECK(clip->MakeData()->samples == std::vector<int16_t>{1, 2, 3, -1});
    CHECK(clip->State() == AudioClip::DataState::Unloaded);
    clip->LoadData();
    CHECK(clip->State() == AudioClip::DataState::Loaded);
    CHECK(AudioClip::All() == std::vector{clip});

    CHECK_THROWS_AS(load("Broken"), JsonError);
    std::filesystem::remove(folder / "Broken.ogg");
    CHECK_THROWS_AS(load("Broken"), JsonError);
    std::filesystem::remove_all(folder);
}
