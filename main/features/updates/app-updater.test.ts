import { beforeEach, expect, test, vi } from "vitest"
import { app } from "#shell"
import type { UpdateInfo } from "../../../common/update-status.ts"
import { isAppQuitting } from "../../core/shutdown/quitting.ts"
import { AppUpdater } from "./app-updater.ts"
import { compareVersions } from "./compare-versions.ts"
import { feedUrl } from "./feed-url.ts"
import { assertCanInstallUpdate } from "./install-location.ts"

const engine = {
  setFeedURL: vi.fn(),
  checkForUpdates: vi.fn<() => Promise<UpdateInfo | null>>(),
  downloadUpdate: vi.fn(async () => {}),
  quitAndInstall: vi.fn(),
  confirmVersion: vi.fn(),
  takeFailedVersion: vi.fn(),
  stop: vi.fn(),
}
let updater: AppUpdater

beforeEach(() => {
  vi.clearAllMocks()
  vi.spyOn(app, "getVersion").mockReturnValue("1.4.0")
  engine.checkForUpdates.mockResolvedValue({ version: "1.5.0" })
  updater = new AppUpdater(app, engine)
})

const status = () => updater.getStatus().status

test("installing without a download fails, and the application doesn't count as quitting", async () => {
  await updater.checkForUpdates()
  expect(() => updater.quitAndInstall()).toThrow("No update has been downloaded yet")
  expect([status(), isAppQuitting(), engine.quitAndInstall.mock.calls.length]).toEqual([
    "available",
    false,
    0,
  ])
})

test("a check keeps a running or finished download, unless there is a newer version", async () => {
  await updater.checkForUpdates()
  const { promise, resolve } = Promise.withResolvers<void>()
  engine.downloadUpdate.mockReturnValueOnce(promise)
  const download = updater.downloadUpdate()
  await updater.checkForUpdates()
  expect(status()).toBe("downloading")
  resolve()
  await download

  const downloaded = { status: "downloaded", info: { version: "1.5.0" } }
  await updater.checkForUpdates()
  expect(updater.getStatus()).toEqual(downloaded)
  engine.checkForUpdates.mockRejectedValueOnce(new Error("no network"))
  await expect(updater.checkForUpdates()).rejects.toThrow("no network")
  expect(updater.getStatus()).toEqual(downloaded)
  engine.checkForUpdates.mockResolvedValue({ version: "1.6.0" })
  await updater.checkForUpdates()
  expect(updater.getStatus()).toEqual({ status: "available", info: { version: "1.6.0" } })
})

test("an interrupted download can be retried", async () => {
  await updater.checkForUpdates()
  engine.downloadUpdate.mockRejectedValueOnce(new Error("broke off"))
  await expect(updater.downloadUpdate()).rejects.toThrow("broke off")
  expect(updater.getStatus()).toEqual({ status: "available", info: { version: "1.5.0" } })
  await updater.downloadUpdate()
  expect(status()).toBe("downloaded")
})

test("an older version is neither offered nor downloaded", async () => {
  engine.checkForUpdates.mockResolvedValue({ version: "1.3.9" })
  expect(await updater.checkForUpdates()).toBeNull()
  expect(updater.getStatus()).toEqual({ status: "not-available", info: { version: "1.3.9" } })
  await expect(updater.downloadUpdate()).rejects.toThrow("no newer version")
  expect(status()).toBe("error")
  expect(engine.downloadUpdate).not.toHaveBeenCalled()
})

test("a build that isn't packaged skips the check with a message", async () => {
  engine.checkForUpdates.mockResolvedValue(null)
  await updater.checkForUpdates()
  expect(updater.getStatus().error).toBe("Update check skipped (dev mode – app is not packaged)")
})

test.each([
  ["1.2", "1.2.0", 0],
  ["v1.10.0", "1.9.9", 1],
  ["1.2.0-beta", "1.2.0", -1],
  ["1.2.0", "1.2.0-beta", 1],
  ["1.2.0-rc.1", "1.2.0-beta.3", 1],
  ["1.2.0-beta.10", "1.2.0-beta.9", -1],
  [undefined, "0.0.0", 0],
])("comparing version %s with %s gives %i", (a, b, result) => {
  expect(Math.sign(compareVersions(a, b))).toBe(result)
})

test.each([
  ["1.4.0", "https://x.test/r", "https://x.test/r/latest/"],
  ["1.4.0-beta.2", "https://x.test/r/", "https://x.test/r//beta/"],
  ["1.4.0", "", ""],
])("the feed URL for version %s below %j", (version, base, address) => {
  expect(feedUrl(version, { TESSRO_UPDATE_FEED_BASE_URL: base })).toBe(address)
})

test("on macOS, only an application in the user's home folder can be updated", () => {
  const at = (exe: string) =>
    Object.assign(Object.create(app), {
      isPackaged: true,
      getAppPath: () => "",
      getPath: (name: string) => (name === "home" ? "/Users/me" : exe),
    })
  expect(() => assertCanInstallUpdate(at("/Applications/Tessro"), "darwin")).toThrow("请挪动位置到用户目录下")
  expect(() => assertCanInstallUpdate(at("/Users/me/Tessro"), "darwin")).not.toThrow()
  expect(() => assertCanInstallUpdate(at("/Applications/Tessro"), "linux")).not.toThrow()
})
