// Requests to servers on the web. They never hold up a frame, go over TLS, and are answered once: with a text, or an
// error.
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
    std::string error;  // empty: it has answered
    std::string text;
  };
  using Form = std::vector<std::pair<std::string, std::string>>;

  HttpRequest();
  ~HttpRequest() override;

  std::string token;  // tells the server who asks, once it has given one

  // Without an address nothing is sent, which is an error too.
  Completion<Reply> HttpRequestGet(const std::string& url) { return Send(url, nullptr); }
  Completion<Reply> HttpRequestPost(const std::string& url, const Form& form) { return Send(url, &form); }

 private:
  struct Exchange;
  Completion<Reply> Send(const std::string& url, const Form* form);
  Task<> Attend();

  void* _multi = nullptr;
  std::vector<std::unique_ptr<Exchange>> _exchanges;
  bool _isAttending = false;
};

}  // namespace warfleet::publisher
