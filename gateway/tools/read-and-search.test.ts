import { spawn, spawnSync } from "node:child_process"
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { toolContext } from "../testing/tool-context.ts"
import { read } from "./read.ts"
import { search } from "./search.ts"
import type { ToolResult } from "./tool.ts"
import { truncateMiddle } from "./truncate-middle.ts"

const cwd = mkdtempSync(join(tmpdir(), "look-"))
const context = toolContext(cwd)
afterAll(() => rmSync(cwd, { recursive: true }))

test("read omits the middle of a long file, and names the omitted lines", async () => {
  const lines = Array.from({ length: 9000 }, (_, index) => `line ${index + 1}`)
  writeFileSync(join(cwd, "long.txt"), lines.join("\n"))
  const textOf = async (part: object) => {
    const { content } = (await read.run({ path: "long.txt", ...part }, context)) as ToolResult
    return content[0]?.type === "text" ? content[0].text : ""
  }
  const text = await textOf({})
  const [note = "", from, to] = /\[… lines (\d+) to (\d+) are .*\]/.exec(text) ?? []
  const middle = await textOf({ offset: Number(from), limit: Number(to) - Number(from) + 1 })
  expect(text.replace(note, middle)).toBe(lines.join("\n"))
})

test("read omits base64 images within a text, and keeps the text around them", async () => {
  const data = "iVBORw0K/+".repeat(500)
  const notebook = `{"image/png": "${data}\\n", "text": "440 Hz"}`
  writeFileSync(join(cwd, "plots.ipynb"), `${notebook}\n<image href="data:image/png;base64,${data}"/>`)
  const { content } = (await read.run({ path: "plots.ipynb" }, context)) as ToolResult
  const note = (length: number) => `[… ${length} characters of base64 left out …]`
  expect(content).toEqual([
    {
      type: "text",
      text: `{"image/png": "${note(5002)}", "text": "440 Hz"}\n<image href="data:image/png;base64,${note(5000)}"/>`,
    },
  ])
})

test("truncating a text never splits a surrogate pair", () => {
  const text = truncateMiddle("😀".repeat(10), 10)
  expect(text.isWellFormed()).toBe(true)
  expect(text).toContain("left out")
})

test("read omits the encoded files in an email, and shows its text", async () => {
  const file = `${"JVBERi0x/+".repeat(7)}\r\n`.repeat(100_000)
  const rest = Array.from({ length: 9000 }, (_, index) => `line ${index + 100_005}\n`).join("")
  writeFileSync(join(cwd, "invitation.eml"), `Come on Friday.\r\n\r\n${file}JVBE=\r\n--end--\r\n${rest}`)
  const { content, details } = (await read.run({ path: "invitation.eml" }, context)) as ToolResult
  const text = content[0]?.type === "text" ? content[0].text : ""
  expect(text).toMatch(
    /^Come on Friday.\r\n\r\n\[Lines 3 to 100002 hold an encoded file: .+\]\nJVBE=\r\n--end--\r\nline 100005\n/,
  )
  const [, before, from, to, after] =
    /line (\d+)\n\[… lines (\d+) to (\d+) are .*\]\nline (\d+)/.exec(text) ?? []
  expect([Number(from) - 1, Number(to) + 1]).toEqual([Number(before), Number(after)])
  // The call has shown only a part. If the model could rewrite the mail from that, the mail would lose its file.
  expect(Object.values(details!.seen!)[0]).toHaveProperty("restOf")
})

test.each([
  [
    "a photo in an address book",
    `PHOTO;ENCODING=b;TYPE=JPEG:${"/9j/4AAQSk".repeat(7)}\n${` ${"/9j/4AAQSk".repeat(7)}abcd\n`.repeat(99)}`,
    300,
  ],
  ["an image of 16 MB in one line", "/9j/4AAQSk".repeat(1_600_000), 100],
  ["a key", `${"/9j/4AAQSk".repeat(6)}abcd\n`.repeat(50), 3250],
  ["hashes", `${"0123456789abcdef".repeat(4)}\n`.repeat(100), 6500],
  ["genes in one line", "ACGT".repeat(5000), 20_000],
  ["a wide table", "Ja;N/A;3;".repeat(500), 4500],
])("read omits only long base64 data: %s", async (_, text, longest) => {
  writeFileSync(join(cwd, "data.txt"), text)
  const { content } = (await read.run({ path: "data.txt" }, context)) as ToolResult
  const shown = content[0]?.type === "text" ? content[0].text : ""
  expect(shown.length).toBeLessThanOrEqual(longest)
  expect(shown === text).toBe(longest === text.length)
})

