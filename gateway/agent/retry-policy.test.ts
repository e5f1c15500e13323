import { expect, test } from "vitest"
import { ModelError, type ModelErrorKind } from "../models/model.ts"
import { type Endpoint, newRetryPolicy } from "./retry-policy.ts"

/** Returns the pauses in seconds until the policy gives up, if each try fails after `took` seconds. */
function pauses(
  kind: ModelErrorKind,
  endpoint: Partial<Endpoint>,
  took = 0,
  retryAfterMs?: number,
  message = "",
) {
  let now = 0
  const pauseAfter = newRetryPolicy(() => now)
  const all: number[] = []
  for (;;) {
    now += took * 1000
    const error = new ModelError(kind, message, { retryAfterMs })
    const pause = pauseAfter(error, { hasFallback: false, hasResponded: true, ...endpoint })
    if (pause === undefined) return all
    now += pause
    all.push(pause / 1000)
  }
}

test.each<[string, number[], number[]]>([
  [
    "an overloaded provider is retried for five minutes",
    pauses("busy", {}),
    [0.5, 1.5, 4.5, 13.5, 40.5, 60, 60, 60, 59.5],
  ],
  [
    "the pauses for an unreachable provider grow only to 20 seconds",
    pauses("unreachable", {}),
    [0.5, 1.5, 4.5, 13.5, ...Array(14).fill(20)],
  ],
  [
    "so do the pauses for a server that loads its model",
    pauses("busy", {}, 0, undefined, "acme answered 503: Model is loading, please retry later"),
    [0.5, 1.5, 4.5, 13.5, ...Array(14).fill(20)],
  ],
  ["with a fallback model, there are only two retries", pauses("cut", { hasFallback: true }), [0.5, 1.5]],
  [
    "a server that has never answered is given up after 10 seconds",
    pauses("unreachable", { hasResponded: false }),
    [0.5, 1.5, 4.5, 3.5],
  ],
  [
    "the 10 seconds include the time that the tries take",
    pauses("unreachable", { hasResponded: false }, 6),
    [0.5],
  ],
  ["a retry waits as long as the provider asks for", pauses("busy", {}, 0, 120_000), [120, 120]],
  [
    "a server that has only failed gets two retries",
    pauses("faulty", { hasResponded: false }, 20),
    [0.5, 1.5],
  ],
  ["an unfinished reply gets two retries", pauses("unfinished", {}), [0.5, 1.5]],
  [
    "with a fallback model, a long pause that the provider asks for ends the retries",
    pauses("busy", { hasFallback: true }, 0, 25_000),
    [],
  ],
  ["a rejected key isn't retried", pauses("refused", {}), []],
  ["a read timeout isn't retried", pauses("silent", {}), []],
])("%s", (_name, found, expected) => {
  expect(found).toEqual(expected)
})

test.each<[string, ModelErrorKind[], boolean, number | undefined]>([
  [
    "the backoff is reduced to 4.5 seconds after another kind of error",
    [...Array<ModelErrorKind>(5).fill("unreachable"), "cut"],
    true,
    4500,
  ],
  [
    "an unfinished reply gets two retries, however often the network has failed before",
    ["unreachable", "unreachable", "unreachable", "unfinished", "unfinished"],
    true,
    13_500,
  ],
  [
    "a server that has only failed is given up after network errors, too",
    ["unreachable", "unreachable", "unreachable", "faulty"],
    false,
    undefined,
  ],
])("%s", (_name, errors, hasResponded, expected) => {
  const pauseAfter = newRetryPolicy(() => 0)
  const found = errors.map(kind => pauseAfter(new ModelError(kind, ""), { hasFallback: false, hasResponded }))
  expect(found.at(-1)).toBe(expected)
})
