#include "app/Options.h"

#include <charconv>
#include <cmath>

static constexpr const char* ComeBack = "--come-back"; // only the program itself uses it

const char* Options::Usage() {
    return R"(Eggshift: a crew works shifts around a giant egg.

  ./play                            open the game's menu, in a window
  ./play --host                     host a game that others on the local network can join
  ./play --join ADDRESS             join the game at this address; "lan" takes the first one found
  ./play --headless                 run without a window or sound; with --host, others can join
  ./play --seconds N                end after N seconds
  ./play --picture FILE.png         write a picture of the facility and end
         --view NAME                from this viewpoint: hall, egg, break-room, ...
  ./play --platform FOLDER          for developers: games that share this folder find each other like friends' games
         --user NAME                play under this name, which keeps its achievements
         --circle NAME              only players in the same circle are friends
         +connect_lobby ID          join the game that the lobby with this id belongs to; --host prints it
  ./play --help                     show this
)";
}

std::optional<Options> ParseOptions(const std::vector<std::string>& arguments, std::string& error) {
    Options options;
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string& name = arguments[i];
        auto value = [&]() -> std::string {
            bool given =
                i + 1 < arguments.size() && !arguments[i + 1].empty() && !arguments[i + 1].starts_with("--");
            if (given) return arguments[++i];
            error = name + " needs a value";
            return "";
        };
        if (name == "--help" || name == "-h") {
            options.help = true;
        } else if (name == "--headless") {
            options.headless = true;
        } else if (name == "--host") {
            options.host = true;
        } else if (name == "--join") {
            options.join = value();
        } else if (name == "--seconds") {
            std::string text = value();
            auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), options.seconds);
            bool good = problem == std::errc() && end == text.data() + text.size() && options.seconds > 0;
            if (error.empty() && !(good && std::isfinite(options.seconds)))
                error = "--seconds needs a number above 0, not '" + text + "'";
        } else if (name == "--picture") {
            options.picture = value();
        } else if (name == "--view") {
            options.view = value();
        } else if (name == "--platform") {
            options.platform = value();
        } else if (name == "--user") {
            options.user = value();
        } else if (name == "--circle") {
            options.circle = value();
        } else if (name == "+connect_lobby") { // the players' platform uses this to start an invited player's game
            options.switches = {name, value()};
        } else if (name == ComeBack) {
            options.isBack = true;
        } else {
            error = "there is no option '" + name + "'";
        }
        if (!error.empty()) return std::nullopt;
    }
    if (options.host && !options.join.empty()) {
        error = "--host and --join can't be combined: a host is already in its game";
        return std::nullopt;
    }
    return options;
}

std::vector<std::string> Options::ToComeBack() const {
    std::vector<std::string> arguments{ComeBack};
    if (headless) arguments.push_back("--headless");
    if (!platform.empty()) arguments.insert(arguments.end(), {"--platform", platform});
    if (!user.empty()) arguments.insert(arguments.end(), {"--user", user});
    if (!circle.empty()) arguments.insert(arguments.end(), {"--circle", circle});
    return arguments;
}
