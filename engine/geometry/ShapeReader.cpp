/*
 * Builds a mesh from a JSON description by reading its parts recursively. Each part adjusts its
 * copy of the inherited style, makes a model with the method for its shape, is placed by its
 * common keys and then joined to its group. Materials and the skin belong to the one Reader, so
 * their numbers mean the same in all parts, including those from other mesh files. Wrong input
 * ends in Fail, and the code after such calls relies on not being reached.
 */
#include "engine/geometry/ShapeReader.h"

#include "engine/data/Colors.h"
#include "engine/data/Json.h"
#include "engine/geometry/Facets.h"
#include "engine/geometry/Model.h"
#include "engine/geometry/Skin.h"
#include "engine/geometry/Walls.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"

#include <algorithm>
#include <fmt/format.h>

namespace {

float Number(const Json& json) { return float(json.AsReal()); }

// Checks the length once, so that callers can index the result freely.
const std::vector<Json>& Numbers(const Json& json, size_t count) {
    if (!json.IsList() || json.Elements().size() != count)
        json.Fail(fmt::format("expected a list of {} numbers", count));
    return json.Elements();
}
Vector2 Pair(const Json& json) {
    auto& n = Numbers(json, 2);
    return {Number(n[0]), Number(n[1])};
}
Vector3 Triple(const Json& json) {
    auto& n = Numbers(json, 3);
    return {Number(n[0]), Number(n[1]), Number(n[2])};
}
template <class Read>
auto ListOf(const Json& json, size_t least, Read read) {
    // The call inside decltype isn't run; it only supplies the element type.
    std::vector<decltype(read(json))> list;
    for (const Json& element : json.Elements()) list.push_back(read(element));
    if (list.size() < least) json.Fail(fmt::format("expected at least {} points", least));
    return list;
}

// Names for the colours that meshes share, so that the whole place can be repainted in one file.
struct Palette {
    std::unordered_map<std::string, Color> colors;
    Palette() {
        std::string file = Assets::FindFile("Settings/Colors", {".json"});
        // Without the file there are no names, and colours must be written out.
        if (file.empty()) return;
        const Json json = Json::Load(file);
        Assets::InFile(file, [&] {
            for (const auto& [name, value] : json.GetMembers())
                TypeOf<Color>().ReadJson(value, &colors[name], {});
        });
    }
};
PeerLocal<Palette> s_palette;

Color ReadColor(const Json& json) {
    const std::string& text = json.AsText();
    auto named = s_palette->colors.find(text);
    // Names are looked up first, so an entry of the palette wins over a text that could also be
    // parsed as a colour.
    if (named != s_palette->colors.end()) return named->second;
    std::optional<Color> color = ParseColor(text);
    if (!color)
        json.Fail(
            fmt::format("'{}' is neither a colour like \"#ff8000\" nor one of Settings/Colors.json", text));
    return *color;
}

// The keys of one part. Any key that nobody asked for is a mistake in the file.
class Keys {
public:
    explicit Keys(const Json& json) : _json(json) {}

    const Json* Find(std::string_view key) {
        // Noted even if the key is absent. Only a view is kept, so the text must outlive this
        // object, as literals do.
        _asked.push_back(key);
        return _json.Find(key);
    }
    float Number(std::string_view key, float standard) {
        const Json* found = Find(key);
        return found ? ::Number(*found) : standard;
    }
    bool Flag(std::string_view key) {
        const Json* found = Find(key);
        return found && found->AsBool();
    }
    // Call it after the last Find, because keys that are asked for later would be reported as
    // mistakes.
    void Finish(std::string_view shape) const {
        for (const auto& [key, value] : _json.GetMembers())
            if (std::find(_asked.begin(), _asked.end(), key) == _asked.end())
                value.Fail(fmt::format("a {} has no '{}'", shape, key));
    }

private:
    const Json& _json;
    std::vector<std::string_view> _asked;
};

// Holds what the whole tree of parts shares while one mesh is read. Style travels by value
// instead, so a part's settings reach the parts within it but not its neighbours.
class Reader {
public:
    // The empty path at index 0 belongs to parts that name no material, matching the default of
    // Style.
    std::vector<std::string> materials{""};
    Skin skin;

    // What a group's parts inherit from it.
    struct Style {
        Color color;
        int material = 0;
        float crease = 56; // above the 54.7 degrees between a side and its cut corner
        float round = 0;
        int steps = 1;
        int sides = 0; // 0: depends on the size
        int bones = 0; // a set of the skin
    };

