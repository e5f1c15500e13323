import { expect, test } from "vitest"
import { outputDecoder, withLostTextNote } from "./decode-output.ts"

const latin = (text: string) => Buffer.from(text, "latin1")
const russian = Buffer.concat([
  latin("<meta charset=windows-1251>\n<p>"),
  latin("\xcf\xf0\xe8\xe2\xe5\xf2\n"),
])
const japanese = latin('<?xml version="1.0" encoding="shift_jis"?>\n\x93\x8c\x8b\x9e\n')

test.each<[string, Buffer[], string[]]>([
  ["pages in the encoding that each names", [russian, japanese], ["<p>Привет", "東京"]],
  [
    "a UTF-8 line after a page in another encoding",
    [russian, Buffer.from("Grüße ✓\n")],
    ["<p>Привет", "Grüße ✓"],
  ],
  ["an invalid character", [Buffer.from("Grüße "), latin("caf\xe9 ✓\n")], ["Grüße caf� \x13"]],
  ["a last line without a line break", [latin("charset=iso-8859-1\nM\xfcller")], ["Müller"]],
  ["a truncated character at the end", [Buffer.from("Grüße ✓").subarray(0, -1)], ["Grüße "]],
])("outputDecoder decodes %s, in chunks of any size", (_name, parts, lines) => {
  const bytes = Buffer.concat(parts)
  for (const size of [1, 3, 1000]) {
    const decoder = outputDecoder()
    let text = ""
    for (let at = 0; at < bytes.length; at += size) text += decoder.write(bytes.subarray(at, at + size))
    text += decoder.end()
    const decoded = text.split("\n").filter(line => line && !/charset|encoding/.test(line))
    expect(decoded).toEqual(lines)
  }
})

test("withLostTextNote marks text that isn't UTF-8, and shortens binary data", () => {
  const page = `<p>${"M�ller and some others\n".repeat(200)}`
  expect(withLostTextNote(page)).toMatch(/^\[This is not UTF-8.*\]\n<p>M�ller/)
  expect(withLostTextNote(page)).toContain(page)
  for (const rubbish of ["�PNG�x�".repeat(3000), `%PDF-1.7\n%�\n${"0 1 obj\n".repeat(3000)}`])
    expect(withLostTextNote(rubbish).length).toBeLessThan(1300)
  expect(withLostTextNote("Archive:  a.zip\n  inflating: ��Ӧ������.txt")).toMatch("metadata_encoding")
  const almostWhole = `${"Größe geprüft ✓\n".repeat(20)}caf�`
  expect(withLostTextNote(almostWhole)).toBe(almostWhole)
})
