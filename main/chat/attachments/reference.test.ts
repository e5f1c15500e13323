import { expect, test, vi } from "vitest"
import { attachmentNameFromUri, sanitizeDisplayName } from "./display-name.ts"
import { parseOutgoingMediaUrl } from "./outgoing-media-url.ts"
import { referenceToPath, validateAttachmentReference } from "./reference.ts"

const outcome = <T>(action: () => T) => {
  try {
    return action()
  } catch (error) {
    return (error as { code: string }).code
  }
}

test.each([
  ["a b.txt", "/w/a b.txt"],
  ["/a/b.txt", "/a/b.txt"],
  ["~/b.txt", "/home/ann/b.txt"],
  ["~b.txt", "/w/~b.txt"],
  ["file:///a%20b.txt", "/a b.txt"],
  ["file://localhost/a.txt", "/a.txt"],
  ["C:\\a.txt", expect.stringMatching(/C:\\a\.txt$/)],
  ["file://server/a.txt", "invalidReference"],
  ["file://ann@localhost/a.txt", "invalidReference"],
  ["mailto:a@b", "invalidReference"],
  ["//server/a", "invalidReference"],
  ["\\\\server\\a", "invalidReference"],
  ["a/../b", "invalidReference"],
  ["a/%2e%2e/b", "invalidReference"],
  ["a%00b", "invalidReference"],
  ["50% #1/100%.pdf", "/w/50% #1/100%.pdf"],
  ["a%2F..%2F100%", "invalidReference"],
  ["file:///100%.pdf", "invalidReference"],
  [" ", "invalidReference"],
  ["x".repeat(4097), "invalidReference"],
  [undefined, "invalidReference"],
])("the reference %j resolves to %s", (reference, path) => {
  vi.stubEnv("HOME", "/home/ann")
  expect(outcome(() => referenceToPath(validateAttachmentReference(reference), "/w"))).toEqual(path)
})

const path = "/api/chat/media/outgoing/agent%3Amain%3Aone/a.1/full"
const found = { attachmentId: "a.1", sessionKey: "agent:main:one" }

test.each([
  [path, found],
  [`http://127.0.0.1:18789${path}`, found],
  [`http://[::1]${path}`, found],
  [`https://example.com${path}`, undefined],
  [`ftp://localhost${path}`, undefined],
  [`http://ann@localhost${path}`, "unsafeUrl"],
  [`${path}/more`, undefined],
  ["/api/chat/media/outgoing/x/full", undefined],
  ["/api/chat/media/outgoing/x/a b/full", "invalidReference"],
  ["/api/chat/media/outgoing//a/full", "invalidReference"],
  ["/api/chat/media/outgoing/%/a/full", "invalidReference"],
  ["a.txt", undefined],
])("the URI %s is parsed as the outgoing file %j", (uri, address) => {
  expect(outcome(() => parseOutgoingMediaUrl(uri))).toEqual(address)
})

test.each([
  ["a\u202egpj.exe", "a gpj.exe"],
  ["C:\\x\\  a\t\u0000 b.txt ", "a b.txt"],
  [" ", "fallback"],
  ["x/", "attachment"],
  ["y".repeat(700), "y".repeat(160)],
  [undefined, "fallback"],
])("the name %j is displayed as %j", (name, shown) => {
  expect(sanitizeDisplayName(name, "/f/fallback")).toBe(shown)
})

test.each([
  ["https://a.b/c/d%20e.pdf?x=/y", "d e.pdf"],
  ["https://a.b/", "a.b"],
  ["file:///a/b%20c.txt", "b c.txt"],
  ["/a/b.txt#L7", "b.txt"],
  ["https://a.b/%", "%"],
  ["?x", "attachment"],
  [undefined, "attachment"],
])("the attachment at %j is named %j", (uri, name) => {
  expect(attachmentNameFromUri(uri)).toBe(name)
})
