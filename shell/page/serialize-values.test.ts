import { expect, test } from "vitest"
import { packValue, unpackValue } from "./serialize-values.ts"

const bytes = (length: number) => new Uint8Array(length).map((_, i) => i)

function roundTrip(value: unknown): unknown {
  const { tree, large } = packValue(value, true)
  return unpackValue({ tree: JSON.parse(JSON.stringify({ tree })).tree, large })
}

test.each([
  ["null and absent fields", { a: null, list: [null, undefined] }],
  ["a field that is undefined", { a: undefined }],
  ["numbers that JSON can't represent", [Number.NaN, Number.POSITIVE_INFINITY, -0, 12n, 1.5]],
  [
    "dates, maps, sets and errors",
    [new Date(5), new Map([[{ a: 1 }, new Set([undefined])]]), new Error("no")],
  ],
  ["bytes at any depth, small and large", { files: [{ a: bytes(3) }, bytes(100_000)], none: bytes(0) }],
  ["a buffer", bytes(40_000).buffer],
  ["large texts", { whole: `\uFEFF${"ä€😀\0".repeat(100_000)}`, broken: "\uD800".repeat(300_000) }],
  ["objects that look like a packed value", [{ $tessro: ["date", 1] }, { $tessro: 1, more: 2 }]],
  ["keys with a special meaning", JSON.parse('{"__proto__": {"a": 1}, "toJSON": 1}')],
])("serialising preserves %s", (_name, value) => {
  expect(roundTrip(value)).toStrictEqual(value)
  expect(roundTrip([value])).toStrictEqual([value])
})

test("a value that can't be cloned is rejected with a reason", () => {
  const round: Record<string, unknown> = {}
  round.self = round
  expect(() => packValue({ run() {} })).toThrow("A function cannot be sent.")
  expect(() => packValue(round)).toThrow("A value that contains itself cannot be sent.")
})
