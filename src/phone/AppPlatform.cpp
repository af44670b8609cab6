#include "phone/AppPlatform.h"

#include "phone/Phone.h"

namespace {

constexpr double k_checkTime = 0.05;  // s; the start of every run waits for it

}  // namespace

void SimulatedAppPlatform::CheckDependencies(std::function<void(DependencyStatus)> onAnswer) {
    m_phone.Begin("AppPlatform.CheckDependencies", k_checkTime,
                  [onAnswer = std::move(onAnswer)](const Outcome& outcome) {
                      if (outcome.result == PhoneResult::Succeed)
                          onAnswer(DependencyStatus::Available);
                      else
                          onAnswer(EnumFromName<DependencyStatus>(outcome.code).value_or(DependencyStatus::Unknown));
                  });
}
