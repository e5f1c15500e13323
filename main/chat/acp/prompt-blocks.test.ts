import { mkdtempSync, rmSync, truncateSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, it } from "vitest"
import type { ChatMediaItem } from "../../../common/file-refs.ts"
import { composeMediaMessage, createMediaComposer } from "../compose-message.ts"
import type { AcpState } from "./acp-state.ts"
import { buildPromptBlocks } from "./prompt-blocks.ts"

const folder = mkdtempSync(join(tmpdir(), "tessro-blocks-"))
const image = join(folder, "1.png")
writeFileSync(image, "bytes")
afterAll(() => rmSync(folder, { recursive: true }))

const staged: Record<string, string> = { p: image, d: "/staged/2.pdf" }
const acp = {
  composeMediaMessage,
  stagedAttachments: {
    get: (id: string) => staged[id] ?? null,
    getFolder: (id: string) => (id === "f" ? "/home/me/photos" : null),
  },
  attachmentAccess: {
    resolveAttachment: async ({ ref }) =>
      ref.uri === "/stale" ? { ok: false, displayName: "", error: "staleSession" } : ({ ok: true } as never),
  },
} as Partial<AcpState> as AcpState

const build = (message: string, media: Partial<ChatMediaItem>[] = [], modelRef?: string, parts = acp) =>
  buildPromptBlocks(
    parts,
    { sessionKey: "agent:main:main", cwd: "/w", message, modelRef, media: media as ChatMediaItem[] },
    1,
  )

it("a prompt contains the text, the images' bytes, and links to files and folders", async () => {
  const blocks = await build(" look ", [
    { filePath: image, fileName: "a.png", stagingId: "p" },
    { filePath: "/staged/2.pdf", fileName: "b.pdf", mimeType: "application/pdf", stagingId: "d" },
    { filePath: "/home/me/photos", fileName: "photos", stagingId: "f" },
  ])
  const link = (uri: string, name: string, mimeType: string, stagingId: string) => ({
    type: "resource_link",
    ...{ uri, name, mimeType, _meta: { tarvo: { stagingId } } },
  })
  expect(blocks).toEqual([
    { type: "text", text: "look" },
    {
      type: "image",
      data: "Ynl0ZXM=",
      mimeType: "image/png",
      uri: image,
      _meta: { tarvo: { stagingId: "p", fileName: "a.png" } },
    },
    link("/staged/2.pdf", "b.pdf", "application/pdf", "d"),
    link("/home/me/photos", "photos", "application/x-directory", "f"),
  ])
  expect(await build("  ")).toEqual([{ type: "text", text: "" }])
})

it("images that are too large for one message are sent without their bytes", async () => {
  const photo = join(folder, "photo.jpg")
  writeFileSync(photo, "")
  truncateSync(photo, 60 * 1024 * 1024)
  staged.photo = photo
  const item = { filePath: photo, fileName: "photo.jpg", stagingId: "photo" }
  const [, ...images] = await build("look", [item, item])
  expect(images).toMatchObject([
    { data: "", uri: photo },
    { data: "", uri: photo },
  ])
})

it("for a model without vision support, descriptions of files are separate from the typed text", async () => {
  const response = { choices: [{ message: { content: "A cat." } }] }
  const blindly = (message: string) =>
    build(message, attached, "custom-lumarixa/text", {
      ...acp,
      composeMediaMessage: createMediaComposer(async () => Response.json(response)),
    })
  const attached = [
    { filePath: image, fileName: "a.png", stagingId: "p" },
    { filePath: "/staged/2.pdf", fileName: "b.pdf", mimeType: "application/pdf", stagingId: "d" },
  ]
  const described = [{ uri: image, fileName: "a.png", mimeType: "image/png", stagingId: "p" }]
  const [typed, added, ...others] = await blindly(" What is it? ")
  expect(typed).toEqual({ type: "text", text: "What is it?" })
  expect(added).toEqual({
    type: "text",
    text: expect.stringMatching(
      /^\[系统已使用 .*\nA cat\.\n\[Current uploaded .*\na\.png .*\nb\.pdf .*: \/staged\/2\.pdf$/,
    ),
    _meta: { tarvo: { described } },
  })
  expect(others).toEqual([expect.objectContaining({ type: "resource_link", name: "b.pdf" })])
  const [only, link] = await blindly("")
  expect(only).toMatchObject({ text: expect.stringMatching(/^请根据附件内容回答。\n\[系统/), _meta: {} })
  expect(link).toMatchObject({ type: "resource_link" })
})

it.each([
  [{ filePath: "/etc/passwd" }, "ACP media is missing a staging id"],
  [{ filePath: "/etc/passwd", stagingId: "x" }, "Unknown ACP staged attachment"],
  [{ filePath: "/etc", stagingId: "f" }, "Unknown ACP staged attachment"],
  [{ filePath: "/stale", stagingId: "d" }, "Invalid ACP staged attachment: staleSession"],
])("media that isn't a valid staged attachment is rejected: %j", async (item, message) => {
  await expect(build("look", [item])).rejects.toThrow(message)
})
