#include "engine/services/Http.h"

#include <curl/curl.h>

struct HttpPost::Exchange {
    std::string url, request, contentType;
    int status = 0;
    std::string answer;

    static size_t Receive(char* data, size_t, size_t count, void* exchange) {
        constexpr size_t limit = 1 << 20;
        std::string& answer = static_cast<Exchange*>(exchange)->answer;
        answer.append(data, std::min(count, limit - answer.size()));
        return count;
    }

    void Perform() {
        static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
        CURL* curl = started == CURLE_OK ? curl_easy_init() : nullptr;
        if (!curl) return;
        curl_slist* headers = curl_slist_append(nullptr, ("Content-Type: " + contentType).c_str());
        headers = curl_slist_append(headers, "Expect:"); // no asking before the body is sent

        curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
        curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
        curl_easy_setopt(curl, CURLOPT_HTTPHEADER, headers);
        curl_easy_setopt(curl, CURLOPT_POSTFIELDS, request.data());
        curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request.size()));
        curl_easy_setopt(curl, CURLOPT_FOLLOWLOCATION, 0L);
        curl_easy_setopt(curl, CURLOPT_TIMEOUT_MS, 15000L);
        curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, &Receive);
        curl_easy_setopt(curl, CURLOPT_WRITEDATA, this);

        long code = 0;
        if (curl_easy_perform(curl) == CURLE_OK) curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &code);
        status = int(code);
        curl_slist_free_all(headers);
        curl_easy_cleanup(curl);
    }
};

HttpPost::HttpPost(std::string url, std::string body, std::string contentType)
    : _exchange(new Exchange{std::move(url), std::move(body), std::move(contentType)}),
      _thread("HTTP", [exchange = _exchange] { exchange->Perform(); }) {}

int HttpPost::Status() const { return _exchange->status; }

const std::string& HttpPost::Body() const { return _exchange->answer; }
