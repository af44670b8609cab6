/*
 * Carries one request between two threads. The main one calls Process until the request answers or
 * throws; the other sleeps in Await until Finish stores the response and wakes it, or until its
 * client is gone.
 */
#include "tools/automation/Job.h"

#include <algorithm>
#include <cctype>
#include <chrono>

#include "engine/base/Guard.h"
#include "engine/base/Json.h"

namespace RXW {

std::string JobResponse::ToText() const {
    // The status goes out as a number in text: UnhandledError is "13".
    return ToJson(ValueMap{{"status", std::to_string(static_cast<int>(status))}, {"value", value}});
}

JobRequest::JobRequest(Value data) : m_data(std::move(data)) {
    if (!m_data.IsMap()) throw std::runtime_error("JobRequest cannot assign null data");
}

// Any text but "false" means yes.
bool JobRequest::Flag(std::string_view key) const {
    std::string text = Text(key);
    std::ranges::transform(text, text.begin(), [](unsigned char letter) { return std::tolower(letter); });
    return !text.empty() && text != "false";
}

void Job::Process() {
    m_state = EState::RUNNING;
    try {
        Value answer = "";
        // False leaves the job RUNNING, to be processed again.
        if (m_request->Process(answer)) Finish(EState::COMPLETE, {EStatus::Success, std::move(answer)});
    } catch (const std::exception& error) {
        Finish(EState::ERROR, {EStatus::UnhandledError, error.what()});
    }
}

void Job::Abandon(const std::string& why) {
    Guarded("an abandoned command", nullptr, [this] { m_request->End(); });
    Finish(EState::ERROR, {EStatus::UnhandledError, why});
}

void Job::Finish(EState state, JobResponse response) {
    const std::lock_guard lock(m_mutex);
    // The response must be in place before the state says so, since IsComplete is also read
    // without the lock.
    m_response = std::move(response);
    m_state = state;
    m_isFinished.notify_all();
}

JobResponse Job::Await(const std::function<bool()>& isWanted) {
    constexpr auto k_look = std::chrono::milliseconds(200);
    std::unique_lock lock(m_mutex);
    // Wakes every 200 ms to ask whether the client still waits.
    while (!m_isFinished.wait_for(lock, k_look, [this] { return IsComplete(); })) {
        if (!isWanted()) {
            m_isWanted = false;
            return {EStatus::UnhandledError, "nobody waits for this"};
        }
    }
    return m_response;
}

}  // namespace RXW
