/*
 * Runs the updater against a real HTTP server on this machine and a temporary installation folder,
 * then checks which files remain. Before each test, the installation goes back to version 0.2.0
 * and the server offers 0.3.0 again. Tests change `record`, `sendArchive` or the feed's URL to
 * provoke a failure. They share the folder, the server and the count of sent archives, so they
 * must run one after another.
 */
import { execFileSync } from "node:child_process"
import { createHash } from "node:crypto"
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs"
import { createServer, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeEach, expect, test, vi } from "vitest"
import type { UpdateProgress } from "../../common/update-status.ts"
import { app } from "../fake-shell.ts"
import { Installation } from "./installation.ts"
import { ReleaseUpdater } from "./release-updater.ts"

const folder = mkdtempSync(join(tmpdir(), "tessro-updater-"))
const installed = join(folder, "tessro")
const versions = join(installed, "versions")

const packed = join(folder, "packed")
// The empty `bin` folder must be in the archive: the updater copies `bin/uv` into it, and copying
// a file creates no folders.
mkdirSync(join(packed, "tessro/versions/0.3.0/bin"), { recursive: true })
writeFileSync(join(packed, "tessro/versions/0.3.0/start"), "x".repeat(100_000))
const archive = execFileSync("tar", ["--create", "--gzip", "--directory", packed, "tessro"])
/**
 * Size and checksum come from the real bytes, so a test can break the match by changing either
 * side.
 */
const offered = {
  version: "0.3.0",
  releaseDate: "",
  file: "tessro.tar.gz",
  size: archive.length,
  sha512: createHash("sha512").update(archive).digest("hex"),
}

/**
 * Unknown rather than a record, since a test also sends null.
 */
let record: unknown
let sendArchive: (response: ServerResponse) => void
/**
 * Counts on through all tests. Only the first test that downloads can expect an absolute number;
 * later ones compare with the count before.
 */
let timesSent = 0
const server = createServer(({ url }, response) => {
  if (url === "/latest/tessro.tar.gz") {
    timesSent++
    sendArchive(response)
  } else if (url === "/moved/linux-x64.json") response.writeHead(302, { location: "http://far.test/" }).end()
  else if (url === "/latest/linux-x64.json") response.end(JSON.stringify(record))
  else response.writeHead(404).end()
})
// Port 0 lets the system choose a free one. Plain HTTP is accepted here only because the address
// is 127.0.0.1.
await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

let updater: ReleaseUpdater
beforeEach(() => {
  vi.spyOn(app, "getVersion").mockReturnValue("0.2.0")
  // Otherwise a check would return null and confirming would do nothing.
  Object.assign(app, { isPackaged: true })
  rmSync(installed, { recursive: true, force: true })
  mkdirSync(join(versions, "0.2.0/bin"), { recursive: true })
  // The archive has no such file, so finding it in 0.3.0 later proves that it was copied from the
  // running version.
  writeFileSync(join(versions, "0.2.0/bin/uv"), "a tool")
  writeFileSync(join(installed, "current"), "0.2.0\n")
  record = offered
  sendArchive = response => response.end(archive)
  // A new updater for each test, since it remembers the offer and the downloaded version.
  updater = new ReleaseUpdater(app, installed)
  // The "/" at the end matters: without it, the record's name would replace `latest` instead of
  // following it.
  updater.setFeedURL(`${address}/latest/`)
})
afterAll(() => {
  server.close()
  rmSync(folder, { recursive: true, force: true })
})

test("an update is stored beside the running version, with the tools installed there", async () => {
  // Left behind by a download that was killed.
  mkdirSync(join(versions, "download/tessro"), { recursive: true })
  expect(await updater.checkForUpdates()).toMatchObject({ version: "0.3.0" })
  const reports: UpdateProgress[] = []
  // The second call joins the download of the first. Its own callback gets no reports, and the
  // archive is sent once.
  await Promise.all([
    updater.downloadUpdate(report => reports.push(report)),
    updater.downloadUpdate(() => {}),
  ])
  expect(reports.at(-1)).toMatchObject({ transferred: archive.length, percent: 100 })
  // The leftover `download` folder is gone too.
  expect(readdirSync(versions)).toEqual(["0.2.0", "0.3.0"])
  expect(readFileSync(join(versions, "0.3.0/bin/uv"), "utf8")).toBe("a tool")
  // Downloading doesn't switch versions; that happens only when the new one is confirmed.
  expect(readFileSync(join(installed, "current"), "utf8")).toBe("0.2.0\n")

  // The installed version is found, and not downloaded again.
  await updater.downloadUpdate(() => {})
  expect(timesSent).toBe(1)
})

test("a version that was started before is downloaded again, since it may be corrupt", async () => {
  await updater.checkForUpdates()
  await updater.downloadUpdate(() => {})
  // This deletes the checksum, which marks a version as complete and not yet started. The
  // installation here has no start script, so starting it fails, which is only logged.
  new Installation(installed).startNext("0.3.0")
  expect(readFileSync(join(installed, "next"), "utf8")).toBe("0.3.0")
  const before = timesSent
  await updater.downloadUpdate(() => {})
  expect(timesSent).toBe(before + 1)
})

