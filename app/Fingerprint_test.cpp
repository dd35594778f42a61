#include "app/Fingerprint.h"

#include "engine/data/Files.h"
#include "engine/testing/TemporaryFolder.h"

#include <doctest/doctest.h>
#include <set>

TEST_CASE("identical games have the same fingerprint in any folder, and one letter changes it") {
    TemporaryFolder here{"here"}, there{"there"};
    auto write = [](const TemporaryFolder& folder, const char* name, std::string_view text) {
        ReplaceFile(folder / name, AsBytes(text));
    };
    write(here, "Data/egg.json", "{}");
    write(here, "lang.csv", "Egg,Ei");
    write(there, "lang.csv", "Egg,Ei");
    write(there, "Data/egg.json", "{}");
    for (const char* stray :
         {"Data/.egg.json.swp", "Data/egg.json~", "lang.csv.orig", ".vscode/settings.json"})
        write(there, stray, "an editor's");
    std::string first = Fingerprint("code", here.path);
    CHECK(first.size() == 6);
    CHECK(Fingerprint("code", there.path) == first);

    std::set<std::string> all{first, Fingerprint("other code", here.path)};
    write(here, "lang.csv", "Egg,Ei,");
    all.insert(Fingerprint("code", here.path));
    std::filesystem::rename(there / "lang.csv", there / "Data/lang.csv");
    all.insert(Fingerprint("code", there.path));
    CHECK(all.size() == 4);
}
