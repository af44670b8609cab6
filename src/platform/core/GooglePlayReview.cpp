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
    // Shared with the phone, which may answer after this has ended.
    const auto error = std::make_shared<std::optional<std::string>>();
    GetWorld().Service<Phone>().Get<StoreReview>().Request([error](const std::string& answer) { *error = answer; });
    co_await Until([&] { return error->has_value(); });
    if (!(*error)->empty()) VorlaCore::Log("VorlaCore[GooglePlayReview] Request Error: " + **error);
    onComplete((*error)->empty());
}
