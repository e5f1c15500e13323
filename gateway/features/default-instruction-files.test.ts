import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { startGateway } from "../testing/gateway.ts"

const written = ["AGENTS.md", "SOUL.md", "TOOLS.md", "USER.md"]

test("workspaces get missing files and updated rules, a user's project stays unchanged", async () => {
  const home = mkdtempSync(join(tmpdir(), "workspaces-"))
  const folder = (name: string, files: Record<string, string>) => {
    const path = join(home, name)
    mkdirSync(path, { recursive: true })
    for (const [file, text] of Object.entries(files)) writeFileSync(join(path, file), text)
    return path
  }
  const rules =
    "# Mine\n\n- Keep what you make in this folder, under names that tell what it is.\n- Be quick.\n"
  const own = folder(".brantlix/workspace", { "AGENTS.md": rules, "SOUL.md": "mine", "notes.txt": "" })
  symlinkSync("../../.bash_profile", join(own, "USER.md"))
  const project = folder("project", { "main.c": "" })
  const fresh = folder("fresh", { "IDENTITY.md": "Ada" })
  const agents = [
    { id: "coder", workspace: project },
    { id: "ada", workspace: fresh },
  ]
  const gateway = await startGateway({ home, config: { agents: { list: agents } } })

  expect(readdirSync(own).sort()).toEqual([...written, "notes.txt"])
  expect(readFileSync(join(own, "SOUL.md"), "utf8")).toBe("mine")
  expect(existsSync(join(home, ".bash_profile"))).toBe(false)
  const corrected = rules.replace("in this folder", "in the folder of the chat")
  expect(readFileSync(join(own, "AGENTS.md"), "utf8")).toBe(corrected)
  expect(readdirSync(project)).toEqual(["main.c"])
  expect(readdirSync(fresh).sort()).toEqual([...written, "IDENTITY.md"].sort())

  const workspace = join(home, ".brantlix", "workspace-new")
  gateway.configure({ agents: { list: [...agents, { id: "new", workspace }] } })
  await gateway.until(() => existsSync(join(workspace, "USER.md")), "the new agent's files")
  await gateway.end()
  rmSync(home, { recursive: true })
})