    // A bare list is a group without keys of its own. Anything else must have exactly one shape.
    Model Read(const Json& json, Style style) {
        if (json.IsList()) return Group(json, style);
        Keys keys(json);
        if (const Json* color = keys.Find("color")) style.color = ReadColor(*color);
        if (const Json* material = keys.Find("material")) style.material = Material(material->AsText());
        style.crease = keys.Number("crease", style.crease);
        style.round = Max(keys.Number("round", style.round), 0);
        style.steps = Clamp(int(keys.Number("steps", float(style.steps))), 1, 32);
        if (const Json* skeleton = keys.Find("skeleton")) ReadSkeleton(*skeleton);
        if (const Json* shapes = keys.Find("shapes")) skin.ReadShapes(*shapes);
        if (const Json* bones = keys.Find("bones")) style.bones = skin.SetOf(*bones);
        // Once given, the number can't go back to automatic further down: a 0 here becomes 3.
        if (const Json* sides = keys.Find("sides")) style.sides = Clamp(int(sides->AsInteger()), 3, 256);

        // The first match in the table's order is built. A second shape in the same part is a key
        // that nobody asked for, so Finish rejects it.
        for (auto [shape, make] : Shapes()) {
            const Json* value = json.Find(shape);
            if (!value) continue;
            keys.Find(shape);
            Model model = (this->*make)(*value, keys, style);
            // Vertices that got a set from an inner part keep it. This must happen before Place,
            // whose mirror looks up the counterpart of each vertex's set.
            if (style.bones)
                for (Model::Vertex& vertex : model.vertices)
                    if (!vertex.boneSet) vertex.boneSet = style.bones;
            // Asks for the last of the optional keys, so Finish has to wait until it is done.
            Place(keys, model);
            keys.Finish(shape);
            return model;
        }
        json.Fail("this part has no known shape, such as \"box\": [1, 1, 1]");
    }

private:
    using Make = Model (Reader::*)(const Json&, Keys&, const Style&);
    static std::span<const std::pair<const char*, Make>> Shapes() {
        static const std::pair<const char*, Make> shapes[] = {
            {"box", &Reader::Box},      {"cylinder", &Reader::Cylinder}, {"cone", &Reader::Cone},
            {"dome", &Reader::Dome},    {"ball", &Reader::Ball},         {"ring", &Reader::Ring},
            {"lathe", &Reader::Lathe},  {"tube", &Reader::Tube},         {"extrude", &Reader::Extrude},
            {"slab", &Reader::Slab},    {"hull", &Reader::Hull},         {"walls", &Reader::Room},
            {"rail", &Reader::Rail},    {"block", &Reader::Block},       {"mesh", &Reader::OtherMesh},
            {"group", &Reader::AsGroup}};
        return shapes;
    }

    // Paths are only ever added at the end, so numbers already given to triangles stay valid.
    int Material(const std::string& path) {
        auto found = std::find(materials.begin(), materials.end(), path);
        if (found == materials.end()) found = materials.insert(found, path);
        return int(found - materials.begin());
    }

    static int Sides(const Style& style, float radius) {
        // Grows with the square root of the radius and stays even: 0.25 m gives 12 sides, 1 m
        // gives 24. Small radii stop at 8, large ones at 64.
        return style.sides ? style.sides : Clamp(RoundToInt(12 * Sqrt(radius)) * 2, 8, 64);
    }
    static Model Solid(const Facets& facets, const Style& style) {
        return Model(facets, style.crease, style.color, style.material);
    }
    static Model Turned(std::span<const Vector2> profile, const Style& style, bool closed = false,
                        float arc = 360) {
        // The widest point decides, as its sides are the longest.
        float radius = 0;
        for (Vector2 p : profile) radius = Max(radius, p.x);
        return Solid(Solids::Lathe(profile, closed, Sides(style, radius), arc), style);
    }

