import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, it } from "vitest"
import type { ChatMediaItem } from "../../../common/file-refs.ts"
import { composeMediaMessage } from "../compose-message.ts"
import { buildPromptBlocks } from "./prompt-blocks.ts"
import type { AcpState } from "./state.ts"

const folder = mkdtempSync(join(tmpdir(), "tessro-blocks-"))
const picture = join(folder, "1.png")
writeFileSync(picture, "bytes")
afterAll(() => rmSync(folder, { recursive: true }))

const staged: Record<string, string> = { p: picture, d: "/staged/2.pdf" }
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

const build = (message: string, media: Partial<ChatMediaItem>[] = []) =>
  buildPromptBlocks(
    acp,
    { sessionKey: "agent:main:main", cwd: "/w", message, media: media as ChatMediaItem[] },
    1,
  )

it("sends the text, pictures whole, files and folders by their path", async () => {
  const blocks = await build(" look ", [
    { filePath: picture, fileName: "a.png", stagingId: "p" },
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
      uri: picture,
      _meta: { tarvo: { stagingId: "p", fileName: "a.png" } },
    },
    link("/staged/2.pdf", "b.pdf", "application/pdf", "d"),
    link("/home/me/photos", "photos", "application/x-directory", "f"),
  ])
  expect(await build("  ")).toEqual([{ type: "text", text: "" }])
})

it.each([
  [{ filePath: "/etc/passwd" }, "ACP media is missing a staging id"],
  [{ filePath: "/etc/passwd", stagingId: "x" }, "Unknown ACP staged attachment"],
  [{ filePath: "/etc", stagingId: "f" }, "Unknown ACP staged attachment"],
  [{ filePath: "/stale", stagingId: "d" }, "Invalid ACP staged attachment: staleSession"],
])("refuses what was not attached: %j", async (item, message) => {
  await expect(build("look", [item])).rejects.toThrow(message)
})
