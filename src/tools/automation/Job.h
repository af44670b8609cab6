#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "engine/base/Enum.h"
#include "engine/base/Maths.h"
#include "engine/base/Value.h"

namespace RXW {

// The status codes of the WebDriver wire protocol. The server itself gives only Success and UnhandledError.
ENUM(EStatus, Success, IndexOutOfBounds, NoCollection, NoString, NoStringLength, NoStringWrapper, NoSuchDriver,
     NoSuchElement, NoSuchFrame, UnknownCommand, ObsoleteElement, ElementNotDisplayed, InvalidElementState,
     UnhandledError, ExpectedError, ElementNotSelectable, NoSuchDocument, UnexpectedJavaScriptError, NoScriptResult,
     XPathLookupError, NoSuchCollection, Timeout, NullPointer, NoSuchWindow, InvalidCookieDomain, UnableToSetCookie,
     UnexpectedAlertOpen, NoAlertPresent, AsyncScriptTimeout, InvalidElementCoordinates, InvalidSelector = 32)

// {"status": "0", "value": …}
struct JobResponse {
    EStatus status = EStatus::Success;
    Value value = "";
    std::string ToText() const;
};

// One command. It runs on the main thread, once a frame until it answers.
class JobRequest {
public:
    explicit JobRequest(Value data);  // the parameters; throws when there are none
    virtual ~JobRequest() = default;

    // False: not finished, asks for another pass. Throws what is wrong.
    virtual bool Process(Value& answer) = 0;
    // On the main thread, when the client hung up before it was finished.
    virtual void End() {}
    // Whether it waits for the game's time, which a run without a window then lets pass quickly.
    virtual bool TakesTime() const { return false; }

protected:
    std::string Text(std::string_view key) const { return m_data[key].AsText(); }
    float Number(std::string_view key) const { return m_data[key].AsFloat(); }
    bool Flag(std::string_view key) const;
    Vec2 Place() const { return {Number("x"), Number("y")}; }

    Value m_data;
};

// A request on its way from the listener's thread to the main one and back.
class Job {
public:
    MEMBER_ENUM(EState, IDLE, RUNNING, COMPLETE, ERROR)

    explicit Job(std::unique_ptr<JobRequest> request) : m_request(std::move(request)) {}

    void Process();                        // on the main thread
    void Abandon(const std::string& why);  // instead of a pass that will never come
    // On any other: waits until it is complete, or until nobody wants the answer any more.
    JobResponse Await(const std::function<bool()>& isWanted);
    bool IsWanted() const { return m_isWanted; }
    bool TakesTime() const { return m_request->TakesTime(); }
    EState State() const { return m_state; }
    bool IsComplete() const { return m_state == EState::COMPLETE || m_state == EState::ERROR; }

private:
    void Finish(EState state, JobResponse response);

    std::unique_ptr<JobRequest> m_request;
    JobResponse m_response;
    std::atomic<EState> m_state = EState::IDLE;
    std::atomic<bool> m_isWanted = true;
    std::mutex m_mutex;
    std::condition_variable m_isFinished;
};

// By the path of a command, "FindElement". Null when there is no such command; throws on bad parameters.
std::unique_ptr<JobRequest> MakeRequest(const std::string& command, Value data);

}  // namespace RXW