test.each([
  ["interface Foo {", undefined, "src/a.ts:1:interface Foo {"],
  ["none|(?i)FOO", "*.ts", "src/a.ts:1:interface Foo {"],
  ["a\\-b", "src/**", "src/a.ts:2:  a-b"],
  ["Foo", "*.md", "No matches"],
  ["Foo", "*.ts,*.js", 'No searched file fits the glob "*.ts,*.js"'],
  ["note", "*.md", ".notes/b...md:1:a note"],
  ["note", "{src,.notes}/*", ".notes/b...md:1:a note"],
  [`"it's [a-z]+ 5"`, "*.ts", "src/a.ts:3:“it’s now\u00a05”"],
])("search returns the right lines for %s in %s", async (pattern, glob, found) => {
  mkdirSync(join(cwd, "src"), { recursive: true })
  writeFileSync(join(cwd, "src", "a.ts"), "interface Foo {\n  a-b\n“it’s now\u00a05”\n")
  mkdirSync(join(cwd, ".notes"), { recursive: true })
  writeFileSync(join(cwd, ".notes", "b...md"), "a note")
  expect(await search.run({ pattern, glob }, context)).toBe(found)
})

test("search shows only the parts of a long line that are around its matches", async () => {
  writeFileSync(join(cwd, "min.js"), `${"a".repeat(5000)}needle${"b".repeat(5000)}needle`)
  const text = String(await search.run({ pattern: "needle", path: "min.js" }, context))
  expect(text).toMatch(/^1:…a+needleb+…\n1:…b+needle$/)
  expect(text.length).toBeLessThan(600)
  // The second "needle" stands across the end of the part that is shown around the first.
  writeFileSync(join(cwd, "near.js"), `${"a".repeat(500)}needle${"b".repeat(190)}needle${"c".repeat(500)}`)
  const near = String(await search.run({ pattern: "needle", path: "near.js" }, context))
  expect(near).toMatch(/needleb+need…\n1:…b+needlec+…$/)
  writeFileSync(join(cwd, "chats.json"), JSON.stringify(Array(20).fill(`needle ${"b".repeat(500)}`)))
  const lines = String(await search.run({ pattern: "needle", path: "chats.json" }, context)).split("\n")
  expect(lines).toHaveLength(11)
  expect(lines[10]).toBe("Of a long line only the first 10 matches are shown: chats.json.")
})

test("search finds a script behind a table that has the same name in each row", async () => {
  mkdirSync(join(cwd, "study"))
  writeFileSync(join(cwd, "study", "data.csv"), "ST07,0.31\n".repeat(600))
  writeFileSync(join(cwd, "study", "plot.py"), "ST07")
  const lines = String(await search.run({ pattern: "ST07", path: "study" }, context)).split("\n")
  expect(lines.slice(99)).toEqual([
    "study/data.csv:100:ST07,0.31",
    "study/plot.py:1:ST07",
    "Only the first 100 matches are shown of study/data.csv. Give one as `path` or `glob` to see more.",
  ])
  const table = String(await search.run({ pattern: "ST07", path: "study", glob: "data.csv" }, context))
  expect(table.split("\n").slice(499)).toEqual([
    "study/data.csv:500:ST07,0.31",
    "Only the first 500 matches are shown.",
  ])
})

