import { mkdirSync, mkdtempSync, realpathSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import { shell } from "#shell"
import { AcpSessionAccessRegistry } from "../acp/access-grants.ts"
import { createOpenWithService } from "../open-with/index.ts"
import { snapshotAcpTrace } from "../trace-ring.ts"
import { createAttachmentAccess } from "./attachment-access.ts"
import { storeOriginalPath } from "./original-paths.ts"
import { createStagedAttachments } from "./staged-attachments.ts"
import type { AttachmentAccess } from "./types.ts"

const sessionKey = "agent:main:one"
let home: string
let stateDir: string
let access: AttachmentAccess
const sessionAccessRegistry = new AcpSessionAccessRegistry()
const stagedAttachments = createStagedAttachments()

const ref = (uri: string, fields: object = {}) => ({ sessionKey, generation: 3, uri, ...fields })
const leave = () => sessionAccessRegistry.restore(null)

function make(path: string, content: string | object = "text"): string {
  const full = join(home, path)
  mkdirSync(dirname(full), { recursive: true })
  writeFileSync(full, typeof content === "string" ? content : JSON.stringify(content))
  return full
}

beforeEach(async () => {
  vi.restoreAllMocks()
  home = realpathSync(mkdtempSync(join(tmpdir(), "attachments-")))
  vi.stubEnv("HOME", home)
  stateDir = join(home, "state")
  make("work/sub/a.md")
  make("state/media/x")
  const workspaceRoot = join(home, "work")
  sessionAccessRegistry.commitGrant({
    sessionKey,
    generation: 3,
    workspaceRoot,
    executionCwd: join(workspaceRoot, "sub"),
  })
  const openWith = createOpenWithService({ platform: "linux" })
  access = createAttachmentAccess({
    sessionAccessRegistry,
    stagedAttachments,
    openWith,
    stateDir,
    configDir: stateDir,
  })
})

test("resolves attachments in the workspace, staged ones, other files and URLs", async () => {
  const elsewhere = make("elsewhere.bin")
  const staged = make("copy.png")
  stagedAttachments.register("s1", staged, "/home/ann/Photo.png")
  const sentYesterday = make(".brantlix/media/outbound/tarvo-staging/yesterday.odt")
  await storeOriginalPath(sentYesterday, "/home/ann/Letter.odt")
  expect(await access.resolveAttachment({ ref: ref("a.md") })).toEqual({
    ok: true,
    identity: expect.stringMatching(/^[0-9a-f]{64}$/),
    displayName: "a.md",
    mimeType: "text/markdown",
    size: 4,
    target: { kind: "local", scope: "workspace", ref: ref("a.md") },
  })
  expect(
    await access.resolveAttachment({ ref: ref(staged, { stagingId: "s1" }), name: "Photo.png" }),
  ).toMatchObject({
    displayName: "Photo.png",
    displayPath: "/home/ann/Photo.png",
    target: { scope: "staging" },
  })
  expect(await access.resolveAttachment({ ref: ref(sentYesterday) })).toMatchObject({
    displayPath: "/home/ann/Letter.odt",
  })
  expect(await access.resolveAttachment({ ref: ref(elsewhere), mimeType: "a/b" })).toMatchObject({
    mimeType: "a/b",
    target: { scope: "brantlix-media" },
  })
  expect(await access.resolveAttachment({ ref: ref("HTTPS://a.b/c.pdf"), size: -1 })).toMatchObject({
    displayName: "c.pdf",
    mimeType: "application/pdf",
    size: 0,
    target: { kind: "remote", url: "https://a.b/c.pdf" },
  })
})

test("an attachment that can't be resolved gets an error code, and still a name", async () => {
  stagedAttachments.register("s2", make("other.txt"))
  for (const [request, error] of [
    [ref("a.md", { generation: 2 }), "staleSession"],
    [ref("a.md", { sessionKey: "agent:main:two" }), "staleSession"],
    [ref("a.md", { generation: "3" }), "invalidReference"],
    [ref("a.md", { stagingId: "s2" }), "invalidReference"],
    [ref("../a.md"), "invalidReference"],
    [ref("http://ann@a.b/a.md"), "unsafeUrl"],
    [ref("missing/a.md"), "unavailable"],
    [ref(join(home, "work")), "notFile"],
  ] as const) {
    const name = request.uri.endsWith("work") ? "work" : "a.md"
    const response = await access.resolveAttachment({ ref: request as never })
    expect(response).toEqual({ ok: false, displayName: name, error })
  }
  expect(await access.resolveAttachment(undefined as never)).toMatchObject({ error: "invalidReference" })
})

test("an outgoing file needs a record for its chat, and a path within the gateway's media folder", async () => {
  const record = (id: string, fields: object, path: string) =>
    make(`state/media/outgoing/records/${id}.json`, {
      attachmentId: id,
      sessionKey,
      messageId: "m1",
      original: { path, contentType: "image/webp" },
      ...fields,
    })
  const url = (id: string) => `/api/chat/media/outgoing/${encodeURIComponent(sessionKey)}/${id}/full`
  make("state/media/outgoing/pic", "picture")
  make("secret")
  symlinkSync(join(home, "secret"), join(stateDir, "media", "leak"))
  record("good", {}, "media/outgoing/pic")
  record("foreign", { sessionKey: "agent:main:two" }, "media/outgoing/pic")
  record("outside", {}, join(home, "secret"))
  record("leak", {}, "media/leak")
  record("large", { padding: "x".repeat(65_536) }, "media/outgoing/pic")

  expect(await access.readAttachmentText(ref(url("good"), { transcriptMessageId: "m1" }))).toEqual({
    ok: true,
    content: "picture",
    mimeType: "image/webp",
    size: 7,
    readOnly: true,
  })
  for (const wrong of [
    ref(url("good"), { transcriptMessageId: "m2" }),
    ...["foreign", "outside", "leak", "large", "none"].map(id => ref(url(id))),
  ]) {
    expect(await access.readAttachmentText(wrong)).toEqual({ ok: false, error: "invalidReference" })
  }
})

test("sent files open after the home folder has moved; without the chat's folder, only they do", async () => {
  make("state/media/outbound/sent.txt")
  const elsewhere = make("elsewhere.txt")
  symlinkSync(elsewhere, join(stateDir, "media/outbound/link.txt"))
  const errorOf = async (uri: string) => {
    const response = await access.readAttachmentText(ref(uri))
    return response.ok ? "" : response.error
  }
  const uris = ["sent.txt", "link.txt", "none.txt"].map(name => `/old/.brantlix/media/outbound/${name}`)
  expect(await Promise.all(uris.map(errorOf))).toEqual(["", "unavailable", "unavailable"])
  // BRANTLIX_STATE_DIR can give the folder another name.
  expect(await errorOf("/old/state/media/outbound/sent.txt")).toBe("")
  expect(await errorOf("/old/.brantlix/media/../../elsewhere.txt")).toBe("invalidReference")
  expect(await errorOf(elsewhere)).toBe("")

  const gone = join(home, "gone")
  sessionAccessRegistry.commitGrant({
    ...{ sessionKey, generation: 3, workspaceRoot: gone, executionCwd: gone },
    withoutFolder: true,
  })
  expect(await errorOf(uris[0]!)).toBe("")
  for (const uri of [elsewhere, join(stateDir, "media/outbound/link.txt"), "sent.txt"]) {
    expect(await errorOf(uri)).toBe("unavailable")
  }
})

test("reading an attachment fails if it is too large, or if the chat is left meanwhile", async () => {
  const binary = make("work/sub/a.bin", "a\0b")
  expect(await access.readAttachmentText(ref(binary))).toEqual({ ok: false, error: "binary", size: 3 })
  expect(await access.readAttachmentBinary({ ref: ref(binary) })).toMatchObject({ ok: true, size: 3 })
  expect(await access.readAttachmentBinary({ ref: ref(binary), maxBytes: 0 })).toEqual({
    ok: false,
    error: "tooLarge",
    size: 3,
  })
  expect(await access.readAttachmentText(ref("https://a.b/c"))).toEqual({
    ok: false,
    error: "invalidReference",
  })
  const reading = access.readAttachmentText(ref("a.md"))
  leave()
  expect(await reading).toEqual({ ok: false, error: "staleSession" })
})

test("attachments open with the desktop's program, and are traced without their paths", async () => {
  const openPath = vi.spyOn(shell, "openPath")
  const openExternal = vi.spyOn(shell, "openExternal")
  const reveal = vi.spyOn(shell, "showItemInFolder")
  const path = join(home, "work", "sub", "a.md")
  expect(await access.openAttachment(ref("a.md"))).toEqual({ ok: true })
  expect(await access.openAttachment(ref("https://a.b"))).toEqual({ ok: true })
  expect(await access.revealAttachment(ref("a.md"))).toEqual({ ok: true })
  expect([openPath.mock.calls, openExternal.mock.calls, reveal.mock.calls]).toEqual([
    [[path]],
    [["https://a.b/"]],
    [[path]],
  ])
  openPath.mockResolvedValue("no program")
  expect(await access.openAttachment(ref("a.md"))).toEqual({ ok: false, error: "operationFailed" })
  const entries = snapshotAcpTrace().entries.slice(-3)
  expect(entries.map(({ event }) => event)).toEqual([
    "attachment/open:success",
    "attachment/open:success",
    "attachment/open:failure",
  ])
  expect(JSON.stringify(entries)).not.toContain("a.md")
})

test("a link opens the file behind it, but not if its name hides a program", async () => {
  const openPath = vi.spyOn(shell, "openPath")
  const links = { "report.docx": "tool.jar", "photo.jpg": "photo.jpeg", latest: "data.odt" }
  for (const [name, target] of Object.entries(links))
    symlinkSync(make(`work/${target}`), join(home, "work/sub", name))
  expect(await access.openAttachment(ref("report.docx"))).toEqual({ ok: false, error: "operationFailed" })
  expect(openPath).not.toHaveBeenCalled()
  for (const name of ["photo.jpg", "latest"])
    expect(await access.openAttachment(ref(name))).toEqual({ ok: true })
})

test("on Linux, there is no choice of programs for an attachment", async () => {
  expect(await access.listAttachmentOpenHandlers(ref("a.md"))).toEqual({
    ok: true,
    platform: "linux",
    handlers: [],
  })
  expect(await access.openAttachmentWith({ ref: ref("a.md"), handlerId: " " })).toMatchObject({
    error: "invalidReference",
  })
  expect(await access.openAttachmentWith({ ref: ref("a.md"), handlerId: "x" })).toMatchObject({
    error: "operationFailed",
  })
})
