// What a page looks like, drawn off-screen.
#include "engine/base/Log.h"
#include "engine/base/Memory.h"
#include "engine/data/Unicode.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Screen.h"
#include "engine/render/Texture.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/InterfaceShader.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"

#include <algorithm>
#include <doctest/doctest.h>
#include <filesystem>
#include <fmt/format.h>
#include <malloc.h>
#include <numeric>

namespace {

struct Page {
    Peer peer{{}};
    Peer::Scope scope{peer};
    std::string errors;
    LogListener listener{[this](LogLevel level, std::string_view line) {
        if (level == LogLevel::Error) errors += std::string(line) + "\n";
    }};
    Canvas& canvas = GameObject::Create("Canvas").Add<Canvas>();

    Page() {
        Camera& camera = GameObject::Create("Camera").Add<Camera>();
        camera.background = *ParseColor("#20242c");
        camera.drawsPostProcessing = false;
        Font::GlobalFallbacks() = {Assets::Load<Font>("Fonts/Japanese")};
    }
    ~Page() { CHECK(errors == ""); }

    // False if there is no driver; then there is nothing to test.
    bool Open() {
        try {
            Graphics::Open();
        } catch (const GraphicsError& error) {
            MESSAGE("skipped: " << error.what());
            return false;
        }
        return true;
    }

    // Pixels from the bottom left.
    template <class T>
    T& Add(Rect r, Transform* parent = nullptr) {
        T& graphic = GameObject::Create("Element", parent ? parent : &canvas.transform).Add<T>();
        graphic.rect.anchorMin = graphic.rect.anchorMax = graphic.rect.pivot = Vector2();
        graphic.rect.SetAnchoredPosition({r.x, r.y});
        graphic.rect.size = r.Size();
        return graphic;
    }
    Image Draw() {
        peer.Frame(0.02);
        return Screen::Picture()->Read();
    }
};

std::string ColorAt(const Image& image, Vector2 pixel) {
    const uint8_t* p = image.At(int(pixel.x), int(pixel.y));
    return fmt::format("#{:02x}{:02x}{:02x}", p[0], p[1], p[2]);
}
}

TEST_CASE("a page shows boxes, three scripts and inline glyphs") {
    Page page;
    if (!page.Open()) return;
    auto& box = page.Add<UiImage>({80, 60, 1120, 600});
    box.color = *ParseColor("#f3efe6");
    box.cornerRadius = 18, box.borderWidth = 3, box.borderColor = *ParseColor("#e0902f");
    auto& text = page.Add<UiText>({120, 90, 1040, 540});
    text.color = *ParseColor("#2a2620");
    text.size = 34;
    text.text = "Press <sprite=\"KeyIcons\" name=\"kb_e\" tint=1> to crack the <color=#C4521D>shell</color>\n"
                "Яйцо звенит, если ударить <mark=#FFD27480>точно в трещину</mark>\n"
                "卵の殻を割ってください。";
    Image image = page.Draw();

    CHECK(ColorAt(image, {20, 20}) == "#20242c");
    CHECK(ColorAt(image, {82, 61}) == "#20242c"); // outside the round corner
    CHECK(ColorAt(image, {81, 300}) == "#e0902f");
    CHECK(ColorAt(image, {100, 300}) == "#f3efe6");

    // Every character has left ink in its colour where its quad is.
    for (const TextCharacter& letter : text.Letters().characters) {
        if (!letter.hasQuad) continue;
        CAPTURE(int(letter.character));
        Vector2 min = letter.corners[0] + Vector2(120, 90), max = letter.corners[2] + Vector2(120, 90);
        int darkest = 255;
        for (int y = int(min.y); y < int(max.y); ++y)
            for (int x = int(min.x); x < int(max.x); ++x) darkest = std::min<int>(darkest, image.At(x, y)[2]);
        CHECK(darkest < 80);
    }
    const TextMark& mark = text.Letters().marks.at(0);
    CHECK(ColorAt(image, {mark.rect.x + 121, mark.rect.y + 91}) == "#f9e1b8");
}

TEST_CASE("the interface is drawn over a hidden world, unless nobody sees the window either") {
    Page page;
    if (!page.Open()) return;
    page.Add<UiImage>({0, 0, 100, 100}).color = *ParseColor("#f3efe6");
    Screen::HideAll();
    CHECK(ColorAt(page.Draw(), {50, 50}) != "#f3efe6");
    Screen::Hide();
    CHECK(ColorAt(page.Draw(), {50, 50}) == "#f3efe6");
}

