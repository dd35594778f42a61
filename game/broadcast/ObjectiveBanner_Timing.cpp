#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/data/Unicode.h"
#include "engine/objects/Time.h"
#include "game/broadcast/ObjectiveBanner.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>

namespace {

bool IsSpace(char16_t letter) {
    return letter == ' ' || letter == '\n' || letter == '\t' || letter == 0xa0 || letter == 0x3000;
}

int NearestWordStart(const std::u16string& text, int index) {
    int length = int(text.size());
    index = Clamp(index, 0, length);
    auto begins = [&](int at) {
        return at >= 1 && at < length && IsSpace(text[size_t(at) - 1]) && !IsSpace(text[size_t(at)]);
    };
    for (int distance = 0; distance <= length; ++distance) {
        if (begins(index - distance)) return index - distance;
        if (begins(index + distance)) return index + distance;
    }
    return index;
}
}

std::vector<int> ObjectiveBanner::SentenceEnds(const std::u16string& text) {
    std::vector<int> ends;
    for (size_t i = 0; i < text.size(); ++i) {
        bool endsHere = std::u16string_view(u".!?").find(text[i]) != std::u16string_view::npos &&
                        (i + 1 == text.size() || IsSpace(text[i + 1]));
        if (text[i] == '\n') {
            size_t last = i;
            while (last > 0 && IsSpace(text[last - 1])) --last;
            endsHere =
                last > 0 && std::u16string_view(u".!?:;,").find(text[last - 1]) == std::u16string_view::npos;
        }
        if (!endsHere) continue;
        size_t next = i + 1;
        while (next < text.size() && IsSpace(text[next])) ++next;
        if (next < text.size()) ends.push_back(int(next));
    }
    ends.push_back(int(text.size()));
    return ends;
}

std::string ObjectiveBanner::Line::SpokenText() const {
    const LocalizationManager* words = LocalizationManager::Instance();
    if (!words) return key;
    auto english = [&](const std::string& wanted) { return words->GetText(wanted, nullptr, "ENGLISH"); };
    std::string text = english(key);
    if (argument.empty()) return text;
    try {
        return FormatText(text, {argumentIsKey ? english(argument) : argument});
    } catch (const FormatError&) {
        return text;
    }
}

ObjectiveBanner::Segments ObjectiveBanner::RetargetToShownText(const Segments& segments,
                                                               const std::string& shown,
                                                               const std::string& spoken) {
    int spokenLength = int(Utf16Length(spoken));
    if (segments.empty() || shown.empty() || segments.back().characters != spokenLength) return segments;
    std::u16string text = ToUtf16(shown);
    std::vector<int> ends = SentenceEnds(text);
    Segments result;
    int before = 0, length = int(text.size());
    for (size_t i = 0; i < segments.size(); ++i) {
        float share = float(segments[i].characters) / float(Max(spokenLength, 1));
        int end = i + 1 == segments.size() ? length
                  : segments.size() == ends.size()
                      ? ends[i]
                      : NearestWordStart(text, RoundToInt(share * float(length)));
        before = Max(before, Min(end, length));
        result.push_back({before, segments[i].start, segments[i].end});
    }
    return result;
}

Routine ObjectiveBanner::TypeSegments(std::string text, float typeSeconds, Segments segments) {
    int total = int(Utf16Length(text)), from = 0;
    if (total == 0) co_return;
    if (segments.empty() || segments.back().characters != total) {
        LogError("[PA] '{}' has no usable segment timings ({} segment(s), reaching character {} of {})",
                 text.substr(0, text.find('\n')), segments.size(),
                 segments.empty() ? -1 : segments.back().characters, total);
        co_await TypeInPaced(0, total, typeSeconds);
        co_return;
    }
    double start = Time::Now();
    for (const PAScript::Segment& segment : segments) {
        int to = Clamp(segment.characters, from, total);
        while (Time::Now() - start < double(segment.start)) co_await NextFrame{};
        co_await TypeInPaced(from, to, rowTypeFraction * Max(0, segment.end - segment.start));
        from = to;
    }
}

Routine ObjectiveBanner::TypeInPaced(int from, int total, float seconds) {
    float each = Max(seconds, 0.05f) / float(Max(total - from, 1));
    int shown = from;
    for (float time = 0; shown < total; time += Time::Delta()) {
        shown = Min(total, from + ToInt(time / each));
        Reveal(shown);
        if (shown < total) co_await NextFrame{};
    }
}
