// Access to the online service that stores the players' balances.
#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <string>

#include "core/services.h"
#include "engine/base/task.h"
#include "engine/objects/scenes.h"

namespace warfleet::data {

using CancellationTokenHelper = TaskOwner;  // tasks end when their owner is destroyed

class EconomyManager : public CancellationTokenHelper {
 public:
  static constexpr const char *COIN = "COIN", *CREDIT = "CREDIT";
  static constexpr const char* Problem = "Problem getting Economy currency balances:";

  static Completion<> SetEconomyBalance(std::string_view currencyId, int64_t balance) {
    return Services::Current().economy->SetBalance(currencyId, balance);
  }

  static void RefreshCurrencyBalances();  // only writes to the log; Wallet::SyncCurrencyFromCloud updates the balances

  // Retries a call that the service refused because of its rate limit. Returns nullopt if the wait would be too long,
  // or if the retry fails, too.
  template <class T>
  Task<std::optional<T>> RetryEconomyFunction(std::function<Task<T>()> functionToRetry, int retryAfterSeconds) {
    AnnounceWait(retryAfterSeconds);  // logs the wait, or that it would be too long
    if (retryAfterSeconds > maxWaitInS) co_return std::nullopt;

    co_await Pause(*this, retryAfterSeconds);
    std::optional<T> result;
    try {
      result = co_await functionToRetry();
      AnnounceSuccess();
    } catch (const std::exception& exception) {
      AnnounceFailure(exception);
    }
    co_return result;
  }

  // Returns the time since `startTime` as a range of ten seconds, such as "[20, 30) seconds".
  static std::string GetElapsedTimeRange(std::chrono::system_clock::time_point startTime);

 private:
  static constexpr int maxWaitInS = 60;
  static void AnnounceWait(int retryAfterSeconds);
  static void AnnounceSuccess();
  static void AnnounceFailure(const std::exception& exception);
};

}  // namespace warfleet::data
