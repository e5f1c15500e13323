import { expect, test } from "vitest"
import { findUpstream } from "./find-upstream.ts"

test.each([
  ["https://a.example", "/v1/messages", "https://a.example/v1/messages"],
  ["https://a.example/v1", "/v1/messages", "https://a.example/v1/messages"],
  ["https://a.example/relay/v1/", "/v1/messages?beta=true", "https://a.example/relay/v1/messages?beta=true"],
  ["https://a.example/v1", "/chat/completions", "https://a.example/v1/chat/completions"],
  ["https://a.example/v1", "/v1beta/models", "https://a.example/v1/v1beta/models"],
  ["https://a.example/api/v10", "/v1/messages", "https://a.example/api/v10/v1/messages"],
  ["https://a.example/v1", "", "https://a.example/v1"],
])("%s asked for %s", (upstreamBaseUrl, path, url) => {
  const routes = new Map([["mine", { routeId: "mine", upstreamBaseUrl, timeoutMs: 1 }]])
  expect(findUpstream(routes, `/providers/mine${path}`)?.url).toBe(url)
})
