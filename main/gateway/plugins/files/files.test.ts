/*
 * Tests how plug-in folders are copied, removed, linked and repaired. Apart from the path
 * conversion, which needs only strings, the tests build small trees in a temporary state folder,
 * run the operation and read the result back from disk. Symlinks matter in many of them: a copy
 * has to replace them with content, while removals and repairs mustn't reach through them.
 */
import { lstatSync, mkdirSync, readdirSync, readlinkSync, symlinkSync } from "node:fs"
import { join } from "node:path"
import { expect, test } from "vitest"
import { getBrantlixPackageRealDir } from "../../config/paths.ts"
import { temporaryState } from "../testing/state-dir.ts"
import { copyPackageWithDeps } from "./copy-package.ts"
import { copyPluginWithSharedDeps } from "./copy-plugin.ts"
import { copyTreeAsync } from "./copy-tree.ts"
import { applyPluginFixups, applyPluginFixupsStrict } from "./fix-ups.ts"
import { linkGatewayPeer } from "./link-gateway-peer.ts"
import { toLongPath } from "./long-path.ts"
import { removeTreeSafely } from "./remove-tree.ts"

const state = temporaryState()

// The platform is passed in, so these cases don't depend on the system that runs them. A path that
// is already long stays as it is, and a relative one only gets its slashes turned, without a
// prefix.
test.each([
  ["C:/plug-ins/a", "\\\\?\\C:\\plug-ins\\a"],
  ["\\\\server\\share", "\\\\?\\UNC\\server\\share"],
  ["a/b", "a\\b"],
  ["\\\\?\\C:\\a", "\\\\?\\C:\\a"],
])("converts %s to a long path on Windows", (path, long) => expect(toLongPath(path, "win32")).toBe(long))

test("removing a folder keeps the targets of its symlinks", () => {
  state.write("outside/kept.txt", "mine")
  state.write("plugin/lib/a.js", "")
  symlinkSync(state.path("outside"), state.path("plugin/lib/link"))
  removeTreeSafely(state.path("plugin"))
  // Now the folder to remove is itself a link, whereas above the link lay deeper inside.
  symlinkSync(state.path("outside"), state.path("linked-plugin"))
  removeTreeSafely(state.path("linked-plugin"))
  expect(readdirSync(state.path())).toEqual(["outside"])
  expect(state.read("outside/kept.txt")).toBe("mine")
})

test("copying a folder copies the targets of its symlinks", async () => {
  state.write("shared/a.js", "a")
  mkdirSync(state.path("skill"))
  symlinkSync(state.path("shared"), state.path("skill/lib"))
  await copyTreeAsync(state.path("skill"), state.path("copy"))
  // `lstatSync` looks at the entry itself. Reading the file alone would succeed through a link as
  // well.
  expect(lstatSync(state.path("copy/lib")).isSymbolicLink()).toBe(false)
  expect(state.read("copy/lib/a.js")).toBe("a")
})

test("an older plug-in gets its current id, and is otherwise unchanged", () => {
  state.write("plugin/brantlix.plugin.json", { id: "brantlix-lark", name: "brantlix-lark" })
  state.write("plugin/package.json", { name: "@wecom/wecom-brantlix-plugin", main: "index.js" })
  // Only the second string follows `id:`, so the first one has to survive.
  state.write("plugin/index.js", `const x = "brantlix-lark"; export default { id: 'brantlix-lark' }`)
  applyPluginFixupsStrict(state.path("plugin"))
  expect(state.readJson("plugin/brantlix.plugin.json")).toEqual({
    id: "feishu-brantlix-plugin",
    name: "brantlix-lark",
  })
  expect(state.readJson("plugin/package.json").name).toBe("@wecom/wecom")
  expect(state.read("plugin/index.js")).toBe(
    `const x = "brantlix-lark"; export default { id: 'feishu-brantlix-plugin' }`,
  )
})