TEST_CASE("groups, masks and order decide how much of an element can be seen") {
    Page page;
    if (!page.Open()) return;
    auto& below = page.Add<UiImage>({100, 100, 200, 200});
    auto& above = page.Add<UiImage>({200, 100, 200, 200});
    below.color = {1, 0, 0}, above.color = {0, 1, 0};
    CHECK(ColorAt(page.Draw(), {250, 150}) == "#00ff00");
    above.transform.SetSiblingIndex(0);
    CHECK(ColorAt(page.Draw(), {250, 150}) == "#ff0000");
    CHECK(below.IsSeen());
    below.rect.pivot = Vector2(0, 1); // it is now attached there, as large as before
    CHECK(ColorAt(page.Draw(), {150, 50}) == "#ff0000");
    below.rect.pivot = Vector2();

    auto& group = page.canvas.gameObject.Add<CanvasGroup>();
    group.alpha = 0;
    CHECK(ColorAt(page.Draw(), {250, 150}) == "#20242c");
    page.Draw();
    CHECK(!below.IsSeen());
    auto& exempt = below.gameObject.Add<CanvasGroup>();
    exempt.ignoresParents = true;
    CHECK(ColorAt(page.Draw(), {250, 150}) == "#ff0000");
    group.alpha = 1;

    // Whatever is in a mask ends at its borders.
    auto& window = page.Add<UiImage>({500, 100, 100, 100});
    window.gameObject.Add<RectMask>();
    page.Add<UiImage>({50, 50, 200, 200}, &window.transform).color = {0, 0, 1};
    Image image = page.Draw();
    CHECK(ColorAt(image, {520, 120}) == "#ffffff");
    CHECK(ColorAt(image, {590, 190}) == "#0000ff");
    CHECK(ColorAt(image, {610, 190}) == "#20242c");

    // A third of a turn, clockwise from the bottom.
    auto& dial = page.Add<UiImage>({700, 100, 100, 100});
    dial.fill = UiImage::Radial, dial.fillAmount = 0.3f;
    image = page.Draw();
    CHECK(ColorAt(image, {720, 120}) == "#ffffff");
    CHECK(ColorAt(image, {705, 160}) == "#ffffff");
    CHECK(ColorAt(image, {720, 180}) == "#20242c");
    CHECK(ColorAt(image, {780, 120}) == "#20242c");
    dial.fillAmount = 0.7f, dial.fillOrigin = 1;
    image = page.Draw();
    CHECK(ColorAt(image, {720, 120}) == "#20242c");
    CHECK(ColorAt(image, {780, 180}) == "#ffffff");
    CHECK(ColorAt(image, {780, 110}) == "#ffffff");
}

namespace {
const InterfaceShader s_mirrored("Test colours", R"glsl(
uniform vec4 _Add = vec4(0, 0, 0, 0);
vec4 Paint(vec4 color, Surface s) { return color.bgra + _Add; }
)glsl");

class Wedge : public Graphic {
    COMPONENT(Wedge, Graphic);

public:
    float height = 100;
    void Fill(UiMesh& mesh) override {
        mesh.Use(nullptr);
        for (Vector2 corner : {Vector2(0, 0), Vector2(0, height), Vector2(100, 0)})
            mesh.vertices.push_back({.position = corner, .color = color});
        mesh.triangles = {0, 1, 2};
    }
};
COMPONENT_CLASS(Wedge) {}
}

TEST_CASE("an element is positioned by its pivot, even after a change of pivot") {
    Page page;
    if (!page.Open()) return;
    auto& box = page.Add<UiImage>({100, 300, 200, 100});
    Vector2 above{200, 350}, below{200, 250};
    auto isBox = [&](Vector2 pixel) { return ColorAt(page.Draw(), pixel) == "#ffffff"; };
    CHECK(isBox(above));
    box.rect.pivot = Vector2(0, 1);
    CHECK_FALSE(isBox(above));
    CHECK(isBox(below));
}

TEST_CASE("an element refills its mesh when marked, and can have its own material") {
    Page page;
    if (!page.Open()) return;
    auto& wedge = page.Add<Wedge>({100, 100, 100, 100});
    wedge.color = {1, 0, 0};
    Image image = page.Draw();
    CHECK(ColorAt(image, {110, 180}) == "#ff0000");
    CHECK(ColorAt(image, {180, 180}) == "#20242c");
    wedge.height = 50;
    CHECK(ColorAt(page.Draw(), {110, 180}) == "#ff0000"); // nobody knows about the change yet
    wedge.MarkDirty();
    CHECK(ColorAt(page.Draw(), {110, 180}) == "#20242c");
    wedge.material = std::make_shared<Material>("Test colours");
    CHECK(ColorAt(page.Draw(), {110, 110}) == "#0000ff");
    wedge.material->Set("_Add", Vector4(1, 0, 0, 0));
    CHECK(ColorAt(page.Draw(), {110, 110}) == "#ff00ff");
}

