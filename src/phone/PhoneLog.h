#pragma once

#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "engine/base/Value.h"

// What the phone's services were told: a line of JSON each, with its time, in
// log/SERVICE.log of the phone's folder. Another thread writes them, but not
// while they are held: a race goes on without any file being written.
class PhoneLog {
public:
    ~PhoneLog() { Write(); }
    void Add(const std::string& service, ValueMap record);  // from any thread
    void Hold(bool isHeld) { m_isHeld = isHeld; }
    void Update(double now);  // real s
    std::vector<Value> Read(const std::string& service);

private:
    void Write();

    std::mutex m_mutex;
    std::map<std::string, std::string> m_lines;  // still to be written, by service
    bool m_isHeld = false;
    double m_nextWrite = 0;
    std::jthread m_writer;
};
