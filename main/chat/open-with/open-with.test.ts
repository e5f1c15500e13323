import { createHash } from "node:crypto"
import { EventEmitter } from "node:events"
import { PassThrough } from "node:stream"
import { runInNewContext } from "node:vm"
import { beforeEach, expect, test, vi } from "vitest"
import { buildHelperEnvironment } from "./helper.ts"
import { createOpenWithService } from "./index.ts"
import { listOpenWithAppsScript } from "./macos-script.ts"
import { parseOpenWithHandlers } from "./programs.ts"

let now = 0
let output = "[]"
const execFile = vi.fn(async (_program: string, _args: string[]) => output)
const clock = () => now

const png = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10, 0]).toString("base64")
const editor = { nativeId: "org.editor", name: "Editor", isDefault: false, applicationPath: "/Editor.app" }
const viewer = { ...editor, nativeId: "org.viewer", name: "Viewer", isDefault: true }
const windowsId = (nativeId: string) => createHash("sha256").update(`win32\0${nativeId}`).digest("hex")

beforeEach(() => {
  now = 0
  output = JSON.stringify([editor, viewer])
  execFile.mockClear()
})

test.each([
  ["no default flag", { isDefault: undefined }],
  ["a control character in its name", { name: "Edi\u0085tor" }],
  ["a path that is too long", { applicationPath: "a".repeat(4097) }],
  ["no path on macOS", { applicationPath: undefined }],
])("a program with %s is omitted", (_name, fields) => {
  const records = JSON.stringify([{ ...editor, ...fields }, viewer])
  expect(parseOpenWithHandlers(`\uFEFF${records}`, "darwin")).toMatchObject([{ id: "org.viewer" }])
})

test("a program that is listed twice appears once, and only small PNG icons are accepted", () => {
  const icons = [png.slice(1), Buffer.from("no picture").toString("base64"), png + "AAAA".repeat(16_384), png]
  const records = [viewer, ...icons.map(iconPngBase64 => ({ ...editor, iconPngBase64 })), viewer]
  expect(parseOpenWithHandlers(JSON.stringify(records), "darwin")).toEqual([
    { id: "org.viewer", ...viewer },
    { id: "org.editor", ...editor, iconDataUrl: `data:image/png;base64,${png}` },
  ])
  expect(parseOpenWithHandlers("{}", "darwin")).toEqual([])
  expect(parseOpenWithHandlers("no JSON", "win32")).toEqual([])
})

test("the list of programs is cached for five minutes, by file extension", async () => {
  const service = createOpenWithService({ platform: "darwin", clock, execFile })
  const calls = () => execFile.mock.calls.length
  expect(await service.list("/a/Report.PDF")).toEqual([
    { id: "org.viewer", name: "Viewer", isDefault: true },
    { id: "org.editor", name: "Editor", isDefault: false },
  ])
  now = 299_999
  await service.list("/b/notes.pdf")
  expect(calls()).toBe(1)
  now = 300_000
  await service.list("/b/notes.pdf")
  expect(calls()).toBe(2)
  for (let kind = 0; kind < 128; kind++) await service.list(`/Makefile${kind}`)
  await service.list("/b/notes.pdf")
  expect(calls()).toBe(131)
  execFile.mockRejectedValueOnce(new Error("timed out"))
  expect(await service.list("/a.new")).toEqual([])
  expect(await service.list("/a.new")).toHaveLength(2)
})

test("on systems other than macOS and Windows, no programs are listed", async () => {
  const service = createOpenWithService({ platform: "freebsd", execFile })
  expect(service.platform).toBe("linux")
  expect(await service.list("/a.txt")).toEqual([])
  await expect(service.open("/a.txt", "one", async () => "/a.txt")).rejects.toThrow("unsupported-platform")
  expect(execFile).not.toHaveBeenCalled()
})

test.each([
  ["/b/two.txt", "org.editor", undefined],
  ["/b/two.md", "org.editor", "association-changed"],
  ["", "org.editor", "invalid-path"],
  ["/b/two.txt", "org.other", "unknown-handler"],
])(
  "macOS: opening a file that is now at %j with %s ends with the error %s",
  async (current, handlerId, failure) => {
    const service = createOpenWithService({ platform: "darwin", clock, execFile })
    const opened = service.open("/a/one.txt", handlerId, async () => current)
    if (failure) await expect(opened).rejects.toThrow(`attachment-open-with:${failure}`)
    else {
      await opened
      expect(execFile.mock.lastCall?.slice(0, 2)).toEqual(["/usr/bin/open", ["-a", "/Editor.app", current]])
    }
  },
)

