import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, it } from "vitest"
import { AcpSessionAccessRegistry } from "./access-grants.ts"

const folder = realpathSync(mkdtempSync(join(tmpdir(), "tessro-grants-")))
const root = join(folder, "project")
mkdirSync(join(root, "..cache"), { recursive: true })
mkdirSync(join(folder, "project-2"))
symlinkSync(join(folder, "project-2"), join(root, "out"))
symlinkSync(root, join(folder, "link"))
writeFileSync(join(root, "file"), "")
afterAll(() => rmSync(folder, { recursive: true }))

const prepare = (workspaceRoot: string, executionCwd: string) =>
  new AcpSessionAccessRegistry().prepareGrant({ sessionKey: "s", generation: 1, workspaceRoot, executionCwd })

it("a grant has the real paths of the workspace root and of a folder in it", async () => {
  expect(await prepare(root, root)).toMatchObject({ workspaceRoot: root, executionCwd: root })
  expect(await prepare(join(folder, "link"), join(root, "..cache"))).toMatchObject({
    workspaceRoot: root,
    executionCwd: join(root, "..cache"),
  })
})

it.each([
  [join(folder, "project-2"), "ACP execution cwd must be inside the workspace root"],
  [join(root, "out"), "ACP execution cwd must be inside the workspace root"],
  [join(root, "file"), "ACP execution cwd must be a directory"],
  [join(root, "missing"), "ENOENT"],
])("%s is rejected as the working directory", async (cwd, message) => {
  await expect(prepare(root, cwd)).rejects.toThrow(message)
})

it("a grant is valid for its generation alone, can't be changed by callers, and can be restored", () => {
  const registry = new AcpSessionAccessRegistry()
  const grant = { sessionKey: "s", generation: 2, workspaceRoot: "/w", executionCwd: "/w" }
  registry.commitGrant(grant)
  registry.get("s", 2)!.workspaceRoot = "/"
  expect(registry.get("s", 2)).toEqual(grant)
  expect(registry.get("s", 1)).toBeNull()
  const before = registry.snapshot()
  registry.commitGrant({ ...grant, sessionKey: "t" })
  registry.restore(before)
  expect(registry.get("s", 2)).toEqual(grant)
})
