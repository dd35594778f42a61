#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/testing/Bench.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/layout/LayoutGroup.h"

namespace {

// Fifty rows of a box with nine texts.
struct Page {
    Peer peer{{}};
    Peer::Scope scope{peer};
    Canvas& canvas = GameObject::Create("Canvas").Add<Canvas>();
    UiText* last = nullptr;

    Page() {
        canvas.kind = Canvas::InWorld; // joined even without a graphics device
        canvas.gameObject.Add<RowLayout>().vertical = true;
        for (int row = 0; row < 50; ++row) {
            auto& box = GameObject::Create("Row", &canvas.transform).Add<UiImage>();
            box.gameObject.Add<RowLayout>();
            for (int column = 0; column < 9; ++column) {
                last = &GameObject::Create("Cell", &box.transform).Add<UiText>();
                last->text = fmt::format("cell {} of row {}", column, row);
            }
        }
        Canvas::UpdateAll();
    }
};

void UpdateSame(benchmark::State& state) {
    Page page;
    for (auto _ : state) Canvas::UpdateAll();
    AimForTime(state, 0.3);
}
BENCHMARK(UpdateSame)->Name("a canvas of 500 elements that stay as they are")->Unit(benchmark::kMillisecond);

void UpdateChanged(benchmark::State& state) {
    Page page;
    int count = 0;
    for (auto _ : state) {
        page.last->text = std::to_string(++count);
        Canvas::UpdateAll();
    }
    AimForTime(state, 2);
}
BENCHMARK(UpdateChanged)->Name("a canvas of 500 elements, one text changes")->Unit(benchmark::kMillisecond);
}
