/*
 * Tests how plug-ins are found through their manifests and how they are registered in the user's
 * configuration. The manifests are written to a temporary state folder, while the configurations
 * are plain objects that the functions change in place.
 */
import { expect, test } from "vitest"
import { temporaryState } from "../testing/state-dir.ts"
import { registerProviderAuthPlugin, resolveMiniMaxPluginIds } from "./auth-plugins.ts"
import { findInstalledFeishuPluginId, listLoadPathPluginIds } from "./installed-ids.ts"
import { listPackagePluginManifests } from "./package-catalog.ts"
import { isGatewayPackagePluginPath } from "./package-path.ts"
import { removePluginRegistrations } from "./registrations.ts"

const state = temporaryState()

test("the manifests of one plug-in in two folders are merged", () => {
  state.write("a/x/brantlix.plugin.json", { id: "x", providers: ["one", ""], enabledByDefault: true })
  state.write("b/x/brantlix.plugin.json", { id: "x", providers: ["two", "one"], legacyPluginIds: ["old-x"] })
  state.write("b/broken/brantlix.plugin.json", "{")
  // The ids of both folders are joined without duplicates, and enabledByDefault survives although
  // only the first manifest sets it. The missing folder and the unreadable manifest are passed
  // over without an error.
  expect(listPackagePluginManifests([state.path("a"), state.path("gone"), state.path("b")])).toEqual([
    { id: "x", enabledByDefault: true, providers: ["one", "two"], legacyPluginIds: ["old-x"] },
  ])
})

test("MiniMax's sign-in uses the plug-in that the gateway's package contains", () => {
  const plugin = {
    id: "minimax",
    enabledByDefault: false,
    providers: ["minimax-portal"],
    legacyPluginIds: [],
  }
  // Contains only the map, the one part of a catalog that the function reads.
  const catalog = (...plugins: (typeof plugin)[]) => ({
    manifestsById: new Map(plugins.map(one => [one.id, one])),
  })
  // The provider's plug-in lists the sign-in among its providers, so it becomes the canonical one
  // and the separate plug-in is stale.
  expect(resolveMiniMaxPluginIds(catalog(plugin))).toEqual({
    canonicalPluginId: "minimax",
    stalePluginIds: ["minimax-portal-auth"],
    mergedPlugin: true,
  })
  // Without a manifest of the provider, the separate plug-in is the canonical one and the roles
  // are reversed.
  expect(resolveMiniMaxPluginIds(catalog())).toEqual({
    canonicalPluginId: "minimax-portal-auth",
    stalePluginIds: ["minimax"],
    mergedPlugin: false,
  })
})

test("registering the plug-in of a sign-in keeps the user's settings", () => {
  const stale = "minimax-portal-auth"
  const config = {
    plugins: { allow: ["mine", stale], entries: { [stale]: {}, minimax: { config: { a: 1 } } } },
  }
  registerProviderAuthPlugin(config, "minimax-portal")
  // The stale id is gone from both places, and the existing entry keeps its config and only gains
  // the enabled flag.
  expect(config.plugins).toEqual({
    allow: ["mine", "minimax"],
    entries: { minimax: { config: { a: 1 }, enabled: true } },
  })
  // Here the plug-ins are a bare list of paths, which has to move to load before entries can be
  // added.
  const list: { plugins: unknown } = { plugins: ["~/mine"] }
  registerProviderAuthPlugin(list, "openai-codex")
  // No allowlist is created, since it would exclude the user's own plug-ins.
  expect(list.plugins).toEqual({ load: ["~/mine"], entries: { "openai-codex-auth": { enabled: true } } })
})

// What the removal empties is dropped too, and so is the whole section if only an enabled of true
// would remain. A value of false is a setting and stays. Where x isn't registered, even empty
// entries are left as they are.
test.each([
  [{ allow: ["x"], enabled: true }, undefined],
  [{ allow: ["x", "y"], entries: { x: {} } }, { allow: ["y"] }],
  [{ allow: ["x"], enabled: false }, { enabled: false }],
  [
    { enabled: true, entries: {} },
    { enabled: true, entries: {} },
  ],
])("removing plug-in x from %j leaves %j", (plugins, left) => {
  // Cloned, since the removal changes its argument and the original is compared on the next line.
  const config: { plugins?: object } = { plugins: structuredClone(plugins) }
  // For an undefined rest, stringify returns undefined, which differs from any text and so counts
  // as a change.
  const isChanged = JSON.stringify(plugins) !== JSON.stringify(left)
  expect(removePluginRegistrations(config, ["x"])).toBe(isChanged)
  expect(config.plugins).toEqual(left)
})

test("plug-ins are identified by their manifests, in every form of the load paths", () => {
  state.write("mine/brantlix.plugin.json", { id: " mine " })
  // The folder and a file in it lead to the same manifest, so its trimmed id is expected once.
  const paths = [state.path("mine"), state.path("mine/index.js"), state.path("gone"), ""]
  for (const plugins of [paths, { load: paths }, { load: { paths } }]) {
    expect([...listLoadPathPluginIds({ plugins })]).toEqual(["mine"])
  }
  state.write("extensions/brantlix-lark/brantlix.plugin.json", { id: "brantlix-lark" })
  expect(findInstalledFeishuPluginId()).toBe("brantlix-lark")
  // Both plug-ins are installed now, and this one takes precedence.
  state.write("extensions/feishu-brantlix-plugin/brantlix.plugin.json", { id: "feishu-brantlix-plugin" })
  expect(findInstalledFeishuPluginId()).toBe("feishu-brantlix-plugin")
})

// The extensions folder must lie directly in the package or in its dist, below node_modules, with
// either kind of separator. A longer folder name or a checkout elsewhere doesn't count.
test.each([
  ["/old/node_modules/brantlix/dist/extensions/groq/", true],
  ["C:\\old\\node_modules\\.pnpm\\brantlix@1\\node_modules\\brantlix\\extensions", true],
  ["/old/node_modules/brantlix/extensions-of-mine", false],
  ["/home/me/brantlix/extensions/groq", false],
])("whether %s is in a package of the gateway: %s", (path, isInside) =>
  expect(isGatewayPackagePluginPath(path)).toBe(isInside),
)
