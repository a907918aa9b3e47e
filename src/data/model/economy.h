// Dealing with the service that keeps the players' balances.
#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <string>

#include "core/services.h"
#include "engine/base/task.h"

namespace warfleet::data {

using CancellationTokenHelper = TaskOwner;  // what waits for it ends with it

class EconomyManager : public CancellationTokenHelper {
 public:
  static constexpr const char *COIN = "COIN", *CREDIT = "CREDIT";
  static constexpr const char* Problem = "Problem getting Economy currency balances:";

  static Completion<> SetEconomyBalance(std::string_view currencyId, int64_t balance) {
    return Services::Current().economy->SetBalance(currencyId, balance);
  }

  static void RefreshCurrencyBalances();  // the wallet does that, with what was earned meanwhile

  // One more try after the service has refused a call because there were too many. Nothing when the wait would be too
  // long, or the try fails too.
  template <class T>
  Task<std::optional<T>> RetryEconomyFunction(std::function<Task<T>()> functionToRetry, int retryAfterSeconds) {
    const bool mayRetry = AnnounceRetry(retryAfterSeconds);
    if (!mayRetry) co_return std::nullopt;
    co_await Wait(retryAfterSeconds);
    std::optional<T> result;
    try {
      result = co_await functionToRetry();
      AnnounceSuccess();
    } catch (const std::exception& exception) {
      AnnounceFailure(exception);
    }
    co_return result;
  }

  // "[20, 30) seconds"
  static std::string GetElapsedTimeRange(std::chrono::system_clock::time_point startTime);

 private:
  static bool AnnounceRetry(int retryAfterSeconds);
  static void AnnounceSuccess();
  static void AnnounceFailure(const std::exception& exception);
  Task<> Wait(int seconds);
};

}  // namespace warfleet::data
