#include "game/economy/ResourceTypeNames.h"

std::string ResourceTypeNames::NameKey(ResourceType type) {
    static constexpr const char* Names[] = {"EggShell",
                                            "EggTissue",
                                            "EggCalcifiedNodule",
                                            "EggMembrane",
                                            "EggPrimeTissue",
                                            "EggChalaziteCrystal",
                                            "EggContainmentSac",
                                            "EggParasite",
                                            "Unknown",
                                            "EggBone",
                                            "EggArterySack",
                                            "EggBlight",
                                            "EggHatchite",
                                            "EggCalcite",
                                            "EggContainmentPlating",
                                            "EggGold",
                                            "Dirt",
                                            "Gravel",
                                            "Stone"};
    auto number = uint32_t(type);
    return "Resource_" + (number < std::size(Names) ? Names[number] : std::to_string(int(type)));
}
