import { cpSync, existsSync, mkdirSync, mkdtempSync, realpathSync, renameSync, symlinkSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import { start } from "../testing/chat.ts"
import type { TestGateway } from "../testing/gateway.ts"

const config = { agents: { list: [{ id: "main" }, { id: "poet" }] } }
const turns = [[{ tool: { name: "write", input: { path: "new.txt", content: "x" } } }, { text: "Done" }]]

const newHome = () => mkdtempSync(join(tmpdir(), "workspaces-"))
const ask = ({ call }: TestGateway, sessionKey: string) =>
  call("acp.prompt", { sessionKey, messageId: crypto.randomUUID(), prompt: [{ type: "text", text: "Go" }] })
const folders = async ({ call }: TestGateway): Promise<Record<string, string>> => {
  const { sessions } = await call("sessions.list")
  return Object.fromEntries(
    sessions.map(({ key, workspacePath }: Record<string, string>) => [key, workspacePath]),
  )
}

test("after the home folder was moved, chats use the workspaces in it, but no other folders", async () => {
  const before = await start({ config, turns })
  const chats = {
    "agent:main:a": ".brantlix/workspace",
    "agent:poet:b": ".brantlix/workspace",
    "agent:poet:c": ".brantlix/workspace-poet",
    "agent:main:d": ".brantlix/workspace/site",
    "agent:main:e": "projects",
  }
  for (const [sessionKey, folder] of Object.entries(chats)) {
    mkdirSync(join(before.home, folder), { recursive: true })
    await before.call("acp.create", { sessionKey, cwd: join(before.home, folder) })
  }
  await before.end()
  const home = join(newHome(), "moved")
  renameSync(before.home, home)

  const after = await start({ home, turns })
  expect(await folders(after)).toEqual({
    "agent:main:a": "~/.brantlix/workspace",
    "agent:poet:b": "~/.brantlix/workspace",
    "agent:poet:c": "~/.brantlix/workspace-poet",
    "agent:main:d": join(home, ".brantlix/workspace/site"),
    "agent:main:e": join(before.home, "projects"),
  })
  await expect(ask(after, "agent:main:e")).rejects.toThrow("The folder of this chat is gone")
  for (const sessionKey of ["agent:poet:b", "agent:poet:c", "agent:main:d"] as const) {
    await ask(after, sessionKey)
    expect(existsSync(join(home, chats[sessionKey], "new.txt"))).toBe(true)
  }
  expect(existsSync(before.home)).toBe(false)

  // A chat whose folder is missing can still be opened for reading.
  await after.call("acp.load", { sessionKey: "agent:main:e", cwd: "~/elsewhere" })
  expect((await folders(after))["agent:main:e"]).toBe(join(before.home, "projects"))
})

test("a chat finds its folder in a renamed home, but no substitute for one on a missing disk", async () => {
  const [homes, disk] = [newHome(), newHome()]
  const before = await start({ home: join(homes, "anna"), turns })
  const shared = join(homes, "shared")
  const chats = {
    first: join(homes, "anna/.brantlix/workspace"),
    own: join(homes, "anna/projects"),
    copy: join(disk, "anna/projects"),
    shared: join(shared, "projects"),
  }
  for (const [name, cwd] of Object.entries(chats)) {
    mkdirSync(cwd, { recursive: true })
    await before.call("acp.create", { sessionKey: `agent:main:${name}`, cwd })
  }
  await before.end()
  renameSync(shared, `${shared}-away`)
  const home = join(homes, "a.smith")
  renameSync(before.home, home)
  renameSync(disk, `${disk}-away`)

  const after = await start({ home, turns })
  expect(await folders(after)).toEqual({
    "agent:main:first": "~/.brantlix/workspace",
    "agent:main:own": join(home, "projects"),
    "agent:main:copy": chats.copy,
    "agent:main:shared": chats.shared,
  })
  await ask(after, "agent:main:own")
  expect(existsSync(join(home, "projects/new.txt"))).toBe(true)
})

test("chats in a copied home use the copied workspaces, but the user's original folders", async () => {
  const before = await start({ turns })
  const folders = [".brantlix/workspace", ".brantlix/workspace/site", "projects"]
  for (const folder of folders) {
    mkdirSync(join(before.home, folder), { recursive: true })
    await before.call("acp.create", { sessionKey: `agent:main:${folder}`, cwd: join(before.home, folder) })
  }
  await before.end()
  const home = join(newHome(), "copy")
  cpSync(before.home, home, { recursive: true })

  const after = await start({ home, turns })
  for (const folder of folders) await ask(after, `agent:main:${folder}`)
  const written = (home: string) => folders.filter(folder => existsSync(join(home, folder, "new.txt")))
  expect(written(home)).toEqual(folders.slice(0, 2))
  // A folder that the user chose isn't replaced by its copy.
  expect(written(before.home)).toEqual(folders.slice(2))
})

test.each(["", ".brantlix", ".brantlix/workspace"])(
  "the folder of a chat is shown as in the settings if ~/%s is a link",
  async place => {
    const home = join(newHome(), "home")
    mkdirSync(join(home, place, ".."), { recursive: true })
    symlinkSync(newHome(), join(home, place))
    const gateway = await start({ home, config })
    const key = "agent:main:a"
    const cwd = realpathSync(gateway.path("workspace"))
    await gateway.call("acp.create", { sessionKey: key, cwd })
    expect(await folders(gateway)).toEqual({ [key]: "~/.brantlix/workspace" })
  },
)
