import { spawnSync } from "node:child_process"
import {
  chmodSync,
  chownSync,
  existsSync,
  fchmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { overwrite } from "./preserve-ownership.ts"
import { replaceFile } from "./replace-file.ts"

vi.mock("node:fs", { spy: true })

test("neither replaceFile nor overwrite follows a link that is created during the write", () => {
  const root = mkdtempSync(join(tmpdir(), "write-file-"))
  const [file, own] = [join(root, "a.txt"), join(root, "own.txt")]
  for (const path of [file, own]) writeFileSync(path, "old", { mode: 0o600 })
  const link = (path: string) => {
    rmSync(path)
    symlinkSync(own, path)
  }
  const before = statSync(own)
  const old = statSync(file)
  // A colleague's file, for which the owner of the new one is changed. Only root can do either.
  if (process.getuid?.() === 0) chownSync(file, 4710, 4711)
  const mayReplace = () => {
    link(`${file}.${process.pid}.tmp`)
    return true
  }
  replaceFile(file, "new", { mode: 0o664, mayReplace })
  link(file)
  expect(() => overwrite(file, "new", old)).toThrow("replaced by somebody else")
  expect(statSync(own)).toEqual(before)
  expect(readFileSync(own, "utf8")).toBe("old")
  rmSync(root, { recursive: true })
})

test.runIf(process.platform === "linux")(
  "replaceFile doesn't follow a link that replaces the folder during the write",
  () => {
    const root = mkdtempSync(join(tmpdir(), "write-file-"))
    const [shared, aside, own] = ["shared", "aside", "own"].map(name => join(root, name)) as [
      string,
      string,
      string,
    ]
    for (const folder of [shared, own]) {
      mkdirSync(folder)
      writeFileSync(join(folder, "a.txt"), "old")
    }
    const mayReplace = (target: string) => {
      renameSync(shared, aside)
      symlinkSync(own, shared)
      // What a rename by path would find here, if the link had been there before the temporary file was written.
      writeFileSync(join(own, `a.txt.${process.pid}.tmp`), "new")
      return readFileSync(target, "utf8") === "old"
    }
    expect(replaceFile(join(shared, "a.txt"), "new", { mayReplace })).toBe(true)
    expect(readFileSync(join(own, "a.txt"), "utf8")).toBe("old")
    expect(readFileSync(join(aside, "a.txt"), "utf8")).toBe("new")
    rmSync(root, { recursive: true })
  },
)

test("the temporary file of replaceFile never has the setuid bit", () => {
  const root = mkdtempSync(join(tmpdir(), "write-file-"))
  const file = join(root, "a")
  writeFileSync(file, "old")
  chmodSync(file, 0o4775)
  const mayReplace = () => {
    const modes = readdirSync(root).map(name => statSync(join(root, name)).mode & 0o7777)
    expect(modes).toEqual([0o4775, 0o775])
    return true
  }
  replaceFile(file, "new", { mode: 0o4775, mayReplace })
  rmSync(root, { recursive: true })
})

test("replaceFile can replace files on network drives that refuse to set a mode", () => {
  const root = mkdtempSync(join(tmpdir(), "write-file-"))
  const file = join(root, "a.txt")
  const refuse = (code: string) =>
    vi.mocked(fchmodSync).mockImplementationOnce(() => {
      throw Object.assign(new Error(code), { code })
    })
  refuse("ENOTSUP")
  replaceFile(file, "moved", { mode: 0o777 })
  expect(readFileSync(file, "utf8")).toBe("moved")
  refuse("EPERM")
  replaceFile(file, "new", { mode: 0o600 })
  expect(readFileSync(file, "utf8")).toBe("new")
  vi.mocked(fchmodSync).mockReset()
  rmSync(root, { recursive: true })
})

test("replaceFile doesn't write through a link with the name of its temporary file", () => {
  const root = mkdtempSync(join(tmpdir(), "write-file-"))
  const file = join(root, "work", "a.txt")
  mkdirSync(join(root, "work"))
  symlinkSync(join(root, "outside.txt"), `${file}.${process.pid}.tmp`)
  replaceFile(file, "new")
  expect(readFileSync(file, "utf8")).toBe("new")
  expect(existsSync(join(root, "outside.txt"))).toBe(false)
  rmSync(root, { recursive: true })
})

test("replaceFile works with the longest possible file name", () => {
  const root = mkdtempSync(join(tmpdir(), "write-file-"))
  const file = join(root, `${"报".repeat(84)}.md`)
  writeFileSync(file, "old")
  replaceFile(file, "new")
  expect(readFileSync(file, "utf8")).toBe("new")
  rmSync(root, { recursive: true })
})

test("overwrite leaves nothing of a longer old text", () => {
  const root = mkdtempSync(join(tmpdir(), "write-file-"))
  const file = join(root, "a.txt")
  writeFileSync(file, "a long old text")
  overwrite(file, "néw", statSync(file))
  expect(readFileSync(file, "utf8")).toBe("néw")
  rmSync(root, { recursive: true })
})

test("overwrite restores the old text if the disk is full", () => {
  const root = mkdtempSync(join(tmpdir(), "write-file-"))
  const file = join(root, "a.txt")
  writeFileSync(file, "old")
  const script = `
    import { statSync } from "node:fs"
    import { overwrite } from "${new URL("./preserve-ownership.ts", import.meta.url)}"
    overwrite("${file}", "new ".repeat(1000), statSync("${file}"))`
  // For a file, this limit is like a disk that is full after its first block.
  const start = 'ulimit -f 1; exec "$0" --input-type=module -e "$1"'
  const { stderr } = spawnSync("sh", ["-c", start, process.execPath, script], { encoding: "utf8" })
  expect(stderr).toContain("EFBIG")
  expect(readFileSync(file, "utf8")).toBe("old")
  rmSync(root, { recursive: true })
})

const hasAccessLists = spawnSync("setfacl", ["--version"]).status === 0

test.runIf(hasAccessLists)("replaceFile keeps the access control list", () => {
  const root = mkdtempSync(join(tmpdir(), "write-file-"))
  const file = join(root, "a.txt")
  writeFileSync(file, "old")
  spawnSync("setfacl", ["-m", "u:4710:rw", file])
  // Must not be run: somebody else may have filled the folder.
  writeFileSync(join(root, "cp"), "#!/bin/sh\n", { mode: 0o755 })
  vi.stubEnv("PATH", `.:${process.env.PATH}`)
  replaceFile(file, "new", { mode: statSync(file).mode & 0o777 })
  expect(spawnSync("getfacl", ["-n", file], { encoding: "utf8" }).stdout).toContain("user:4710:rw-")
  expect(readFileSync(file, "utf8")).toBe("new")
  rmSync(root, { recursive: true })
})
