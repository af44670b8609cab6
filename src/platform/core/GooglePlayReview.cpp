/*
 * Shows the store's review dialog in two steps, request and launch, as a coroutine that waits for
 * the phone after each. Both answers pass through one shared slot, which `keep` fills and
 * `isAnswered` looks at. An error in the first step ends the routine before the launch.
 */
#include "platform/core/GooglePlayReview.h"

#include <memory>
#include <optional>

#include "phone/Phone.h"
#include "phone/StoreReview.h"
#include "platform/core/VorlaCore.h"

COMPONENT(GooglePlayReview)

void GooglePlayReview::ShowGoogleInAppReview(std::function<void(bool)> onComplete) {
    StartRoutine(Show(std::move(onComplete)));
}

Routine GooglePlayReview::Show(std::function<void(bool)> onComplete) {
    auto& reviewManager = GetWorld().Service<Phone>().Get<StoreReview>();
    // Shared with the phone, which may answer after this has ended.
    const auto answer = std::make_shared<std::optional<StoreReview::Answer>>();
    const StoreReview::OnAnswer keep = [answer](const StoreReview::Answer& given) { *answer = given; };
    const auto isAnswered = [&] { return answer->has_value(); };

    reviewManager.Request(keep);
    co_await Until(isAnswered);
    // Takes the first answer out and leaves the slot empty; otherwise the second wait would end at
    // once on the old answer.
    const StoreReview::Answer request = *std::exchange(*answer, std::nullopt);
    if (!request.error.empty()) {
        VorlaCore::Log("VorlaCore[GooglePlayReview] Request Error: " + request.error);
        onComplete(false);
        co_return;
    }
    reviewManager.Launch(request.ticket, keep);
    co_await Until(isAnswered);
    const std::string& error = (*answer)->error;
    if (!error.empty()) VorlaCore::Log("VorlaCore[GooglePlayReview] Launch Error: " + error);
    onComplete(error.empty());
}
