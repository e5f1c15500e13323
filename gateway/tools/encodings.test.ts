import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { toolContext } from "../testing/tool-context.ts"
import { applyPatch } from "./apply-patch.ts"
import { edit } from "./edit.ts"
import { read } from "./read.ts"
import { search } from "./search.ts"
import { versionOf } from "./text-file.ts"
import type { ToolResult } from "./tool.ts"
import { write } from "./write.ts"

let cwd: string
beforeEach(() => {
  cwd = mkdtempSync(join(tmpdir(), "foreign-"))
})
afterEach(() => rmSync(cwd, { recursive: true }))

const context = () => ({ ...toolContext(cwd), knownVersion: versionOf })
const textOf = async (path: string) => {
  const [part] = ((await read.run({ path }, context())) as ToolResult).content
  return part?.type === "text" ? part.text : ""
}

const mark = "\uFEFF"
const patch = (lines: string) => `*** Begin Patch\n*** Update File: list.csv\n${lines}\n*** End Patch`

test.each<[string, () => unknown]>([
  [
    "write",
    async () => {
      const content = (await textOf("list.csv")).replaceAll("\r\n", "\n").replace("Name", "Nachname")
      expect(content).toMatch(/^Nachname/)
      await write.run({ path: "list.csv", content }, context())
    },
  ],
  [
    "edit",
    () => edit.run({ path: "list.csv", edits: [{ oldText: "Name", newText: "Nachname" }] }, context()),
  ],
  ["apply_patch", () => applyPatch.run({ input: patch("-Name;Ort\n+Nachname;Ort\n Jörg;Köln") }, context())],
  [
    "apply_patch with the byte order mark in its lines",
    () => applyPatch.run({ input: patch(`-${mark}Name;Ort\n+${mark}Nachname;Ort`) }, context()),
  ],
])("only the changed line of a CSV file with a byte order mark differs: %s", async (_name, change) => {
  const table = `${mark}Name;Ort\r\nJörg;Köln\r\n张伟;北京\r\n`
  writeFileSync(join(cwd, "list.csv"), table)
  await change()
  expect(readFileSync(join(cwd, "list.csv"), "utf8")).toBe(table.replace("Name", "Nachname"))
})

const sentence = "Preis für zwei"
const texts = {
  "utf-8.txt": Buffer.from(sentence),
  "utf-16-be.txt": Buffer.from(mark + sentence, "utf16le").swap16(),
  "utf-16-le.txt": Buffer.from(mark + sentence, "utf16le"),
  "windows-1252.txt": Buffer.from(sentence, "latin1"),
  "gb18030.txt": Buffer.from([0xbc, 0xdb, 0xb8, 0xf1]),
  // 가격은 이천 원이고 배송비는
  "korean.txt": Buffer.from("b0a1b0ddc0ba20c0ccc3b520bff8c0ccb0ed20b9e8bcdbbaf1b4c2", "hex"),
  "damaged.txt": Buffer.from("Stück für Jörg").subarray(0, -3),
}

test("search finds text in all encodings, and lists the files whose encoding was guessed", async () => {
  mkdirSync(join(cwd, "texts"))
  for (const [name, bytes] of Object.entries(texts)) writeFileSync(join(cwd, "texts", name), bytes)
  const lines = String(await search.run({ pattern: "^Preis für|价格|배송비" }, context())).split("\n")
  expect(lines.slice(0, -1)).toEqual([
    "texts/gb18030.txt:1:价格",
    "texts/korean.txt:1:가격은 이천 원이고 배송비는",
    ...["utf-16-be", "utf-16-le", "utf-8", "windows-1252"].map(name => `texts/${name}.txt:1:${sentence}`),
  ])
  expect(lines.at(-1)).toContain(
    "Not UTF-8 texts: 4, namely texts/damaged.txt, texts/gb18030.txt, texts/korean.txt, texts/windows-1252.txt.",
  )
  expect(await search.run({ pattern: "no such word" }, context())).toBe("No matches")
})

test.each([
  ["utf-16-le.txt", /^Preis für zwei$/, "iconv -f UTF-16 "],
  ["gb18030.txt", /^\[.+GB18030.+\]\n价格$/, "iconv -f GB18030 "],
  ["korean.txt", /^\[.+EUC-KR.+\]\n가격은 .+$/, "iconv -f CP949 "],
  ["windows-1252.txt", /^\[.+windows-1252.+\]\nPreis für zwei$/, "iconv -f windows-1252 "],
  ["damaged.txt", /^\[.+damaged.+\]\nStück für J�$/, "sed"],
] as const)("%s can be read, but not changed before it is converted", async (path, shown, advice) => {
  writeFileSync(join(cwd, path), texts[path])
  expect(await textOf(path)).toMatch(shown)
  const change = edit.run({ path, edits: [{ oldText: "zwei", newText: "drei" }] }, context())
  await expect(change).rejects.toThrow(advice)
  expect(() => write.check!({ path, content: "" }, context())).toThrow(advice)
  expect(readFileSync(join(cwd, path))).toEqual(texts[path])
})

test("the application has the same copy of guess-encoding.ts", () => {
  const sourceOf = (path: string) => readFileSync(new URL(path, import.meta.url), "utf8")
  expect(sourceOf("../../common/guess-encoding.ts")).toBe(sourceOf("guess-encoding.ts"))
})
