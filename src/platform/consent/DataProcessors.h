#pragma once

#include <array>
#include <string>
#include <vector>

// The advert networks that process data about players: the names under which
// their privacy switches are kept, and by which the consent platform knows them.
struct DataProcessor {
    const char* name;
    const char* templateId;
};
constexpr std::array<DataProcessor, 9> k_dataProcessors = {{{"AppLovin", "fHczTMzX8"},
                                                            {"FacebookAudienceNetwork", "ax0Nljnj2szF_r"},
                                                            {"HyprMX", "ROCBK21nx"},
                                                            {"ironSource", "9dchbL797"},
                                                            {"Mintegral", "E6AgqirYV"},
                                                            {"PipReel", "hpb62D82I"},
                                                            {"GoogleAds", "S1_9Vsuj-Q"},
                                                            {"SuperSonic", "xLgL2b0bmU-RT_"},
                                                            {"Fyber", "H17alcVo_iZ7"}}};

// The analytics services, which the consent platform doesn't know.
struct IncludedDataProcessors {
    static std::vector<std::string> GetDPSNames() { return {"Amplitude", "Firebase", "Appsflyer"}; }
};

struct AdsDataProcessors {
    static std::vector<std::string> GetDPSNames() {
        std::vector<std::string> names;
        for (const DataProcessor& one : k_dataProcessors) names.emplace_back(one.name);
        return names;
    }
};
