import { existsSync, mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, it, vi } from "vitest"
import { composeMediaMessage } from "./compose-message.ts"
import { sendWithMedia } from "./send-with-media.ts"

const folder = mkdtempSync(join(tmpdir(), "tessro-send-"))
const image = join(folder, "a.PNG")
const document = join(folder, "b.pdf")

beforeAll(() => {
  vi.stubEnv("BRANTLIX_STATE_DIR", folder)
  for (const path of [image, document]) writeFileSync(path, "bytes")
  for (const level of ["info", "error"] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterAll(() => rmSync(folder, { recursive: true }))

function send(payload: object, ...responses: unknown[]) {
  const rpc = vi.fn(async () => {
    const response = responses.shift()
    if (response instanceof Error) throw response
    return response
  })
  const turn = { sessionKey: "agent:main:main", idempotencyKey: "k1", ...payload }
  return { rpc, result: sendWithMedia({ gateway: { rpc }, composeMediaMessage }, turn) }
}

it("the message names every file, and contains the images' bytes", async () => {
  const media = [{ filePath: image }, { filePath: document, mimeType: "application/pdf" }]
  const { rpc, result } = send(
    { message: "hi", media },
    { runId: "r1", status: "accepted", admission: { state: "odd" } },
  )
  expect(await result).toEqual({ success: true, result: { runId: "r1", status: "accepted" } })
  const references = [
    `[media attached: ${image} (image/png) | ${image}]`,
    `[media attached: ${document} (application/pdf) | ${document}]`,
  ]
  const params = {
    sessionKey: "agent:main:main",
    message: `hi\n\n${references.join("\n")}`,
    deliver: false,
    idempotencyKey: "k1",
    attachments: [{ content: "Ynl0ZXM=", mimeType: "image/png", fileName: "a.PNG" }],
  }
  expect(rpc.mock.calls).toEqual([["chat.send", params, 120_000]])
})

it("a copy's original name is stored until the gateway has read the copy", async () => {
  const note = join(folder, "media", "names", "b.pdf")
  const { rpc, result } = send({ media: [{ filePath: document, fileName: "Invoice.pdf" }] })
  rpc.mockImplementation(async () => void expect(readFileSync(note, "utf8")).toBe("Invoice.pdf"))
  expect(await result).toEqual({ success: true })
  expect(existsSync(note)).toBe(false)
})

it("images that are too large for one message are sent by their paths", async () => {
  const photo = join(folder, "photo.jpg")
  writeFileSync(photo, "")
  truncateSync(photo, 60 * 1024 * 1024)
  const { rpc, result } = send({ media: [{ filePath: photo }, { filePath: photo }] })
  expect(await result).toEqual({ success: true })
  const attachment = { filePath: photo, mimeType: "image/jpeg", fileName: "photo.jpg" }
  const params = expect.objectContaining({ attachments: [attachment, attachment] })
  expect(rpc).toHaveBeenCalledWith("chat.send", params, 120_000)
})

it("a message that timed out is sent again with the same idempotency key", async () => {
  const { rpc, result } = send({ message: "hi" }, new Error("RPC timeout: chat.send"), null)
  expect(await result).toEqual({ success: true })
  expect(rpc.mock.calls[1]).toEqual(rpc.mock.calls[0])
})

it.each([
  [{ idempotencyKey: "" }, "Invalid chat send payload", 0],
  [{ message: "hi" }, "Error: Gateway not connected", 1],
])("sending %j fails with an error", async (payload, error, calls) => {
  const { rpc, result } = send(payload, new Error("Gateway not connected"))
  expect(await result).toEqual({ success: false, error })
  expect(rpc).toHaveBeenCalledTimes(calls)
})
