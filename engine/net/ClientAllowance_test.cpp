#include "engine/net/ClientAllowance.h"

#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"

#include <doctest/doctest.h>

TEST_CASE("leaving and rejoining refills no allowance, and friends at one address each have their own") {
    TestContent content{{"Prefabs/Player", R"({"components": {"NetworkIdentity": {"loose": true}}})"}};
    Crew crew(2, content.path);
    std::string home = crew[1].transport.Host();
    ClientAllowance bites(1, 20);
    auto join = [&] {
        CrewMember& joined = crew.Join({}, home);
        crew.RunUntil([&] { return joined.InWorld(); }, 5);
    };
    auto takeAll = [&](size_t guest) {
        return crew.Host().Do([&] {
            int taken = 0;
            while (bites.Take(*NetworkServer::Connections()[guest])) ++taken;
            return taken;
        });
    };
    join();
    CHECK(takeAll(1) == 20);
    CHECK(takeAll(2) == 20);

    crew.Leave(crew[1]);
    crew.Run(0.1);
    join();
    join();
    CHECK(takeAll(2) <= 1);
    CHECK(takeAll(3) == 20);

    crew.Run(10);
    CHECK(takeAll(2) == doctest::Approx(10).epsilon(0.1));
    crew.Leave(crew[2]);
    crew.Run(30);
    join();
    CHECK(takeAll(3) == 20);
}
