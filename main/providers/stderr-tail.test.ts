import { expect, test } from "vitest"
import { redactDiagnosticText } from "./redact-diagnostic.ts"
import { readStderrTail } from "./stderr-tail.ts"

const cut = "[diagnostic line truncated]"

/** Returns the lines and the tail that the chunks lead to. */
function read(limit: number, ...chunks: (string | Buffer)[]) {
  const lines: string[] = []
  const reader = readStderrTail(limit, line => lines.push(line))
  for (const chunk of chunks) reader.write(chunk)
  return { tail: reader.flush(), lines }
}

test("lines that were split into chunks are joined, and the tail holds the latest ones", () => {
  const euro = Buffer.from("one\r\ncosts 5 €\u2028\tend\x07\n")
  expect(read(100, euro.subarray(0, 13), euro.subarray(13))).toEqual({
    lines: ["one", "costs 5 €", "end"],
    tail: "one costs 5 € end",
  })
  expect(read(30, "first line\n", "second line\n", "third line").tail).toBe("st line second line third line")
})

test("a line that is too long is replaced with a marker", () => {
  expect(read(10, "0123456789\n01234567890\nnext").lines).toEqual(["0123456789", cut.slice(-10), "next"])
  expect(read(2000, Buffer.alloc(10_000_000, "x"))).toEqual({ lines: [cut], tail: cut })
  const long = Buffer.concat([Buffer.alloc(9000, "ä"), Buffer.from("\nwhole\n")])
  expect(read(2000, "begun ", long).lines).toEqual([cut, "whole"])
})

test.each([
  ["at https://me:pw@api.example:8443/v1/chat?key=abc failed", "at https://api.example:8443 failed"],
  ["see http://[bad/path", "see [REDACTED_URL]"],
  ['failed, request_body = {"messages": "private"}, more', "failed, request-body=[REDACTED]"],
  ["Authorization: Bearer abc.def, next", "Authorization: [REDACTED], next"],
  ['{"authorization":"Basic eHg6eQ=="}', '{"authorization":[REDACTED]}'],
  ["sent bearer 'a b' twice", "sent bearer [REDACTED] twice"],
  [
    "OPENAI_API_KEY=sk-123 and clientSecret: 'x y'; ok",
    "OPENAI_API_KEY=[REDACTED] and clientSecret=[REDACTED]; ok",
  ],
  ["2 tokens left of the password manager", "2 tokens left of the password manager"],
])("redacts secrets and private data: %s", (text, redacted) => {
  expect(redactDiagnosticText(text)).toBe(redacted)
})
