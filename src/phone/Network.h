#pragma once

#include <string>

// What the phone knows of the world outside, whatever this machine can reach. All
// is well, unless its script says otherwise: "Network.Connect" happens with "fail",
// "succeed" or "succeed Carrier", and "Network.FindDomain" may fail. Device and
// Http follow it.
class Network {
public:
    virtual ~Network() = default;
    virtual bool FindsDomain(const std::string& domain) = 0;  // whether the name leads to an address
};
