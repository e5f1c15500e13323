import { EventEmitter } from "node:events"
import { mkdirSync, mkdtempSync, realpathSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { beforeEach, expect, test } from "vitest"
import { BrowserWindow } from "#shell"
import { previewPartition } from "../../../common/web-preview.ts"
import { cancellableEvent } from "../../../shell/cancellable-event.ts"
import type { FakeSession } from "../../../shell/fake-shell.ts"
import type { EventsOf, GuestContents, Session } from "../../../shell/types.ts"
import { setShownFolder } from "../../chat/files/shown-folder.ts"
import { WebBrowserGuestRegistry } from "./guest-registry.ts"
import { createWebBrowserSession } from "./preview-session.ts"
import { createWebBrowserHostService } from "./web-preview-service.ts"
import { installWebviewGuard } from "./webview-guard.ts"

class FakeGuest extends EventEmitter<EventsOf<GuestContents>> implements GuestContents {
  loads: string[] = []
  failure: unknown
  #isDestroyed = false
  readonly session: Session

  constructor(session: Session) {
    super()
    this.session = session
  }
  getType = () => "webview" as const
  getURL = () => "about:blank"
  isDestroyed = () => this.#isDestroyed
  destroy() {
    this.#isDestroyed = true
    this.emit("destroyed")
  }
  async loadURL(url: string) {
    this.loads.push(url)
    if (this.failure) throw this.failure
    this.emit("did-navigate", url)
  }
  stop() {}
  async insertCSS() {}
  setWindowOpenHandler() {}
}

const folder = realpathSync(mkdtempSync(join(tmpdir(), "web-preview-")))
const fileAt = (path: string) => {
  writeFileSync(join(folder, path), "")
  return pathToFileURL(join(folder, path)).href
}
mkdirSync(join(folder, "site"))
const page = fileAt("site/index.html")
const other = fileAt("site/other.html")
const outside = join(folder, "secret.txt")
writeFileSync(outside, "")
symlinkSync(join(folder, "site/index.html"), join(folder, "link.html"))

let registry: WebBrowserGuestRegistry
let session: Session
let window: BrowserWindow
let guest: FakeGuest
let navigate: (url: string) => unknown

const allowed = { partition: previewPartition, src: "about:blank" }
const ask = (attributes: Record<string, string> = allowed) => {
  const event = cancellableEvent()
  window.webContents.emit("will-attach-webview", event, attributes)
  return !event.defaultPrevented
}
const attach = () => {
  guest = new FakeGuest(session)
  window.webContents.emit("did-attach-webview", guest)
}

beforeEach(() => {
  registry = new WebBrowserGuestRegistry()
  session = createWebBrowserSession(registry)
  window = new BrowserWindow({ width: 1, height: 1 })
  installWebviewGuard(window.webContents, { session, registry })
  const service = createWebBrowserHostService({ registry, openExternal: async () => {} })
  navigate = async url => service.navigate({ url })
})

test("only one preview can be attached at a time, and only with the expected attributes", () => {
  for (const attributes of [
    { ...allowed, partition: "persist:other" },
    { ...allowed, src: page },
    { ...allowed, allowpopups: "" },
    { ...allowed, preload: "evil.js" },
  ]) {
    expect(ask(attributes)).toBe(false)
  }
  expect([ask(), ask()]).toEqual([true, false])
  attach()
  expect(ask()).toBe(false)
  guest.destroy()
  expect(ask()).toBe(true)
})

test("a previewed page can read its own folder, and the application also the folder that it shows", async () => {
  const shown = join(folder, "site/index.html")
  const may = (path: string, isGuest = true) =>
    (session as FakeSession).allows({
      url: pathToFileURL(path).href,
      path,
      page: shown,
      resourceType: "other",
      isGuest,
    })
  expect(may(shown)).toBe(false)
  ask()
  attach()
  expect(await navigate(page)).toEqual({ success: true })
  expect([may(join(folder, "site/style.css")), may(outside), may(join(folder, "site-2/a"))]).toEqual([
    true,
    false,
    false,
  ])
  expect([may(join(folder, "site/style.css"), false), may(outside, false)]).toEqual([true, false])
  setShownFolder(folder)
  expect([may(outside, false), may("/etc/passwd", false), may(outside)]).toEqual([true, false, false])
  setShownFolder(join(folder, "other"))
  expect([may(shown, false), may(outside, false)]).toEqual([true, false])

  // The folder is that of the link's target.
  expect(await navigate(pathToFileURL(join(folder, "link.html")).href)).toEqual({ success: true })
  expect(registry.documentRoot()).toBe(join(folder, "site"))
})

test("navigating to a page that can't be shown returns the reason", async () => {
  const refusal = "Only canonical local HTML file URLs are allowed"
  await expect(navigate(page)).rejects.toThrow("Web browser guest is unavailable")
  ask()
  attach()
  for (const url of [
    "https://example.com/",
    `${page}?a`,
    `${page}#a`,
    "file:///a/../b.html",
    "file://host/a.html",
  ]) {
    await expect(navigate(url)).rejects.toThrow(refusal)
  }
  expect(await navigate(" ")).toEqual({ success: false, error: "Invalid web browser URL payload" })
  expect(await navigate(`${page}.html`)).toEqual({ success: false, error: "Local HTML file is unavailable" })
  guest.failure = new Error("The disk is on fire")
  await expect(navigate(page)).rejects.toThrow("The disk is on fire")
  expect(registry.documentRoot()).toBeUndefined()
  guest.failure = Object.assign(new Error("overtaken"), { code: "ERR_ABORTED", errno: -3 })
  expect(await navigate(page)).toEqual({ success: true })
})

test("a page's own navigation is reverted, once for each load", async () => {
  ask()
  attach()
  await navigate(page)
  guest.emit("did-navigate-in-page", `${page}#1`)
  guest.emit("did-navigate-in-page", `${page}#1`)
  expect(guest.loads).toEqual([page, page])
  await navigate(other)
  guest.emit("did-navigate-in-page", `${other}#1`)
  expect(guest.loads).toEqual([page, page, other, other])

  const event = cancellableEvent()
  guest.emit("will-navigate", event, page)
  expect(event.defaultPrevented).toBe(true)
})

test.each([
  ["mailto:anna@example.com", { success: false, error: "Only HTTP(S) URLs are allowed" }],
  ["https://example.com/", { success: true }],
])("only HTTP and HTTPS URLs can be opened externally: %s", async (url, result) => {
  const service = createWebBrowserHostService({ registry, openExternal: async () => {} })
  expect(await service.openExternal({ url })).toEqual(result)
})