test("correcting a plug-in can't change files outside its folder", () => {
  const victim = `export default { id: "brantlix-lark" }`
  state.write("victim.js", victim)
  state.write("plugin/brantlix.plugin.json", { id: "x" })
  symlinkSync(state.path("victim.js"), state.path("plugin/link.js"))
  // The first two lie outside by their path alone, `link.js` only by its real path, `7` is no
  // text, and `.` is the plug-in's folder itself, not something in it.
  for (const entry of ["../victim.js", state.path("victim.js"), "link.js", 7, "."]) {
    state.write("plugin/package.json", { brantlix: { extensions: [entry] } })
    applyPluginFixups(state.path("plugin"))
    expect(() => applyPluginFixupsStrict(state.path("plugin"))).toThrow("entry")
  }
  expect(state.read("victim.js")).toBe(victim)
})

test("an outdated symlink to the gateway's package is recreated, but another package stays", () => {
  state.write("plugin/package.json", { peerDependencies: { brantlix: "*" } })
  mkdirSync(state.path("plugin/node_modules"))
  const link = state.path("plugin/node_modules/brantlix")
  symlinkSync("/gone/gateway", link)
  expect(linkGatewayPeer(state.path("plugin"))).toBe(true)
  expect(readlinkSync(link)).toBe(getBrantlixPackageRealDir())
  // The link has to go first, or the write below would follow it into the gateway's real package.
  removeTreeSafely(link)

  state.write("plugin/node_modules/brantlix/package.json", { name: "something-else" })
  expect(linkGatewayPeer(state.path("plugin"))).toBe(false)
  expect(state.readJson("plugin/node_modules/brantlix/package.json")).toEqual({ name: "something-else" })
  // The other package is still there, but the plug-in no longer asks for the gateway as a peer, so
  // the answer is now true.
  state.write("plugin/package.json", {})
  expect(linkGatewayPeer(state.path("plugin"))).toBe(true)
})

test.each([
  [["b", "@a/c"], undefined],
  [["b", "b"], "packages must be unique"],
  [["../b"], "Invalid shared dependency package name: ../b"],
  [["@a/b/c"], "Invalid shared dependency package name: @a/b/c"],
  [["b", "linked"], "must be a normal directory for linked"],
  [["gone"], "missing for gone"],
  [["other"], "name must match other"],
])("the shared packages %j are copied into the plug-in, or none if one is invalid", (packages, problem) => {
  const shared = (name: string) => `plugins/.shared/node_modules/${name}`
  for (const name of ["b", "@a/c"]) state.write(`${shared(name)}/package.json`, { name, version: "1" })
  state.write(`${shared("other")}/package.json`, { name: "b", version: "1" })
  // Leads to a valid package, and is still refused because it is a link.
  symlinkSync(state.path(shared("b")), state.path(shared("linked")))
  state.write("plugins/x/tessro.shared-deps.json", { schemaVersion: 1, packages })
  const copy = () => copyPluginWithSharedDeps(state.path("plugins/x"), state.path("copy"))
  if (problem) expect(copy).toThrow(problem)
  else copy()
  // With `b` and `linked`, `b` passes its checks and still isn't copied, since all are checked
  // before the first is copied.
  const copied = problem ? ["tessro.shared-deps.json"] : ["node_modules", "tessro.shared-deps.json"]
  expect(readdirSync(state.path("copy"))).toEqual(copied)
  if (!problem) expect(readdirSync(state.path("copy/node_modules"))).toEqual(["@a", "b"])
})

test("a package is copied with its own dependencies, and no other packages of the project", () => {
  const add = (place: string, manifest: object) => state.write(`node_modules/${place}/package.json`, manifest)
  add("plugin", { dependencies: { a: "1", typescript: "7" }, peerDependencies: { brantlix: "*" } })
  add("a", { dependencies: { b: "1", brantlix: "*" } })
  // Nearer to `a` than the project's own `b`, so this one must land in the copy.
  add("a/node_modules/b", { version: "nested" })
  for (const name of ["b", "brantlix", "typescript", "of-the-project"]) add(name, {})
  copyPackageWithDeps(state.path("node_modules/plugin"), state.path("copy"), "plugin")
  // `typescript` is dropped as a development tool, `brantlix` as a peer of the plug-in even though
  // `a` depends on it, and `of-the-project` because nothing asks for it.
  expect(readdirSync(join(state.path("copy"), "node_modules"))).toEqual(["a", "b"])
  expect(state.readJson("copy/node_modules/b/package.json")).toEqual({ version: "nested" })
})
