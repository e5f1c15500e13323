import { expect, test } from "vitest"
import { hasAnswered, recordAnswer } from "./known-servers.ts"

const route = "http://127.0.0.1:4711/providers/mine"
const from = (address: string) => ({ "x-upstream-base-url": address })

test("hasAnswered knows a server behind the application's proxy by its own host", () => {
  recordAnswer(route, from("https://old.example/v1"))
  expect(hasAnswered("unreachable", route, from("https://old.example/v2"))).toBe(true)
  expect(hasAnswered("unreachable", route, from("https://new.example/v1"))).toBe(false)
  // If the proxy itself can't be reached, that is transient, too.
  expect(hasAnswered("unreachable", route)).toBe(true)
})

test.each([
  ["busy", true],
  ["cut", true],
  ["faulty", false],
  ["silent", false],
] as const)("whether the error kind %s proves that the server exists: %s", (kind, isThere) => {
  const address = `https://${kind}.example`
  hasAnswered(kind, address)
  expect(hasAnswered("unreachable", address)).toBe(isThere)
})
