import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import sharp from "sharp"
import { beforeEach, expect, test, vi } from "vitest"
import { dialog } from "#shell"
import { replaceFile } from "./replace-file.ts"
import { saveImage } from "./save-image.ts"
import { createThumbnails } from "./thumbnails.ts"

vi.mock("#shell", async original => ({
  ...(await original<typeof import("#shell")>()),
  nativeImage: (await import("../../../shell/image/native-image.ts")).nativeImage,
}))

let home: string
const thumbnails = createThumbnails({
  resolveAttachment: async ({ ref }) => ({
    ok: true,
    identity: "a".repeat(64),
    displayName: "a",
    mimeType: "image/png",
    target:
      ref.uri === "remote" ? { kind: "remote", ref, url: "" } : { kind: "local", scope: "workspace", ref },
  }),
  readAttachmentBinary: async ({ ref }) =>
    ref.uri === "gone"
      ? { ok: false, error: "unavailable" }
      : { ok: true, data: readFileSync(ref.uri), mimeType: "image/png", size: 7, readOnly: true },
})

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "media-"))
  vi.stubEnv("HOME", home)
})

function make(path: string, content: string | Buffer): string {
  const full = join(home, path)
  mkdirSync(dirname(full), { recursive: true })
  writeFileSync(full, content)
  return full
}

const image = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: "red" } })
    .png()
    .toBuffer()

const sizeOf = async (preview: string | null | undefined) => {
  const { width, height } = await sharp(Buffer.from(preview!.split(",")[1]!, "base64")).metadata()
  return [width, height]
}

test("files get scaled-down thumbnails, or the original if only the page can draw it", async () => {
  const small = await image(30, 30)
  const wide = make("wide.png", await image(1000, 500))
  make(".brantlix/brantlix.json", '{"agents":{"list":[{"workspace":"~/own"}]}}')
  make("own/in/small.png", small)
  make("secret.png", small)
  const svg = make("a.svg", "<svg/>")
  // Each group draws the one before it ten times.
  const groups = Array.from(
    { length: 9 },
    (_, at) => `<g id="g${at + 1}">${`<use href="#g${at}"/>`.repeat(10)}</g>`,
  )
  const endless = make("endless.svg", `<svg><g id="g0"><path/></g>${groups.join("")}</svg>`)
  const sparse = make("sparse.svg", "<svg/>")
  truncateSync(sparse, 2 ** 27)
  const odd = make("a.heic", "no decoder")
  const request = (filePath: string, mimeType = "image/png") => ({ filePath, mimeType })
  const response = await thumbnails({
    paths: [
      request(wide),
      request("in/small.png"),
      request("../secret.png"),
      request(svg, "image/svg+xml"),
      request(endless, "image/svg+xml"),
      request(sparse, "image/svg+xml"),
      request(odd, "image/heic"),
      request("~/a.svg", "text/plain"),
      request("in/gone.png"),
      request("/dev/zero"),
      {},
    ],
  })
  expect(await sizeOf(response[wide]?.preview)).toEqual([512, 256])
  const dataUrl = (type: string, bytes: Buffer) => `data:${type};base64,${bytes.toString("base64")}`
  expect(response).toEqual({
    [wide]: expect.anything(),
    "in/small.png": { preview: dataUrl("image/png", small), fileSize: small.length },
    "../secret.png": { preview: null, fileSize: 0 },
    [svg]: { preview: dataUrl("image/svg+xml", Buffer.from("<svg/>")), fileSize: 6 },
    [endless]: { preview: null, fileSize: expect.any(Number) },
    [sparse]: { preview: null, fileSize: 2 ** 27 },
    [odd]: { preview: dataUrl("image/heic", Buffer.from("no decoder")), fileSize: 10 },
    "~/a.svg": { preview: null, fileSize: 6 },
    "in/gone.png": { preview: null, fileSize: 0 },
    "/dev/zero": { preview: null, fileSize: 0 },
  })
})

test("an attachment gets a thumbnail only if the key matches its identity", async () => {
  const bytes = await image(9, 9)
  const path = make("a.png", bytes)
  const key = "a".repeat(64)
  const ask = (uri: string, key: string) =>
    thumbnails([{ attachmentFileRef: { sessionKey: "a", generation: 1, uri }, key }])
  expect(await ask(path, "b".repeat(64))).toEqual({})
  expect(await ask("remote", key)).toEqual({})
  expect(await ask("gone", key)).toEqual({ [key]: { preview: null, fileSize: 0 } })
  expect(await sizeOf((await ask(path, key))[key]?.preview)).toEqual([9, 9])
})

test("the thumbnail of a sent image remains after its file was deleted", async () => {
  const path = make("sent.png", await image(5, 5))
  const record = { original: { path, contentType: "image/png" } }
  make(".brantlix/media/outgoing/records/one.json", JSON.stringify(record))
  const address = "http://elsewhere:1/api/chat/media/outgoing/main/one/full"
  const ask = async () => (await thumbnails([{ gatewayUrl: address }]))[address]!
  const before = await ask()
  rmSync(path)
  expect(before.fileSize).toBeGreaterThan(0)
  expect(await ask()).toEqual({ preview: before.preview, fileSize: 0 })
})

const chooseInDialog = (filePath: string) =>
  vi.spyOn(dialog, "showSaveDialog").mockResolvedValue({ canceled: !filePath, filePath })

test("an image can be saved from a file, data or a URL, with a suggested name", async () => {
  const source = make("source.png", "picture")
  const target = join(home, "to.png")
  const ask = chooseInDialog(target)
  expect(await saveImage({ filePath: source })).toEqual({ success: true, savedPath: target })
  expect(readFileSync(target, "utf8")).toBe("picture")
  await saveImage({ base64: btoa("data"), defaultFileName: "chart", mimeType: "image/webp" })
  expect(readFileSync(target, "utf8")).toBe("data")
  expect(ask.mock.lastCall?.[0]).toMatchObject({
    defaultPath: join(home, "Downloads", "chart"),
    filters: [{ extensions: ["webp", "png", "jpg", "jpeg", "gif"] }, { extensions: ["*"] }],
  })
  await saveImage({ url: "data:text/plain,web", defaultFileName: "../.ssh/a.png" })
  expect(ask.mock.lastCall?.[0]).toMatchObject({ defaultPath: join(home, "Downloads", "a.png") })
  expect(readFileSync(target, "utf8")).toBe("web")
  chooseInDialog("")
  expect(await saveImage({ filePath: source })).toEqual({ success: false })
})

test("a save that fails has an error, and leaves the older image intact", async () => {
  const target = make("old/to.png", "older")
  chooseInDialog(target)
  for (const filePath of [join(home, "gone"), home, "/dev/null"])
    expect(await saveImage({ filePath })).toEqual({ success: false, error: "Source file not found" })
  expect(await saveImage({})).toEqual({ success: false, error: "No image data provided" })
  chooseInDialog(join(home, "missing/to.png"))
  await expect(saveImage({ base64: btoa("new") })).rejects.toThrow("no such file or directory")
  const breakOff = replaceFile(target, async temporary => {
    writeFileSync(temporary, "ne")
    throw new Error("The disk is full")
  })
  await expect(breakOff).rejects.toThrow("full")
  expect(readFileSync(target, "utf8")).toBe("older")
  expect(readdirSync(dirname(target))).toEqual(["to.png"])
})
