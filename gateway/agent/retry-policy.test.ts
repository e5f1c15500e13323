import { expect, test } from "vitest"
import { ModelError, type ModelErrorKind } from "../models/model.ts"
import { type Endpoint, newRetryPolicy } from "./retry-policy.ts"

/** Returns the pauses in seconds until the policy gives up, if each try fails after `took` seconds. */
function pauses(kind: ModelErrorKind, endpoint: Partial<Endpoint>, took = 0, retryAfter?: number) {
  let now = 0
  const pauseAfter = newRetryPolicy(() => now)
  const all: number[] = []
  for (;;) {
    now += took * 1000
    const error = new ModelError(kind, "", { retryAfter })
    const pause = pauseAfter(error, { hasFallback: false, hasAnswered: true, ...endpoint })
    if (pause === undefined) return all
    now += pause
    all.push(pause / 1000)
  }
}

test.each<[string, number[], number[]]>([
  [
    "a provider in trouble is asked for five minutes",
    pauses("busy", {}),
    [0.5, 1.5, 4.5, 13.5, 40.5, 60, 60, 60, 59.5],
  ],
  [
    "whether the line is back is seen soon",
    pauses("unreachable", {}),
    [0.5, 1.5, 4.5, 13.5, ...Array(14).fill(20)],
  ],
  ["a spare model takes over soon", pauses("cut", { hasFallback: true }), [0.5, 1.5]],
  [
    "an address that never answered is given up",
    pauses("unreachable", { hasAnswered: false }),
    [0.5, 1.5, 4.5, 3.5],
  ],
  ["also when each try takes long", pauses("unreachable", { hasAnswered: false }, 6), [0.5]],
  ["a provider is not asked earlier than it wants", pauses("busy", {}, 0, 120_000), [120, 120]],
  [
    "a server that fails from the beginning is asked a few times",
    pauses("faulty", { hasAnswered: false }, 20),
    [0.5, 1.5],
  ],
  ["a model that ends without being done is asked twice more", pauses("unfinished", {}), [0.5, 1.5]],
  [
    "a spare model answers where the first wants a long pause",
    pauses("busy", { hasFallback: true }, 0, 25_000),
    [],
  ],
  ["a refused key stays refused", pauses("refused", {}), []],
  ["a model that stays silent is not asked again", pauses("silent", {}), []],
])("%s", (_name, found, expected) => {
  expect(found).toEqual(expected)
})

test.each<[string, ModelErrorKind[], boolean, number | undefined]>([
  [
    "a reply that breaks off after a long absence is soon asked for again",
    [...Array<ModelErrorKind>(5).fill("unreachable"), "cut"],
    true,
    4500,
  ],
  [
    "a model that ends without being done is asked twice more, however often the network failed before",
    ["unreachable", "unreachable", "unreachable", "unfinished", "unfinished"],
    true,
    13_500,
  ],
  [
    "a server that has only failed is given up, however often the network failed before",
    ["unreachable", "unreachable", "unreachable", "faulty"],
    false,
    undefined,
  ],
])("%s", (_name, errors, hasAnswered, expected) => {
  const pauseAfter = newRetryPolicy(() => 0)
  const found = errors.map(kind => pauseAfter(new ModelError(kind, ""), { hasFallback: false, hasAnswered }))
  expect(found.at(-1)).toBe(expected)
})