test("a version that works becomes the current one, and only the one before it is kept", async () => {
  for (const name of ["0.1.0", "0.3.0", "download"]) mkdirSync(join(versions, name))
  // 0.2.0 is already the current version, so confirming returns early and removes nothing: the
  // three new folders and 0.2.0 make four.
  await updater.confirmVersion()
  expect(readdirSync(versions)).toHaveLength(4)
  vi.spyOn(app, "getVersion").mockReturnValue("0.3.0")
  // Now 0.3.0 replaces 0.2.0 in `current`. Both stay, while 0.1.0 and `download` are removed.
  await updater.confirmVersion()
  expect(readFileSync(join(installed, "current"), "utf8")).toBe("0.3.0\n")
  expect(readdirSync(versions)).toEqual(["0.2.0", "0.3.0"])
})

// Each case has a name, a change to make before the check, and a part of the expected message.
// Nothing is requested from `far.test`: the URL is refused before the request, both as the feed's
// address and as the target of a redirect.
test.each<[string, () => void, string]>([
  ["a version that is a path", () => (record = { ...offered, version: "../x" }), 'unusable version: "../x"'],
  ["a file name that is a path", () => (record = { ...offered, file: "../x" }), 'unusable file name: "../x"'],
  ["a record without content", () => (record = null), "unusable version: none"],
  [
    "an HTTP URL on another machine",
    () => updater.setFeedURL("http://far.test/"),
    "https:, and not from http://far.test",
  ],
  [
    "a redirect to such a URL",
    () => updater.setFeedURL(`${address}/moved/`),
    "https:, and not from http://far.test",
  ],
  ["a missing record", () => updater.setFeedURL(`${address}/elsewhere/`), "answered with status 404"],
  [
    "an unreachable server",
    () => updater.setFeedURL("http://localhost:1/"),
    "localhost:1, the address for updates, can't be reached",
  ],
  ["no configured URL", () => updater.setFeedURL(""), "This version has no address for updates"],
])("a check for updates fails with a reason: %s", async (_what, prepare, reason) => {
  // Must run inside the test, since `beforeEach` would undo an earlier change.
  prepare()
  await expect(updater.checkForUpdates()).rejects.toThrow(reason)
})

/** Replaces the real `tar`, which can't be made to fail. */
function failingTar(message: string): void {
  // When a command fails, Node appends its error output to the message. The updater looks there
  // for a lack of space, and otherwise shows the last line.
  writeFileSync(join(folder, "tar"), `#!/bin/sh\necho "tar: ${message}" >&2\nexit 2\n`)
  chmodSync(join(folder, "tar"), 0o755)
  // The folder comes first in PATH, so this `tar` is found before the real one, while other
  // commands are still found.
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`)
}

/**
 * A copy with the byte at index 50 set to zero. The length stays the same, so only the checksum
 * can tell the difference.
 */
const changed = Buffer.from(archive).fill(0, 50, 51)

test.each<[string, () => void, string]>([
  ["a changed byte", () => (sendArchive = to => to.end(changed)), "0.3.0 is damaged"],
  [
    "too many bytes",
    () => (sendArchive = to => to.end(Buffer.concat([archive, archive]))),
    "0.3.0 is damaged",
  ],
  ["missing bytes", () => (sendArchive = to => to.end(archive.subarray(9))), "0.3.0 is damaged"],
  [
    "an interrupted connection",
    () => {
      sendArchive = to => {
        // Promises the full length but sends nine bytes less, then cuts the connection. In the
        // case of missing bytes above, the short response ends normally instead.
        to.writeHead(200, { "content-length": archive.length })
        to.write(archive.subarray(9), () => to.destroy())
      }
    },
    "0.3.0 broke off",
  ],
  [
    "a full disk",
    () => failingTar("x: Cannot write: No space left on device"),
    `not enough space in ${installed}`,
  ],
  [
    "an archive that can't be unpacked",
    () => failingTar("Child died"),
    "could not be unpacked: tar: Child died",
  ],
])("a download with %s fails with a reason, and leaves no files", async (_what, prepare, reason) => {
  prepare()
  await updater.checkForUpdates()
  await expect(updater.downloadUpdate(() => {})).rejects.toThrow(reason)
  // Brings back the real `tar` for the tests that follow.
  vi.unstubAllEnvs()
  // Neither the draft folder nor a partial 0.3.0 may remain.
  expect(readdirSync(versions)).toEqual(["0.2.0"])
  // The downloaded version is remembered only after a complete installation, so this throws before
  // it arranges a start or quits.
  expect(() => updater.quitAndInstall()).toThrow("No update has been downloaded")
  expect(existsSync(join(installed, "next"))).toBe(false)
})
