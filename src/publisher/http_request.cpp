/*
 * Sends requests through libcurl's multi interface, driven by a coroutine once per frame, so that
 * the game doesn't wait for the network. Send() checks the address, creates an Exchange that owns
 * everything one transfer needs, and returns a completion. Poll() runs as long as there are
 * exchanges, takes each finished one off the list and then answers it.
 */
#include "publisher/http_request.h"

#include <curl/curl.h>
#include <dlfcn.h>

#include "engine/objects/scenes.h"

namespace warfleet::publisher {

namespace {

// Limits the whole transfer, from connecting to the last byte.
constexpr long TimeoutMs = 5000;
constexpr size_t MaxReplyBytes = 1 << 20;

// libcurl, loaded at the first request. Linking it with all its dependencies would slow down every start, and few
// editions send requests.
struct Curl {
  // Must stay the first member, because the function pointers below are initialised from it. It is
  // null if the library can't be loaded, which Send() checks before it calls any of them.
  void* const library = dlopen("libcurl.so.4", RTLD_NOW | RTLD_LOCAL);
// For example, easy_init gets the address of "curl_easy_init". The name occurs only inside
// decltype, so the program needs no linking with libcurl.
#define FROM_LIBRARY(name)            \
  decltype(&curl_##name) const name = \
      library ? reinterpret_cast<decltype(&curl_##name)>(dlsym(library, "curl_" #name)) : nullptr
  FROM_LIBRARY(easy_init);
  FROM_LIBRARY(easy_setopt);
  FROM_LIBRARY(easy_strerror);
  FROM_LIBRARY(easy_cleanup);
  FROM_LIBRARY(easy_escape);
  FROM_LIBRARY(free);
  FROM_LIBRARY(slist_append);
  FROM_LIBRARY(slist_free_all);
  FROM_LIBRARY(multi_init);
  FROM_LIBRARY(multi_add_handle);
  FROM_LIBRARY(multi_remove_handle);
  FROM_LIBRARY(multi_perform);
  FROM_LIBRARY(multi_info_read);
  FROM_LIBRARY(multi_cleanup);
#undef FROM_LIBRARY

  static const Curl& Instance() {
    static const Curl curl;
    return curl;
  }
};

// Plain HTTP is only allowed to the local machine, for testing a server.
bool MaySend(std::string_view url) { return url.starts_with("https://") || url.starts_with("http://127.0.0.1:"); }

// libcurl calls this for each piece of a reply. Returning another number than it offered makes the
// transfer fail.
size_t Receive(const char* data, size_t size, size_t count, void* text) {
  std::string& reply = *static_cast<std::string*>(text);
  const size_t numOfBytes = size * count;
  if (reply.size() + numOfBytes > MaxReplyBytes) return 0;  // aborts the request
  reply.append(data, numOfBytes);
  return numOfBytes;
}

// Percent-encodes a value, so "a b&c" becomes "a%20b%26c" and can't be mistaken for the start of
// another field.
std::string Escaped(const std::string& value, CURL* handle) {
  const Curl& curl = Curl::Instance();
  char* const escaped = curl.easy_escape(handle, value.data(), static_cast<int>(value.size()));
  if (!escaped) return {};  // out of memory
  const std::string text = escaped;
  // libcurl allocated the text, so libcurl must free it.
  curl.free(escaped);
  return text;
}

// Returns the form as "name=value&name=value". The names must not need escaping.
std::string Encoded(const HttpRequest::Form& form, CURL* handle) {
  std::string text;
  for (const auto& [name, value] : form) {
    if (!text.empty()) text += "&";
    text += name + "=" + Escaped(value, handle);
  }
  return text;
}

}  // namespace

struct HttpRequest::Exchange {
  Exchange(const std::string& url, const std::string& token) {
    const Curl& curl = Curl::Instance();
    handle = curl.easy_init();
    curl.easy_setopt(handle, CURLOPT_URL, url.c_str());
    curl.easy_setopt(handle, CURLOPT_TIMEOUT_MS, TimeoutMs);
    curl.easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
    // Turns HTTP statuses from 400 on into errors, instead of delivering an error page as the
    // reply.
    curl.easy_setopt(handle, CURLOPT_FAILONERROR, 1L);
    curl.easy_setopt(handle, CURLOPT_WRITEFUNCTION, &Receive);
    // libcurl keeps this address, so an Exchange must not move. The list therefore holds pointers
    // to exchanges.
    curl.easy_setopt(handle, CURLOPT_WRITEDATA, &reply.text);
    if (!token.empty()) headers = curl.slist_append(nullptr, ("Authorization: " + token).c_str());
    curl.easy_setopt(handle, CURLOPT_HTTPHEADER, headers);
  }
  ~Exchange() {
    // The handle goes first, because it still refers to the headers.
    Curl::Instance().easy_cleanup(handle);
    Curl::Instance().slist_free_all(headers);
  }

