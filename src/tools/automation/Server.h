#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "engine/net/HttpListener.h"
#include "engine/scene/Component.h"
#include "foundation/Multicast.h"
#include "tools/automation/Job.h"

namespace RXW {

// Lets programs on this machine see and press what a player sees and presses:
// POST /<command> with a JSON record, answered with {"status", "value"}. Every
// call must carry this run's token: "Authorization: Bearer <token>".
//
// docs/automation.md tells the commands.
class Server : public Component {
public:
    ~Server() override;

    bool Start(int port = 0);  // false, with the reason in the log, when it can't
    void Stop();               // open calls are answered with an error
    Multicast<> Started, Stopped;
    int Port() const { return m_listener ? m_listener->Port() : 0; }
    const std::string& Token() const { return m_token; }

    // True while a client waits for the game's time: a run without a window then hurries.
    bool IsHurrying() const;
    // From the first such call on, a run without a window stands still between them, so that the same script
    // is the same race however fast the client is.
    bool OwnsTime() const { return m_ownsTime; }
    // Returns early when somebody asks for something, and at once while a client waits for the game's time.
    void SleepUntil(std::chrono::steady_clock::time_point time);

    void OnWake() override;
    void OnDestroy() override { Stop(); }

private:
    HttpListener::Response Answer(const HttpListener::Request& request);  // on a thread of the listener
    void Pump();                                                          // on the main thread, before input

    std::string m_token;
    bool m_ownsTime = false;
    std::vector<std::shared_ptr<Job>> m_running;  // main thread only
    std::mutex m_mutex;
    std::condition_variable m_isAsked;
    std::vector<std::shared_ptr<Job>> m_requestJobs;  // new ones, under the lock
    bool m_isStopped = true;
    std::unique_ptr<HttpListener> m_listener;
};

}  // namespace RXW