test("search finds other encodings of a character, and names what it skipped", async () => {
  const folder = "Bücher".normalize("NFD")
  mkdirSync(join(cwd, folder))
  writeFileSync(join(cwd, folder, "a.md"), "Käsekuchen".normalize("NFD"))
  const inNote = String(await search.run({ pattern: "Käse", glob: "Bücher/**" }, context))
  expect(inNote.normalize()).toMatch(/a\.md:1:Käsekuchen$/)
  // A short line is shown exactly as it is in the file, since an edit has to quote it.
  writeFileSync(join(cwd, "texts.properties"), "cake=K\\u00e4sekuchen")
  const inCode = await search.run({ pattern: "Käse", glob: "*.properties" }, context)
  expect(inCode).toBe("texts.properties:1:cake=K\\u00e4sekuchen")
  writeFileSync(join(cwd, "chats.json"), `["K\\u00e4sekuchen"${" ".repeat(300)}]`)
  expect(await search.run({ pattern: "Käse", glob: "*.json" }, context)).toMatch(/json:1:\["Käsekuchen"/)
  symlinkSync(tmpdir(), join(cwd, "Vault"))
  symlinkSync("chats.json", join(cwd, "latest.json"))
  writeFileSync(join(cwd, "bill.pdf"), "%PDF-1.7\n\0")
  writeFileSync(join(cwd, ".gitignore"), "*.env")
  writeFileSync(join(cwd, "shop.env"), "nowhere")
  expect(await search.run({ pattern: "nowhere" }, context)).toMatch(
    /^No matches\n.*: Vault\..*\n.*: shop\.env\..*\n.* bill\.pdf\.$/,
  )
  expect(await search.run({ pattern: "nowhere", glob: "*.md" }, context)).not.toContain("shop.env")
})

// Root may read everything.
test.skipIf(!process.getuid?.())("search names files that it can't read", async () => {
  mkdirSync(join(cwd, "team"))
  writeFileSync(join(cwd, "team", "wages.txt"), "Miller", { mode: 0 })
  expect(await search.run({ pattern: "Miller", path: "team" }, context)).toBe(
    "No matches\nCould not be read: team/wages.txt.",
  )
})

test("search finds a program's text behind its translations", async () => {
  mkdirSync(join(cwd, "shop/locale"), { recursive: true })
  for (let n = 0; n < 60; n++)
    writeFileSync(join(cwd, `shop/locale/${n}.po`), '# Not in stock\nmsgid "Not in stock"')
  writeFileSync(join(cwd, "shop/order.py"), '_("Not in stock")')
  const find = async (glob?: string) =>
    String(await search.run({ pattern: "in stock", path: "shop", glob }, context)).split("\n")
  const lines = await find()
  expect(lines.slice(100)).toEqual([
    'shop/order.py:1:_("Not in stock")',
    "Only the first 100 matches are shown of **/*.po. Give one as `path` or `glob` to see more.",
  ])
  expect(await find("**/*.po")).toHaveLength(120)
})

test("search reads a large log, and names the files that are too large to be searched", async () => {
  const lines = ["é".repeat(1_500_000), ..."a line of a log\n".repeat(700_000).split("\n"), "the end"]
  mkdirSync(join(cwd, "logs"))
  writeFileSync(join(cwd, "logs/app.log"), lines.join("\n"))
  writeFileSync(join(cwd, "logs/film.mp4"), Buffer.alloc(11_000_000))
  writeFileSync(
    join(cwd, "logs/windows.log"),
    Buffer.from(`\uFEFF${"a line\r\n".repeat(700_000)}`, "utf16le"),
  )
  expect(await search.run({ pattern: "^the end|^$", path: "logs" }, context)).toBe(
    [
      "logs/app.log:700002:",
      "logs/app.log:700003:the end",
      "Too large to be searched to the end: logs/windows.log. Look into them with grep.",
    ].join("\n"),
  )
})

test("read shows the requested lines of a log that is too large to be read whole", async () => {
  const path = "huge.log"
  const long = "é".repeat(1_500_000)
  const lines = [
    long,
    ...Array.from({ length: 900_000 }, (_, index) => `line ${index + 2} of a log`),
    "",
    "ü",
  ]
  writeFileSync(join(cwd, path), lines.join("\n"))
  const ask = async (part: object) => ((await read.run({ path, ...part }, context)) as ToolResult).content[0]
  for (const [offset, limit] of [
    [2, 1],
    [500_000, 3],
    [900_001, undefined],
    [900_002, 1],
  ] as const) {
    const text = lines.slice(offset - 1, limit && offset - 1 + limit).join("\n")
    expect(await ask({ offset, limit })).toEqual({ type: "text", text })
  }
  expect(await ask({ limit: 1 })).toEqual({ type: "text", text: truncateMiddle(long, 62 * 1024) })
  await expect(ask({})).rejects.toThrow("offset and limit")
  await expect(ask({ offset: 900_004 })).rejects.toThrow("has only 900003 lines")
})

test.each([
  ["letter.pdf", "%PDF-1.7\nreadable", /pdftotext/],
  ["letter.docx", "PK\0", /zip file with XML/],
  ["bill.xlsx", "PK\0xl/drawings/drawing1.xml", /openpyxl drops/],
])("read names a way to get the text of %s", async (path, content, way) => {
  writeFileSync(join(cwd, path), content)
  await expect(read.run({ path }, context)).rejects.toThrow(way)
})

const project = {
  "app/main.py": "TODO of mine",
  "app/notes.log": "TODO kept\n",
  "app/.gitignore": "!notes.log",
  "build/main.py": "TODO built",
  "old.log": "TODO logged",
  ".venv/.gitignore": "*",
  ".venv/lib.py": "TODO of a library",
  "env/pyvenv.cfg": "",
  "env/lib.py": "TODO of another",
  "node_modules/a/index.js": "TODO of a package",
}
const all = (text: string) => text.split("\n").map(line => line.split(":")[0])

test.each<[string, object, string | undefined, string[]]>([
  [
    "what a repository doesn't ignore",
    { ".git/HEAD": "", ".gitignore": "build/\n*.log" },
    ".",
    ["app/main.py", "app/notes.log"],
  ],
  [
    "what .gitignore doesn't exclude without a repository",
    { ".gitignore": "build/\n*.log" },
    ".",
    ["app/main.py", "app/notes.log"],
  ],
  [
    "build output last if nothing is ignored",
    {},
    ".",
    ["app/main.py", "app/notes.log", "old.log", "build/main.py"],
  ],
  ["files in an ignored folder if that is the path", { ".gitignore": "build/" }, "build", ["build/main.py"]],
  ["files in a folder that ignores itself if that is the path", {}, ".venv", [".venv/lib.py"]],
  [
    "packages of pnpm",
    { ".gitignore": "node_modules", "node_modules/.pnpm/b@1/node_modules/b/index.js": "TODO" },
    "node_modules",
    ["node_modules/a/index.js", "node_modules/.pnpm/b@1/node_modules/b/index.js"],
  ],
])("search finds %s", async (_name, more, path, found) => {
  const folder = mkdtempSync(join(cwd, "project-"))
  for (const [name, text] of Object.entries({ ...project, ...more })) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text)
  }
  const text = await search.run({ pattern: "TODO", path }, { ...context, cwd: folder })
  expect(all(String(text))).toEqual(found)
})

test.skipIf(process.platform === "win32")(
  "search doesn't read a .gitignore that is a named pipe",
  async () => {
    const folder = mkdtempSync(join(cwd, "project-"))
    writeFileSync(join(folder, "main.py"), "TODO")
    const pipe = join(folder, ".gitignore")
    spawnSync("mkfifo", [pipe])
    // Whoever does read it gets this rule.
    const writer = spawn("sh", ["-c", 'echo "*.py" >"$0"', pipe])
    expect(await search.run({ pattern: "TODO" }, { ...context, cwd: folder })).toBe("main.py:1:TODO")
    writer.kill()
  },
)

test.each([
  [{ pattern: "(" }, /regular expression/],
  [{ pattern: "a", path: "none" }, /none/],
])("search fails with the reason for %j", async (input, reason) => {
  await expect(search.run(input, context)).rejects.toThrow(reason)
})