TEST_CASE("a camera draws one element alone into a texture, by its layer") {
    Page page;
    if (!page.Open()) return;
    auto& button = page.Add<UiImage>({100, 100, 80, 40});
    button.color = {1, 0, 0};
    auto& label = page.Add<UiImage>({0, 0, 20, 40}, &button.transform);

    Canvas& stage = GameObject::Create("Stage").Add<Canvas>();
    stage.kind = Canvas::InWorld;
    stage.gameObject.SetLayer(31);
    stage.transform.SetPosition({100000, 100000, 0});
    Camera& camera = GameObject::Create("Capture").Add<Camera>();
    camera.SetEnabled(false);
    camera.layers = 1u << 31;
    camera.orthographicSize = 20, camera.nearPlane = 0.1f, camera.farPlane = 100;
    camera.background = {1, 0, 1};
    camera.drawsPostProcessing = false;
    camera.transform.SetPosition({100000, 100000, -10});

    button.transform.SetParent(&stage.transform, false);
    button.rect.anchorMin = button.rect.anchorMax = button.rect.pivot = Vector2(0.5f, 0.5f);
    button.rect.SetAnchoredPosition({});
    button.rect.size = Vector2(60, 40);
    Canvas::UpdateAll();
    RenderTexture texture(80, 40);
    REQUIRE(camera.Render(texture));
    Image image = texture.Read();
    CHECK(ColorAt(image, {5, 20}) == "#ff00ff");
    CHECK(ColorAt(image, {15, 20}) == "#ffffff");
    CHECK(ColorAt(image, {60, 20}) == "#ff0000");
    CHECK(label.IsActive());
}

TEST_CASE("a text without a canvas is in the world") {
    Page page;
    if (!page.Open()) return;
    auto& sign = GameObject::Create("Sign").Add<UiText>();
    sign.text = "I", sign.size = 1, sign.align = TextAlign::Center;
    sign.rect.size = Vector2(2, 2);
    sign.transform.SetPosition({0, 0, 2});
    page.Draw();
    Image image = page.Draw();
    CHECK(ColorAt(image, {640, 360}) == "#ffffff");
    CHECK(ColorAt(image, {600, 360}) == "#20242c");
    CHECK(sign.IsSeen());
    sign.transform.SetPosition({0, 0, -2});
    page.Draw(), page.Draw(), page.Draw();
    CHECK(!sign.IsSeen());
}

TEST_CASE("texts from a modified host cannot fill the memory") {
    Page page;
    auto lettersOf = [&](const std::string& text) {
        auto& sign = page.Add<UiText>({0, 0, 400, 400});
        sign.text = text;
        return sign.Letters().characters.size();
    };
    size_t longText = 10'000, all = 0;
    for (int i = 0; i < 50; ++i) all += lettersOf(std::string(longText, 'x'));
    CHECK(all < 25 * longText);
    CHECK(lettersOf("Leave the game") == 14);
    DestroyNow(page.canvas.gameObject);
    page.peer.Frame(0.02);
    auto& alone = GameObject::Create("Sign").Add<UiText>();
    alone.text = std::string(longText, 'x');
    CHECK(alone.Letters().characters.size() == longText);

    // Neither can the names of pictures that don't exist.
    auto name = [&](int first) {
        std::string text;
        for (int i = first; i < first + 1000; ++i) text += fmt::format("<sprite=\"{}\">", i);
        alone.text = text;
        alone.Letters();
    };
    name(10'000);
    size_t before = mallinfo2().uordblks;
    for (int i = 2; i < 100; ++i) name(i * 10'000);
    CHECK(mallinfo2().uordblks < before + 1'000'000); // it was 5 MB
}

TEST_CASE("new letters in each frame take little memory") {
    Page page;
    if (!page.Open()) return;
    auto& text = page.Add<UiText>({100, 100, 900, 100});
    size_t before = 0;
    for (char32_t first = 0x5000; first < 0x5800; first += 16) {
        std::u32string letters(16, U' ');
        std::iota(letters.begin(), letters.end(), first);
        text.text = ToUtf8(letters);
        page.peer.Frame(0.02);
        if (first == 0x5000) before = ResidentBytes();
    }
    CHECK(ResidentBytes() < before + 100'000'000); // it was 700 MB more
}

TEST_CASE("a canvas right in front of a camera fills its view") {
    Page page;
    if (!page.Open()) return;
    Camera& camera = *GameObject::Find<Camera>();
    camera.transform.SetPose({3, 2, 1}, Quaternion::Euler(10, 200, 5));
    page.canvas.kind = Canvas::BeforeCamera;
    page.canvas.camera = camera;
    auto& image = page.Add<UiImage>({1200, 20, 60, 40});
    Image seen = page.Draw();
    CHECK(ColorAt(seen, {1197, 40}) == "#20242c");
    CHECK(ColorAt(seen, {1203, 23}) == "#ffffff");
    CHECK(ColorAt(seen, {1257, 57}) == "#ffffff");
    Vector2 place = image.rect.ToScreen(image.transform.Position());
    CHECK(Distance(place, {1200, 20}) < 0.1f);
}

TEST_CASE("a frame saved at twice its size has the interface at twice its size") {
    Page page;
    if (!page.Open()) return;
    page.Add<UiImage>({100, 50, 10, 10});
    std::string file = (std::filesystem::temp_directory_path() / "eggshift-interface.png").string();
    REQUIRE(Screen::SaveNextFrame(file, 2));
    page.peer.Frame(0.02);
    Image saved;
    REQUIRE(LoadPng(saved, file));
    std::filesystem::remove(file);
    CHECK(saved.width == 2560);
    CHECK(ColorAt(saved, {215, 115}) == "#ffffff");
    CHECK(ColorAt(saved, {105, 55}) == "#20242c");
}
