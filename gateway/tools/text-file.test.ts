import {
  chmodSync,
  chownSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { toolContext } from "../testing/tool-context.ts"
import { applyPatch } from "./apply-patch.ts"
import { edit } from "./edit.ts"
import { saveFile, versionOf } from "./text-file.ts"
import { write } from "./write.ts"

test("write, edit and apply_patch refuse a write-protected file, also for root", async () => {
  const folder = mkdtempSync(join(tmpdir(), "protected-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, "a.txt")
  writeFileSync(path, "old\n")
  chmodSync(path, 0o444)
  const context = { ...toolContext(folder), knownVersion: versionOf }
  const patch = (...lines: string[]) => ({
    input: ["*** Begin Patch", "*** Add File: b.txt", "+new", ...lines, "*** End Patch"].join("\n"),
  })
  const calls = [
    () => write.run({ path, content: "new" }, context),
    () => edit.run({ path, edits: [{ oldText: "old", newText: "new" }] }, context),
    () => applyPatch.run(patch("*** Update File: a.txt", "@@", "-old", "+new"), context),
    () =>
      applyPatch.run(patch("*** Update File: a.txt", "*** Move to: c.txt", "@@", "-old", "+new"), context),
    () => applyPatch.run(patch("*** Delete File: a.txt"), context),
  ]
  for (const call of calls) await expect(call).rejects.toThrow("write-protected")
  expect(readdirSync(folder)).toEqual(["a.txt"])
  expect(readFileSync(path, "utf8")).toBe("old\n")
})

test("write, edit and apply_patch change no file that their paths have been led to during the call", async () => {
  const folder = mkdtempSync(join(tmpdir(), "shared-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, "a.txt"), "old\n")
  const context = { ...toolContext(folder), mayChange: () => false }
  const patch = (...lines: string[]) => ({ input: ["*** Begin Patch", ...lines, "*** End Patch"].join("\n") })
  const calls = [
    () => write.run({ path: "b.txt", content: "new" }, context),
    () => edit.run({ path: "a.txt", edits: [{ oldText: "old", newText: "new" }] }, context),
    () => applyPatch.run(patch("*** Add File: b.txt", "+new"), context),
    () => applyPatch.run(patch("*** Delete File: a.txt"), context),
  ]
  for (const call of calls) await expect(call).rejects.toThrow("by somebody else")
  expect(readdirSync(folder)).toEqual(["a.txt"])
  expect(readFileSync(join(folder, "a.txt"), "utf8")).toBe("old\n")
})

test("saveFile keeps owner and group, and fails if somebody else has changed the file", () => {
  const folder = mkdtempSync(join(tmpdir(), "shared-"))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, "a.txt")
  writeFileSync(path, "old")
  const isRoot = process.getuid?.() === 0
  const [owner, group] = [isRoot ? 4710 : -1, isRoot ? 4711 : process.getgroups!().at(-1)!]
  chownSync(path, owner, group)
  const before = statSync(path)
  saveFile(path, "new")
  expect(statSync(path)).toMatchObject({ uid: before.uid, gid: group })

  expect(() => saveFile(path, "newer", undefined, () => false)).toThrow("changed by somebody else")
  expect(readFileSync(path, "utf8")).toBe("new")
})