    Model Box(const Json& value, Keys&, const Style& style) {
        return Solid(Solids::Box(Triple(value), style.round, style.steps), style);
    }
    Model Cylinder(const Json& value, Keys&, const Style& style) {
        auto [r, h] = Pair(value);
        return Drum(r, r, h, style);
    }
    Model Cone(const Json& value, Keys&, const Style& style) {
        Vector3 cone = Triple(value);
        return Drum(cone.x, cone.y, cone.z, style);
    }
    // Draws the profile from the axis at the bottom, out and up the side, and back to the axis at
    // the top. A radius of 1, a height of 2 and a cut of 0.1 give (0, 0), (0.9, 0), (1, 0.1), (1,
    // 1.9), (0.9, 2), (0, 2).
    Model Drum(float below, float above, float height, const Style& style) {
        // At most half the height, so that the lower and upper cuts can't cross.
        float cut = Min(style.round, Min(height / 2, Max(below, above) / 2));
        std::vector<Vector2> profile{{0, 0}};
        auto rim = [&](float radius, float y, float inward) {
            // A cone's tip has no rim; the point on the axis is enough.
            if (radius <= 0) return;
            if (cut > 0 && radius > cut) {
                Vector2 flat(radius - cut, y), side(radius, y + inward * cut);
                profile.push_back(inward > 0 ? flat : side);
                profile.push_back(inward > 0 ? side : flat);
            } else {
                profile.push_back({radius, y});
            }
        };
        rim(below, 0, 1);
        rim(above, height, -1);
        profile.push_back({0, height});
        return Turned(profile, style);
    }
    Model Dome(const Json& value, Keys&, const Style& style) {
        auto [r, h] = Pair(value);
        // One ring for each quarter of the sides keeps the facets about as high as wide: 24 sides
        // give 6 rings of 15 degrees.
        int rings = Max(Sides(style, r) / 4, 2);
        std::vector<Vector2> profile{{0, 0}};
        for (int i = 0; i < rings; ++i) {
            float angle = Pi / 2 * float(i) / float(rings);
            profile.push_back({r * Cos(angle), h * Sin(angle)});
        }
        // Added by hand, since the computed cosine of a quarter turn isn't exactly 0 and would
        // miss the axis.
        profile.push_back({0, h});
        return Turned(profile, style);
    }
    Model Ball(const Json& value, Keys&, const Style& style) {
        float r = Number(value);
        // Half as many rings as sides, because the profile covers only half a turn. Both poles are
        // set exactly on the axis.
        int rings = Max(Sides(style, r) / 2, 3);
        std::vector<Vector2> profile{{0, -r}};
        for (int i = 1; i < rings; ++i) {
            float angle = Pi * float(i) / float(rings);
            profile.push_back({r * Sin(angle), -r * Cos(angle)});
        }
        profile.push_back({0, r});
        return Turned(profile, style);
    }
    // The thickness is the radius of the round section: 1 and 0.1 reach from 0.9 to 1.1. The
    // section gets 6 to 16 sides, whatever the style asks for the way round.
    Model Ring(const Json& value, Keys&, const Style& style) {
        auto [r, thickness] = Pair(value);
        int sides = Clamp(Sides(style, thickness), 6, 16);
        std::vector<Vector2> section;
        for (int i = 0; i < sides; ++i) {
            float angle = 2 * Pi * float(i) / float(sides);
            section.push_back({r + thickness * Cos(angle), thickness * Sin(angle)});
        }
        return Turned(section, style, true);
    }
    Model Lathe(const Json& value, Keys& keys, const Style& style) {
        auto profile = ListOf(value, 2, Pair);
        bool closed = keys.Flag("closed");
        return Turned(profile, style, closed, Clamp(keys.Number("arc", 360), 1.0f, 360.0f));
    }
    Model Tube(const Json& value, Keys& keys, const Style& style) {
        auto path = ListOf(value, 2, Triple);
        bool closed = keys.Flag("closed");
        std::vector<float> radii{0.02f};
        if (const Json* radius = keys.Find("radius"))
            radii = radius->IsList() ? ListOf(*radius, 1, Number) : std::vector{Number(*radius)};
        // Rounding adds points to the path, so radii given for single points would no longer match
        // it. Here the style's round bends the path instead of cutting edges.
        if (style.round > 0 && radii.size() == 1)
            path = Solids::RoundedPath(path, closed, style.round, Max(style.steps, 4));
        return Solid(Solids::Tube(path, radii, closed, style.sides ? style.sides : Sides(style, radii[0])),
                     style);
    }
    Model Extrude(const Json& value, Keys& keys, const Style& style) {
        return Solid(Solids::Extrusion(ListOf(value, 3, Pair), keys.Number("depth", 0.1f), style.round),
                     style);
    }
    Model Slab(const Json& value, Keys& keys, const Style& style) {
        float height = keys.Number("height", 0.1f);
        Model model = Solid(Solids::Extrusion(ListOf(value, 3, Pair), height, style.round), style);
        // The extrusion stands upright and is centred in z. The turn lays it flat, and half the
        // height lifts its underside to 0.
        model.Move({0, height / 2, 0}, Quaternion::Euler(90, 0, 0), Vector3::One());
        return model;
    }
    Model Hull(const Json& value, Keys&, const Style& style) {
        return Solid(Solids::Hull(ListOf(value, 4, Triple)), style);
    }
    Model Room(const Json& value, Keys& keys, const Style& style) {
        ::Walls walls;
        walls.plan = ListOf(value, 3, Pair);
        walls.height = keys.Number("height", walls.height);
        walls.thickness = keys.Number("thick", walls.thickness);
        // Without bands of its own, the wall is one band up to its full height in the part's
        // colour.
        walls.bands = {{walls.height, style.color}};
        if (const Json* bands = keys.Find("bands")) {
            walls.bands.clear();
            for (const Json& band : bands->Elements()) {
                auto& pair = Numbers(band, 2);
                walls.bands.push_back({Number(pair[0]), ReadColor(pair[1])});
            }
        }
        if (const Json* openings = keys.Find("openings"))
            for (const Json& opening : openings->Elements()) {
                Keys own(opening);
                const Json* at = own.Find("at");
                if (!at) opening.Fail("an opening needs its place, \"at\": [x, z]");
                float sill = own.Number("sill", 0);
                // The height counts from the sill: a sill of 0.9 and a height of 1.2 put the upper
                // edge at 2.1.
                walls.openings.push_back(
                    {Pair(*at), own.Number("width", 1.4f), sill + own.Number("height", 2.2f), sill});
                own.Finish("opening");
            }
        return BuildWalls(walls, style.material);
    }
    Model Rail(const Json& value, Keys& keys, const Style& style) {
        auto path = ListOf(value, 2, Triple);
        float height = keys.Number("height", 1);
        Model model;
        // Takes the points by value because it raises them; the path is needed again for the next
        // bar.
        auto bar = [&](std::vector<Vector3> points, float up, float radius) {
            for (Vector3& point : points) point.y += up;
            model.Append(Solid(Solids::Tube(points, {&radius, 1}, false, 6), style));
        };
        bar(path, height, 0.03f);
        bar(path, height / 2, 0.016f);
        for (size_t i = 0; i + 1 < path.size(); ++i) {
            Vector3 way = path[i + 1] - path[i];
            // Posts stand at most 1.6 m apart: a stretch of 4 m gets 3 fields of 1.33 m. At least
            // one field avoids dividing by 0.
            int fields = Max(CeilToInt(way.Length() / 1.6f), 1);
            // Later stretches skip their first post, which the stretch before has already set.
            for (int post = i == 0 ? 0 : 1; post <= fields; ++post) {
                Vector3 foot = path[i] + way * (float(post) / float(fields));
                bar({foot, foot + Vector3(0, height, 0)}, 0, 0.022f);
            }
            // One thin box for each stretch, with its length along z, the axis that the rotation
            // turns towards the way.
            model.boxes.push_back({path[i] + way * 0.5f + Vector3(0, height / 2, 0),
                                   {0.06f, height, way.Length()},
                                   Quaternion::LookRotation(way)});
        }
        return model;
    }
    // Makes only a box and no triangles, so it adds nothing visible. It stands on the origin.
    Model Block(const Json& value, Keys&, const Style&) {
        Model model;
        Vector3 size = Triple(value);
        model.boxes.push_back({{0, size.y / 2, 0}, size, {}});
        return model;
    }
    Model OtherMesh(const Json& value, Keys&, const Style& style) {
        std::string file = Assets::FindFile(value.AsText(), {".json"});
        if (file.empty()) value.Fail(fmt::format("there is no mesh '{}'", value.AsText()));
        // Counts nested files, as one that leads back to itself would never end.
        if (++_depth > 20) value.Fail("this mesh contains itself");
        // Read by this same reader, so the file's parts inherit the style and add to the same
        // materials.
        Model model = Assets::InFile(file, [&] { return Read(Json::Load(file), style); });
        --_depth;
        return model;
    }
    Model AsGroup(const Json& value, Keys&, const Style& style) { return Group(value, style); }
    Model Group(const Json& parts, const Style& style) {
        Model model;
        // Each part arrives already placed by its own keys; those of the group then move the
        // joined result.
        for (const Json& part : parts.Elements()) model.Append(Read(part, style));
        return model;
    }

