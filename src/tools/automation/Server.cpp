/*
 * Answers HTTP calls on the listener's threads with work done on the main thread. Answer checks a
 * call, turns it into a Job, queues it under the lock and waits for its result. Pump, run in the
 * input phase, moves queued jobs to the running list and processes them until they are complete.
 * Stop refuses new calls and abandons the jobs still open.
 */
#include "tools/automation/Server.h"

#include <algorithm>

#include "engine/base/Json.h"
#include "engine/scene/World.h"
#include "foundation/Guid.h"

namespace RXW {

COMPONENT(Server)

namespace {

// Takes as long for a wrong token as for a right one.
bool IsSame(const std::string& a, const std::string& b) {
    if (a.size() != b.size()) return false;
    int difference = 0;
    for (size_t i = 0; i < a.size(); ++i) difference |= a[i] ^ b[i];
    return difference == 0;
}

}  // namespace

Server::~Server() { Stop(); }

void Server::OnWake() {
    GetWorld().OnPhase(Phase::Input, -100, [self = Ref<Server>(this)] {
        if (self) self->Pump();
    });
}

bool Server::Start(int port) {
    Stop();
    m_token = GUID::Generate().ToString();
    // Token and flag are set before the listener starts, since its threads read both in Answer.
    m_isStopped = false;
    m_listener =
        std::make_unique<HttpListener>([this](const HttpListener::Request& request) { return Answer(request); });
    if (!m_listener->Start(port)) {
        m_listener.reset();
        return false;
    }
    Started();
    return true;
}

void Server::Stop() {
    std::vector<std::shared_ptr<Job>> left;
    {
        // Flag and queue change under one lock: a call either queued its job before this and is
        // abandoned below, or sees the flag and gets 503.
        const std::lock_guard lock(m_mutex);
        m_isStopped = true;
        left.swap(m_requestJobs);
    }
    left.insert(left.end(), m_running.begin(), m_running.end());
    m_running.clear();
    // Must come before the listener is reset, which waits for threads that sit in Await until
    // their jobs are answered.
    for (const auto& job : left) job->Abandon("The game is ending");
    if (!m_listener) return;
    m_listener.reset();  // waits for the answers just given
    Stopped();
}

HttpListener::Response Server::Answer(const HttpListener::Request& request) {
    if (!IsSame(request.header("Authorization"), "Bearer " + m_token)) return {401, "{\"error\":\"wrong token\"}"};
    if (request.method != "POST") return {405, "{\"error\":\"use POST\"}"};
    std::shared_ptr<Job> job;
    try {
        Value data = request.body.empty() ? Value(ValueMap()) : ParseJson(request.body);
        auto made = MakeRequest(request.path.substr(1), std::move(data));
        if (!made) return {404, "{\"error\":\"no such command\"}"};
        job = std::make_shared<Job>(std::move(made));
    } catch (const std::exception& error) {
        // Bad JSON still gives HTTP 200; the error is told by the status in the body.
        return {200, JobResponse{EStatus::UnhandledError, error.what()}.ToText()};
    }
    {
        const std::lock_guard lock(m_mutex);
        if (m_isStopped) return {503, "{\"error\":\"the game is ending\"}"};
        m_requestJobs.push_back(job);
    }
    m_isAsked.notify_one();
    return {200, job->Await(request.isClientThere).ToText()};
}

void Server::SleepUntil(std::chrono::steady_clock::time_point time) {
    std::unique_lock lock(m_mutex);
    m_isAsked.wait_until(lock, time, [this] { return !m_requestJobs.empty() || IsHurrying(); });
}

void Server::Pump() {
    {
        const std::lock_guard lock(m_mutex);
        m_running.insert(m_running.end(), m_requestJobs.begin(), m_requestJobs.end());
        m_requestJobs.clear();
    }
    // Stop clears m_running, which would break a loop over it; the copy also keeps the jobs alive.
    const auto running = m_running;  // a command may end the game, and this with it
    for (const auto& job : running) {
        if (job->IsWanted())
            job->Process();
        else
            job->Abandon("The client has hung up");
    }
    std::erase_if(m_running, [](const auto& job) { return job->IsComplete(); });
    // Finished jobs are already erased, so only one that is still open sets this.
    if (IsHurrying()) m_ownsTime = true;
}

bool Server::IsHurrying() const {
    return std::ranges::any_of(m_running, [](const auto& job) { return job->TakesTime(); });
}

}  // namespace RXW
