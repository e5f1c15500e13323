/*
 * Checks how plug-ins are compared, installed, replaced and removed, using real folders in a
 * temporary state directory. Most cases first install the shipped Discord plug-in, then damage it
 * or change its version, run maintenance and look at what lies on disk and in the install records.
 * One case kills a child process between renames to show that the next cleanup recovers.
 */
import { spawnSync } from "node:child_process"
import { existsSync, mkdirSync, readdirSync, rmSync } from "node:fs"
import { join } from "node:path"
import { expect, test } from "vitest"
import { findManagedPlugin } from "../managed-plugins.ts"
import { getInstalledPluginsDir, getPluginDir, readInstalledVersion } from "../plugin-folder.ts"
import { readRecords, temporaryState } from "../testing/state-dir.ts"
import { cleanPluginsFolder } from "./clean-plugins-folder.ts"
import { comparePluginVersions } from "./compare-plugin-versions.ts"
import { installPackagedChannelPlugin } from "./installers.ts"
import { listPluginsToMaintain, maintainPlugins } from "./maintain.ts"
import { resolvePluginSource } from "./plugin-source.ts"
import { replacePlugin } from "./replace-plugin.ts"

const state = temporaryState()
const discord = findManagedPlugin("discord")!
const shipped = () => resolvePluginSource(discord)!.version

/** Installs a working plug-in with another version than the shipped one. */
function installOther(version: string) {
  // The files are the shipped ones and only the version in package.json is changed afterwards, so
  // the copy still counts as complete.
  expect(installPackagedChannelPlugin("discord")).toEqual({ installed: true })
  const path = "extensions/discord/package.json"
  state.write(path, { ...state.readJson(path), version })
}

test.each([
  ["1.0.0", "1.0.0-beta.2"],
  ["1.0.0-beta.10", "1.0.0-beta.2"],
  ["1.0.0-rc-2", "1.0.0-rc-1"],
  ["1.0.0-beta.1", "1.0.0-beta"],
  ["1.0.0-a", "1.0.0-7"],
  ["1.10", "1.9.9"],
])("version %s is newer than %s", (newer, older) => {
  expect(comparePluginVersions(newer, older)).toBeGreaterThan(0)
  expect(comparePluginVersions(older, newer)).toBeLessThan(0)
})

test("versions that differ only in notation are equal", () => {
  // The spaces and the "v" are stripped, the build after "+" is dropped, and the absent third
  // number counts as 0.
  expect(comparePluginVersions(" v1.2 ", "1.2.0+build-7")).toBe(0)
})

test("the plug-ins of configured channels are installed, and most are removed with their channel", () => {
  // No managed plug-in has the key "telegram", so it is skipped without making the result `false`.
  const channels = ["dingtalk", "discord", "telegram"]
  const config = { agents: { defaults: { imageGenerationModel: { primary: "tessro-openai-image/any" } } } }
  expect(maintainPlugins(listPluginsToMaintain(channels, config))).toBe(true)
  const installed = () => readdirSync(getInstalledPluginsDir()).toSorted()
  // The search plug-in is there although nothing in the configuration asks for it, and the image
  // plug-in because the model's provider names it.
  expect(installed()).toEqual(["dingtalk", "discord", "tessro-doubao-search", "tessro-openai-image"])

  state.write("extensions/mine/brantlix.plugin.json", { id: "mine" })
  // With no channels left, `discord` and the search plug-in survive through `staysInstalled`. The
  // folder `mine` survives because removal goes through the managed plug-ins, not through what is
  // on disk.
  expect(maintainPlugins(listPluginsToMaintain([], {}))).toBe(true)
  expect(installed()).toEqual(["discord", "mine", "tessro-doubao-search"])
})

test("an installed plug-in is replaced with the shipped version, even if that is older", () => {
  installOther("99.0.0")
  expect(maintainPlugins(["discord"])).toBe(true)
  expect(readInstalledVersion(getPluginDir("discord"))).toBe(shipped())
  expect(readRecords().discord.version).toBe(shipped())
})

test("an incomplete copy with the right version is reinstalled", () => {
  installOther(shipped())
  // The version still matches, but without its entry file the copy no longer counts as installed,
  // which forces a replacement.
  rmSync(state.path("extensions/discord/index.js"))
  expect(maintainPlugins(["discord"])).toBe(true)
  expect(existsSync(state.path("extensions/discord/index.js"))).toBe(true)
})

test("if an update fails, the old plug-in is kept", () => {
  installOther("0.9.0")
  const incomplete = state.path("mirror")
  state.write("mirror/brantlix.plugin.json", { id: "discord" })
  state.write("mirror/package.json", { version: "1.1.0", main: "index.js" })
  // The source lacks the `index.js` that its package.json names. The error is thrown while the
  // draft is being made, before any folder is renamed.
  expect(() => replacePlugin(discord, { dir: incomplete, version: "1.1.0", kind: "bundled" })).toThrow(
    "index.js",
  )
  expect(readInstalledVersion(getPluginDir("discord"))).toBe("0.9.0")
  // The draft has to be gone as well, not just the old version kept.
  expect(readdirSync(getInstalledPluginsDir())).toEqual(["discord"])
})

// A swap renames twice: the old folder aside, then the draft into place. Killed at 0, the old
// plug-in is untouched beside a draft; at 1, nothing is at the target and the old one has to be
// renamed back; at 2, the new one is in place and the old one is left over.
test.each([0, 1, 2])(
  "an application that is killed after renaming %i folders leaves a complete plug-in",
  count => {
    installOther("0.9.0")
    // Replaces `fs.renameSync` before `maintain.ts` is imported. `syncBuiltinESMExports` passes
    // the replacement on to named imports, which would otherwise keep the original. The check
    // before a rename serves count 0, the one after it counts 1 and 2.
    const script = `
    import fs from "node:fs"
    import { syncBuiltinESMExports } from "node:module"
    const rename = fs.renameSync
    let done = 0
    const killInTime = () => done === ${count} && process.kill(process.pid, "SIGKILL")
    fs.renameSync = (...paths) => {
      killInTime()
      rename(...paths)
      done++
      killInTime()
    }
    syncBuiltinESMExports()
    const { maintainPlugins } = await import(${JSON.stringify(join(import.meta.dirname, "maintain.ts"))})
    maintainPlugins(["discord"])`
    // A separate process is needed because SIGKILL ends it at once, without running the `finally`
    // of `swapFolder`.
    const { signal } = spawnSync(process.execPath, ["--input-type=module", "-e", script])
    expect(signal).toBe("SIGKILL")

    cleanPluginsFolder()
    const isNew = count === 2
    expect(readInstalledVersion(getPluginDir("discord"))).toBe(isNew ? shipped() : "0.9.0")
    expect(readdirSync(getInstalledPluginsDir()).filter(name => name.startsWith("."))).toEqual([])
    // Whichever version survived, the next maintenance has to end with the shipped one and a
    // matching record.
    expect(maintainPlugins(["discord"])).toBe(true)
    expect(readRecords().discord.version).toBe(shipped())
  },
)

test("the plug-in of a channel that the gateway contains itself is removed", () => {
  mkdirSync(state.path("extensions/telegram"), { recursive: true })
  cleanPluginsFolder()
  expect(readdirSync(getInstalledPluginsDir())).toEqual([])
})
