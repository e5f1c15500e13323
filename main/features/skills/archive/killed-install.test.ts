import { spawn } from "node:child_process"
import { once } from "node:events"
import { readdirSync } from "node:fs"
import { join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { temporaryHome } from "../../../testing/temporary-home.ts"
import { finishInterruptedInstalls } from "../install-skill.ts"
import { startSkillServer } from "../testing/skill-server.ts"
import { zip } from "../testing/zip.ts"

const home = temporaryHome()
const server = await startSkillServer()
afterAll(() => server.close())

test("wherever an update was killed, the next start leaves either the old or the new skill", async () => {
  const artifact = JSON.stringify(
    server.offer("report", "2", await zip([{ name: "SKILL.md", content: "2" }])),
  )
  const versions: string[] = []
  // Kills the install before its first change on the disk, then before its second, and so on until it completes.
  for (let change = 1, signal: unknown = "SIGKILL"; signal; change++) {
    const own = `home-${change}`
    const skill = `${own}/.brantlix/skills/report`
    home.write(`${skill}/SKILL.md`, "1")
    home.write(`${skill}/.tessro-origin.json`, { provider: "lumarix", slug: "report", version: "1" })
    const script = join(import.meta.dirname, "../testing/killed-install.ts")
    const install = spawn(process.execPath, [script, artifact, String(change)], {
      env: { ...process.env, HOME: home.path(own) },
      stdio: "inherit",
    })
    const [code, killedBy] = await once(install, "exit")
    signal = killedBy
    expect(signal ?? code).toBe(signal ? "SIGKILL" : 0)

    await finishInterruptedInstalls(home.path(skill, ".."))
    expect(readdirSync(home.path(skill, ".."))).toEqual(["report"])
    const version = home.read(`${skill}/SKILL.md`)
    expect(home.readJson(`${skill}/.tessro-origin.json`)).toMatchObject({ version })
    versions.push(version)
  }
  expect(versions.join("")).toMatch(/^1{5,}2{2,}$/)
}, 300_000)
