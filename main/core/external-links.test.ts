import { existsSync, readFileSync, statSync, symlinkSync } from "node:fs"
import { dirname, join } from "node:path"
import { fileURLToPath } from "node:url"
import { beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { shell } from "../../shell/fake-shell.ts"
import { createShellHostService } from "../features/desktop/shell.ts"
import { temporaryHome } from "../testing/temporary-home.ts"
import { openExternalLink } from "./external-links.ts"
import { canonicalLocalHtmlUrl } from "./files/local-html-url.ts"
import { isOnNetworkDrive } from "./files/network-drives.ts"
import { getSetting } from "./settings/settings-store.ts"

vi.mock("./files/network-drives.ts", { spy: true })

const home = temporaryHome()

beforeEach(() => {
  vi.restoreAllMocks()
  vi.spyOn(console, "warn").mockReturnValue()
})

test.each([
  ["https://example.org/a b", ["https://example.org/a%20b"], undefined],
  ["mailto:a@example.org", [], "Blocked external link with disallowed protocol: mailto:"],
  ["file:///tmp/a.html", [], "Blocked external link with disallowed protocol: file:"],
  ["no address", [], "Blocked external link with malformed URL"],
])("the link %s opens only if its protocol is allowed", async (address, opened, reason) => {
  const open = vi.fn(async () => {})
  expect(await openExternalLink(address, open)).toEqual(reason ? { opened: false, reason } : { opened: true })
  expect(open.mock.calls.flat()).toEqual(opened)
})

test("the error for a link that can't be opened contains only its origin", async () => {
  const outcome = await openExternalLink("https://example.org/?token=1", () =>
    Promise.reject(new Error("none")),
  )
  expect(outcome).toEqual({ opened: false, reason: "Failed to open external URL: https://example.org" })
})

test.each(["notes.md", "Downloads/notes.md"])(
  "a link's token isn't passed to the browser as an argument, but in a page next to %s",
  async file => {
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] })
    home.write(file, "own")
    symlinkSync("notes.md", join(dirname(home.path(file)), "tessro-opens-gateway.html"))
    const open = vi.fn(async (_url: string) => {})
    await openExternalLink('http://127.0.0.1:18789/dreaming#token=a&b="c', open)
    const page = fileURLToPath(open.mock.calls[0]![0])
    expect(dirname(page)).toBe(dirname(home.path(file)))
    expect(readFileSync(page, "utf8")).toContain('"0;url=http://127.0.0.1:18789/dreaming#token=a&amp;b=%22c"')
    expect(statSync(page).mode & 0o777).toBe(0o600)
    vi.advanceTimersByTime(60_000)
    expect(existsSync(page)).toBe(false)
    expect(home.read(file)).toBe("own")
    vi.useRealTimers()
  },
)

test("downloads on a network drive aren't touched, since it may not respond", async () => {
  home.write("Downloads/tessro-opens-gateway.html", "old")
  vi.mocked(isOnNetworkDrive).mockImplementation(path => path.includes("/Downloads/"))
  onTestFinished(() => void vi.mocked(isOnNetworkDrive).mockReset())
  const open = vi.fn(async (_url: string) => {})
  await openExternalLink("http://127.0.0.1:18789/#token=a", open)
  expect(open.mock.calls.flat()).toEqual([`file://${home.path("tessro-opens-gateway.html")}`])
  expect(home.read("Downloads/tessro-opens-gateway.html")).toBe("old")
})

test("in a link, the gateway's own token is replaced with a derived key, and other tokens stay", async () => {
  const readOpenedPage = async (address: string) => {
    const open = vi.fn(async (_url: string) => {})
    await openExternalLink(address, open)
    return readFileSync(fileURLToPath(open.mock.calls[0]![0]), "utf8")
  }
  const token = await getSetting("gatewayToken")
  const page = await readOpenedPage(`http://127.0.0.1:18789/dreaming#token=${token}`)
  expect(page).toMatch(/"0;url=http:\/\/127\.0\.0\.1:18789\/dreaming#token=[0-9a-f]{64}"/)

  const foreign = `https://example.org/a?b=1#token=${token.slice(1)}&c=%20d+e`
  expect(await readOpenedPage(foreign)).toContain(`"0;url=${foreign.replace("&", "&amp;")}"`)
})

test.each(["file:///Users/a/site/index.html", "file:///a%20b/FILE.HTM"])(
  "the local page %s is accepted",
  url => {
    expect(canonicalLocalHtmlUrl(` ${url} `)).toBe(url)
  },
)

test.each([
  "file:///a/../x.html",
  "file:///a/%2e%2e/x.html",
  "file:///a/%252e%252e/x.html",
  "file:///a/%25252e%25252e/x.html",
  "file:////host/x.html",
  "file:///a/x.txt",
  "file:///a/x.sh",
  "file://host/x.html",
  "file:///x.html?q=1",
  "file:///x.html#top",
  "file:///%zz/x.html",
  "https://example.org/x.html",
])("the local page %s is rejected", url => {
  expect(() => canonicalLocalHtmlUrl(url)).toThrow("Only canonical local HTML file URLs are allowed")
})

test("the page can open URLs and local HTML files, and gets an error if that fails", async () => {
  const open = vi.spyOn(shell, "openExternal")
  const service = createShellHostService()
  await service.openExternal({ url: "https://example.org/" })
  await service.openExternal({ url: "file:///tmp/a.html" })
  expect(open.mock.calls.flat()).toEqual(["https://example.org/", "file:///tmp/a.html"])

  open.mockRejectedValueOnce(new Error("no browser"))
  for (const [url, message] of [
    [" ", "url is required"],
    ["file:///usr/bin/reboot", "Only canonical local HTML file URLs are allowed"],
    ["mailto:a@example.org", "Blocked external link with disallowed protocol: mailto:"],
    ["https://example.org/a", "Failed to open external URL: https://example.org"],
  ] as const) {
    await expect(service.openExternal({ url })).rejects.toThrow(message)
  }
  expect(open).toHaveBeenCalledTimes(3)
})

test("the path of a folder to show may begin with ~/", async () => {
  const reveal = vi.spyOn(shell, "showItemInFolder")
  const service = createShellHostService()
  await service.showItemInFolder({ path: "~/notes" })
  await service.showItemInFolder({ path: "~other" })
  expect(reveal.mock.calls.flat()).toEqual([expect.stringMatching(/^\/.*\/notes$/), "~other"])
  await expect(service.openPath({ path: "" })).rejects.toThrow("path is required")
})
