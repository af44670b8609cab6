#pragma once

#include <map>
#include <string>
#include <thread>
#include <vector>

#include "engine/base/Value.h"

// What the phone's services were told: a line of JSON each, with its time, in
// log/SERVICE.log of the phone's folder. Another thread writes them.
class PhoneLog {
public:
    ~PhoneLog() { Write(); }
    void Add(const std::string& service, ValueMap record);
    void Update(double now);  // real s
    std::vector<Value> Read(const std::string& service);

private:
    void Write();

    std::map<std::string, std::string> m_lines;  // still to be written, by service
    double m_nextWrite = 0;
    std::jthread m_writer;
};
