/*
 * Writes the log messages around a retried economy call and formats elapsed times.
 * RetryEconomyFunction announces the wait first, then reports how the retry ended.
 */
#include "data/model/economy.h"

#include "engine/base/log.h"

namespace warfleet::data {

void EconomyManager::AnnounceWait(int retryAfterSeconds) {
  const std::string seconds = std::to_string(retryAfterSeconds);
  // Must match the comparison in RetryEconomyFunction: a wait of 60 seconds is retried, 61 is not.
  if (retryAfterSeconds > maxWaitInS) {
    log::Message("Economy returned a rate limit exception with an extended Retry After time of " + seconds +
                 " seconds. Suggest manually retrying at a later time.");
  } else {
    log::Message("Economy returned a rate limit exception. Retrying after " + seconds + " seconds");
  }
}

void EconomyManager::AnnounceSuccess() { log::Message("Economy retry successfully completed"); }
void EconomyManager::AnnounceFailure(const std::exception& exception) { log::Exception(exception); }

void EconomyManager::RefreshCurrencyBalances() { log::Message(Problem); }

std::string EconomyManager::GetElapsedTimeRange(std::chrono::system_clock::time_point startTime) {
  const double seconds = std::chrono::duration<double>(std::chrono::system_clock::now() - startTime).count();
  // The system clock can be set back, which puts the start in the future.
  if (seconds < 0) return "N/A";
  // Truncation rounds down to tens: 27.4 gives 20, while 30 begins the next range.
  const int64_t low = static_cast<int64_t>(seconds / 10) * 10;
  return "[" + std::to_string(low) + ", " + std::to_string(low + 10) + ") seconds";
}

}  // namespace warfleet::data
