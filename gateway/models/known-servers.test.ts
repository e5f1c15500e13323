import { expect, test } from "vitest"
import { hasResponded, recordResponse } from "./known-servers.ts"

const route = "http://127.0.0.1:4711/providers/mine"
const from = (address: string) => ({ "x-upstream-base-url": address })

test("hasResponded knows a server behind the application's proxy by its own host", () => {
  recordResponse(route, from("https://old.example/v1"))
  expect(hasResponded("unreachable", route, from("https://old.example/v2"))).toBe(true)
  expect(hasResponded("unreachable", route, from("https://new.example/v1"))).toBe(false)
  // If the proxy itself can't be reached, that is transient, too.
  expect(hasResponded("unreachable", route)).toBe(true)
})

test.each([
  ["busy", true],
  ["cut", true],
  ["faulty", false],
  ["silent", false],
] as const)("whether the error kind %s proves that the server exists: %s", (kind, isThere) => {
  const address = `https://${kind}.example`
  hasResponded(kind, address)
  expect(hasResponded("unreachable", address)).toBe(isThere)
})
