/*
 * Checks that the stdout filter passes on complete lines with messages and logs other text.
 */
import { text } from "node:stream/consumers"
import { expect, it, vi } from "vitest"
import { filterAcpStdout } from "./stdout-filter.ts"

it("complete lines with messages pass, however they are split into chunks, and others are logged", async () => {
  const log = vi.spyOn(console, "info").mockImplementation(() => {})
  const output = Buffer.from('Loading…\n  {"a":"ä"}\n\n{"b":1}\n{"cut')
  // One byte per chunk, so even the two bytes of "ä" arrive separately.
  const pieces = Array.from(output, byte => Uint8Array.of(byte))
  expect(await text(ReadableStream.from(pieces).pipeThrough(filterAcpStdout()))).toBe(
    '  {"a":"ä"}\n{"b":1}\n',
  )
  expect(log.mock.calls.flat().join("\n")).toMatch(/\[acp-chat\] \[stdout\] Loading…$/)
})