/** A fake helper process. `begin` defines its behaviour, and its input can be read afterwards. */
function fakeHelper(begin: (helper: FakeHelper) => void) {
  const helper = Object.assign(new EventEmitter(), {
    stdin: new PassThrough(),
    stdout: new PassThrough(),
    stderr: new PassThrough(),
    kill: vi.fn(),
  })
  begin(helper)
  return helper
}
type FakeHelper = ReturnType<typeof fakeHelper>

const id = windowsId("C:\\editor.exe")
const openOnWindows = (helper: FakeHelper, current: () => Promise<string> = async () => "C:\\b.txt") =>
  createOpenWithService({ platform: "win32", spawn: () => helper as never }).open("C:\\a.txt", id, current)

const exits = (code: number) => (helper: FakeHelper) => setImmediate(() => helper.emit("exit", code))
const prints = (text: string) => (helper: FakeHelper) => helper.stdout.write(text)

test("Windows: the file's path is sent once the helper is ready", async () => {
  const helper = fakeHelper(prints('{"ready":'))
  setImmediate(() => helper.stdout.write("true}\r\n"))
  helper.stdin.on("data", () => helper.emit("exit", 0))
  const sent = helper.stdin.toArray()
  await openOnWindows(helper)
  expect(Buffer.concat(await sent).toString()).toBe('{"command":"invoke","path":"C:\\\\b.txt"}\n')
  expect(helper.kill).not.toHaveBeenCalled()
})

test.each([
  ["unknown-handler", exits(2)],
  ["helper-protocol", prints('{"ready":true,"more":1}\n')],
  ["helper-protocol", prints('{"ready":true}\nmore')],
  ["helper-output-limit", prints("x".repeat(1024 * 1024 + 1))],
  ["helper-start-failed", (helper: FakeHelper) => setImmediate(() => helper.emit("error", new Error()))],
  ["association-changed", prints('{"ready":true}\n'), async () => "C:\\b.md"],
  ["gone", prints('{"ready":true}\n'), () => Promise.reject(new Error("gone"))],
])("Windows: opening a file fails with %s", async (failure, begin, current?: () => Promise<string>) => {
  const helper = fakeHelper(begin)
  await expect(openOnWindows(helper, current)).rejects.toThrow(failure)
  expect(helper.kill).toHaveBeenCalledTimes(failure === "unknown-handler" ? 0 : 1)
  expect(helper.stdin.readableLength).toBe(0)
})

test("Windows: a helper that doesn't respond is killed", async () => {
  vi.useFakeTimers()
  const helper = fakeHelper(() => {})
  const opened = expect(openOnWindows(helper)).rejects.toThrow("helper-timeout")
  await vi.advanceTimersByTimeAsync(5000)
  vi.useRealTimers()
  await opened
  expect(helper.kill).toHaveBeenCalled()
})

test("helpers get only the environment variables that they need", () => {
  const env = { HOME: "/home/ann", SystemRoot: "D:\\Win", TEMP: "D:\\Temp", SECRET_KEY: "x" }
  expect(buildHelperEnvironment("darwin", env)).toEqual({
    PATH: "/usr/bin:/bin:/usr/sbin:/sbin",
    HOME: "/home/ann",
  })
  expect(buildHelperEnvironment("win32", env)).toEqual({
    SystemRoot: "D:\\Win",
    WINDIR: "D:\\Win",
    PATH: "D:\\Win\\System32\\WindowsPowerShell\\v1.0;D:\\Win\\System32;D:\\Win",
    PATHEXT: ".COM;.EXE;.BAT;.CMD",
    TEMP: "D:\\Temp",
  })
})

test("the script for macOS omits programs without an identifier", () => {
  const object = (fields: object) => ({ isNil: () => false, ...fields })
  const text = (value: string) => object({ value })
  const address = (name: string) =>
    object({ name, isEqual: (other: { name: string }) => other.name === name })
  const programs = [address("Editor"), address("")]
  const workspace = {
    URLForApplicationToOpenURL: () => programs[0],
    URLsForApplicationsToOpenURL: () => ({
      count: programs.length,
      objectAtIndex: (index: number) => programs[index],
    }),
  }
  const system = {
    NSWorkspace: { sharedWorkspace: workspace },
    NSURL: { fileURLWithPath: text },
    NSBundle: {
      bundleWithURL: ({ name }: { name: string }) =>
        object({ bundleIdentifier: text(name && "org.editor"), bundlePath: text(`/${name}.app`) }),
    },
    NSFileManager: { defaultManager: { displayNameAtPath: () => text("Editor") } },
  }
  const ObjC = { import() {}, unwrap: ({ value }: { value: string }) => value }
  const runScript = (...args: string[]) =>
    runInNewContext(`${listOpenWithAppsScript}\nrun(${JSON.stringify(args)})`, { $: system, ObjC })
  expect(JSON.parse(runScript("/a.txt", "icons"))).toEqual([{ ...editor, isDefault: true }])
  expect(runScript("/a.txt", "other")).toBe("[]")
})
