// Sends HTTPS requests without blocking the game. Each request completes exactly once, with a response or an error.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/task.h"

namespace warfleet::publisher {

class HttpRequest final : public TaskOwner {
 public:
  struct Reply {
    std::string error;  // empty on success
    std::string text;
  };
  using Form = std::vector<std::pair<std::string, std::string>>;

  HttpRequest();
  ~HttpRequest() override;

  std::string token;  // sent as the Authorization header; empty until the server has issued one

  // If the URL is empty or insecure, the request immediately completes with an error, and nothing is sent.
  Completion<Reply> HttpRequestGet(const std::string& url) { return Send(url, nullptr); }
  Completion<Reply> HttpRequestPost(const std::string& url, const Form& form) { return Send(url, &form); }

 private:
  struct Exchange;
  Completion<Reply> Send(const std::string& url, const Form* form);
  Task<> Poll();
  std::unique_ptr<Exchange> Take(const void* handle);

  void* _multi = nullptr;
  std::vector<std::unique_ptr<Exchange>> _exchanges;
  bool _isPolling = false;
};

}  // namespace warfleet::publisher