    void ReadSkeleton(const Json& source) {
        if (!source.IsText()) return skin.ReadSkeleton(source);
        std::string file = Assets::FindFile(source.AsText(), {".json"});
        if (file.empty()) source.Fail(fmt::format("there is no skeleton '{}'", source.AsText()));
        Assets::InFile(file, [&] { skin.ReadSkeleton(Json::Load(file)); });
    }

    // The keys that every part can have.
    void Place(Keys& keys, Model& model) {
        if (const Json* taper = keys.Find("taper")) {
            Vector2 top = taper->IsList() ? Pair(*taper) : Vector2(Number(*taper), Number(*taper));
            Bounds bounds = model.GetBounds();
            // Widths change evenly from 1 at the bottom to the given factor at the top, measured
            // from the y axis: 0.5 leaves 0.75 halfway up.
            model.Deform([=](Vector3 p) {
                float share = (p.y - bounds.min.y) / Max(bounds.max.y - bounds.min.y, 1e-6f);
                // Unclamped because Deform also probes just above and below the bounds, where
                // clamping would bend the normals.
                return Vector3(p.x * LerpUnclamped(1, top.x, share), p.y,
                               p.z * LerpUnclamped(1, top.y, share));
            });
        }
        // After the taper, which leaves boxes alone, and before Move, which then carries the box
        // along. Any boxes from the shape are replaced.
        if (keys.Flag("solid")) {
            Bounds bounds = model.GetBounds();
            model.boxes = {{bounds.Center(), bounds.Size(), {}}};
        }
        Vector3 scale = Vector3::One();
        if (const Json* given = keys.Find("scale"))
            scale = given->IsList() ? Triple(*given) : Vector3::One() * Number(*given);
        // Move divides by the scale and keeps the windings, so it can take neither 0 nor negative
        // values. The default passes, so the key exists whenever this fails.
        if (scale.x <= 0 || scale.y <= 0 || scale.z <= 0)
            keys.Find("scale")->Fail("a scale must be greater than 0; see \"mirror\"");
        const Json *turn = keys.Find("turn"), *at = keys.Find("at");
        model.Move(at ? Triple(*at) : Vector3(), turn ? Quaternion::Euler(Triple(*turn)) : Quaternion(),
                   scale);

        if (const Json* mirror = keys.Find("mirror")) {
            size_t axis = std::string_view("xyz").find(mirror->AsText());
            if (mirror->AsText().size() != 1 || axis > 2) mirror->Fail("a mirror is \"x\", \"y\" or \"z\"");
            // The original stays and gets a twin. As the part has been moved already, the mirror
            // plane runs through the origin around it: a part at x = 0.5 gains one at -0.5.
            Model image = model;
            image.Mirror(int(axis));
            if (axis == 0)
                for (Model::Vertex& vertex : image.vertices)
                    vertex.boneSet = skin.MirroredSet(vertex.boneSet);
            model.Append(image);
        }
        if (const Json* repeat = keys.Find("repeat")) {
            if (!repeat->IsList()) return Repeat(*repeat, model);
            // Each entry repeats the result of those before it, so 3 along x and then 2 along z
            // make a grid of 6.
            for (const Json& one : repeat->Elements()) Repeat(one, model);
        }
    }
    static void Repeat(const Json& json, Model& model) {
        Keys keys(json);
        // The count includes the original, so 1 changes nothing.
        int count = Clamp(int(keys.Number("count", 2)), 1, 1000);
        const Json *by = keys.Find("by"), *turn = keys.Find("turn");
        Vector3 step = by ? Triple(*by) : Vector3();
        Quaternion rotation = turn ? Quaternion::Euler(Triple(*turn)) : Quaternion();
        keys.Finish("repeat");
        // Taken before anything is appended; otherwise each round would also copy the earlier
        // copies.
        Model copy = model;
        for (int i = 1; i < count; ++i) {
            // Moves the copy on from its last place, so steps and turns add up: a count of 4 with
            // a turn of 90 degrees and no step goes once round the origin.
            copy.Move(step, rotation, Vector3::One());
            model.Append(copy);
        }
    }

    int _depth = 0;
};
}

std::shared_ptr<Mesh> ReadShapes(const Json& json) {
    Reader reader;
    Model model = reader.Read(json, {});
    // Comes before Model::Finish, which copies each vertex's bones into the mesh but leaves its
    // bone set behind.
    reader.skin.Weigh(model);
    std::shared_ptr<Mesh> mesh = model.Finish(reader.materials);
    reader.skin.Finish(*mesh);
    return mesh;
}