  CURL* handle = nullptr;
  curl_slist* headers = nullptr;
  Completion<Reply> answer;
  Reply reply;
};

HttpRequest::HttpRequest() = default;

HttpRequest::~HttpRequest() {
  // libcurl wants the handles detached and cleaned up before the multi handle they belong to.
  for (const auto& exchange : _exchanges) Curl::Instance().multi_remove_handle(_multi, exchange->handle);
  _exchanges.clear();
  if (_multi) Curl::Instance().multi_cleanup(_multi);
}

Completion<HttpRequest::Reply> HttpRequest::Send(const std::string& url, const Form* form) {
  const auto refuse = [](const char* reason) {
    Completion<Reply> answer;
    answer.Set({reason, {}});
    return answer;
  };
  if (!MaySend(url)) return refuse("the address is missing or does not use https");
  const Curl& curl = Curl::Instance();
  if (!curl.library) return refuse("libcurl is not installed");

  Exchange& exchange = *_exchanges.emplace_back(std::make_unique<Exchange>(url, token));
  // Setting the fields makes this a POST; without a form it stays a GET. libcurl copies the text,
  // which is gone after this line.
  if (form) curl.easy_setopt(exchange.handle, CURLOPT_COPYPOSTFIELDS, Encoded(*form, exchange.handle).c_str());
  if (!_multi) _multi = curl.multi_init();
  curl.multi_add_handle(_multi, exchange.handle);

  // Copied before polling starts, because Poll() destroys the exchange once it has finished.
  const Completion<Reply> answer = exchange.answer;
  if (!_isPolling) Poll();
  return answer;
}

Task<> HttpRequest::Poll() {
  const Curl& curl = Curl::Instance();
  _isPolling = true;
  while (!_exchanges.empty()) {
    // Waiting first lets Send() return before its request is answered.
    co_await Scenes::Current().NextFrame();
    int numOfRunning = 0;
    curl.multi_perform(_multi, &numOfRunning);

    int numOfMessagesLeft = 0;
    while (const CURLMsg* const message = curl.multi_info_read(_multi, &numOfMessagesLeft)) {
      const std::unique_ptr<Exchange> exchange = Take(message->easy_handle);
      // Must precede the removal of the handle, which invalidates the message.
      if (message->data.result != CURLE_OK) exchange->reply.error = curl.easy_strerror(message->data.result);
      curl.multi_remove_handle(_multi, exchange->handle);
      // The exchange has left the list by now and _isPolling is still true, so code resumed by the
      // answer can send another request, which this same loop picks up.
      exchange->answer.Set(std::move(exchange->reply));
    }
  }
  _isPolling = false;
}

std::unique_ptr<HttpRequest::Exchange> HttpRequest::Take(const void* handle) {
  // The search succeeds for each message, because an exchange stays listed until its transfer is
  // reported.
  const auto found = std::ranges::find_if(_exchanges, [&](const auto& each) { return each->handle == handle; });
  std::unique_ptr<Exchange> exchange = std::move(*found);
  _exchanges.erase(found);
  return exchange;
}

}  // namespace warfleet::publisher
