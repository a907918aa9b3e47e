/*
 * Loads a TLS certificate and its private key as PEM text and rejects a pair that can't work.
 * Read() checks that both parse, then that they belong together, then the dates, and the first
 * failure throws a message naming the file. Holds() parses the stored text again to match an
 * address, so no OpenSSL object outlives a call.
 */
#include "online/certificate.h"

#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <cerrno>
#include <cstring>
#include <fstream>
#include <memory>
#include <sstream>
#include <stdexcept>

#include "online/address.h"

namespace warfleet::online {

static std::string ReadFile(const std::string& path) {
  errno = 0;
  std::ifstream stream(path);
  std::ostringstream text;
  // An empty file also sets the stream's failure bit, so errno tells a failed read apart. An empty
  // file passes here and fails when it is parsed.
  if (!(text << stream.rdbuf()) && errno != 0)
    throw std::runtime_error("cannot read " + path + ": " + std::strerror(errno));
  return text.str();
}

template <class T, void (*Free)(T*)>
struct Freed {
  void operator()(T* object) const { Free(object); }
};
template <class T, void (*Free)(T*)>
using Owned = std::unique_ptr<T, Freed<T, Free>>;
using Text = std::unique_ptr<BIO, decltype(&BIO_free)>;

// The BIO reads the string's own memory, so `pem` must outlive it.
static Text TextOf(const std::string& pem) {
  return {BIO_new_mem_buf(pem.data(), static_cast<int>(pem.size())), &BIO_free};
}

static Owned<X509, X509_free> FirstOf(const std::string& certificate) {
  return Owned<X509, X509_free>(PEM_read_bio_X509(TextOf(certificate).get(), nullptr, nullptr, nullptr));
}

static Owned<EVP_PKEY, EVP_PKEY_free> KeyIn(const std::string& pem) {
  // Makes an encrypted key fail at once, where OpenSSL's default callback would wait for a
  // password on the terminal.
  const auto noPassword = [](char*, int, int, void*) { return -1; };
  return Owned<EVP_PKEY, EVP_PKEY_free>(PEM_read_bio_PrivateKey(TextOf(pem).get(), nullptr, noPassword, nullptr));
}

Certificate Certificate::Read(const std::string& certificateFile, const std::string& keyFile) {
  const auto fail = [](const std::string& what) { throw std::runtime_error(what); };
  if (keyFile.empty())
    fail("The setting \"privateKey\" is missing. It must name the file with the private key of " + certificateFile +
         ".");
  Certificate read{ReadFile(certificateFile), ReadFile(keyFile)};

  const auto first = FirstOf(read.certificate);
  if (!first) fail(certificateFile + " is not a certificate in PEM format.");

  const auto key = KeyIn(read.key);
  if (!key) fail(keyFile + " is not a private key in PEM format without a password.");
  if (X509_check_private_key(first.get(), key.get()) != 1)
    fail("The key in " + keyFile + " does not belong to the certificate in " + certificateFile + ".");

  if (X509_cmp_current_time(X509_get0_notAfter(first.get())) < 0)
    fail("The certificate in " + certificateFile + " has expired.");
  if (X509_cmp_current_time(X509_get0_notBefore(first.get())) > 0)
    fail("The certificate in " + certificateFile + " is not valid yet. Check this machine's clock.");
  return read;
}

bool Certificate::Holds(const std::string& address) const {
  const std::string host = HostOf(address);
  const auto first = FirstOf(certificate);
  if (!first) return false;
  // The result is negative if the host isn't an IP address, and then it is checked as a name. The
  // flag below ignores the subject's common name.
  if (X509_check_ip_asc(first.get(), host.c_str(), 0) == 1) return true;
  return X509_check_host(first.get(), host.data(), host.size(), X509_CHECK_FLAG_NEVER_CHECK_SUBJECT, nullptr) == 1;
}

}  // namespace warfleet::online
