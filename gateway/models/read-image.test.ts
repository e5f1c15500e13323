import { randomBytes } from "node:crypto"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import sharp from "sharp"
import { afterAll, expect, test } from "vitest"
import { readImage } from "./read-image.ts"
import { toPrompt } from "./to-prompt.ts"
import { imageBytes } from "./upload-timeout.ts"
import { userParts } from "./user-parts.ts"

const folder = mkdtempSync(join(tmpdir(), "pictures-"))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const svgLoader = { operation: ["VipsForeignLoadSvg"] }

const noise = (width: number, height: number) =>
  sharp(randomBytes(width * height * 3), { raw: { width, height, channels: 3 } })
    .png()
    .toBuffer()

test.each([
  ["with too many bytes is scaled down", () => noise(2400, 1200), [2000, 1000]],
  ["that is too long is scaled down", () => noise(8400, 42), [2000, 10]],
  [
    "with an EXIF orientation is rotated",
    async () =>
      sharp(await noise(600, 300))
        .withMetadata({ orientation: 6 })
        .jpeg()
        .toBuffer(),
    [300, 600],
  ],
  [
    "with an invalid number in its JPEG header is scaled down",
    async () => {
      const bytes = await sharp(await noise(2400, 1200))
        .jpeg()
        .toBuffer()
      // The end of the spectral selection: the last byte but one in the header of the only scan.
      const scan = bytes.indexOf(Buffer.from([0xff, 0xda])) + 2
      bytes[scan + bytes.readUInt16BE(scan) - 2] = 0
      return bytes
    },
    [2000, 1000],
  ],
  ["within the limits is unchanged", () => noise(600, 300), undefined],
  ["with invalid data isn't sent", async () => randomBytes(6_000), "none"],
])("an image %s", async (_, make, size) => {
  const path = join(folder, "picture.png")
  const bytes = await make()
  writeFileSync(path, bytes)
  const image = await readImage(path)
  if (size === "none") return expect(image).toBeUndefined()
  const { data, mediaType } = image!
  if (!size) return expect([data.length, mediaType]).toEqual([bytes.length, "image/png"])
  const [width, height] = size
  expect(await sharp(data).metadata()).toMatchObject({ format: "jpeg", width, height })
  expect(mediaType).toBe("image/jpeg")
  expect(data.length).toBeLessThan((5_000_000 * 3) / 4)
})

const logo = '<circle cx="99" cy="99" r="80" fill="white"/>'
const diagram =
  '<path d="M0 0h600v80H0zM0 120h600v80H0z" fill="white" stroke="black"/><path d="M300 80v40" stroke="black"/>'

test.each([
  ["a white logo", 600, logo, true],
  ["a large white logo", 2400, logo, true],
  ["black lines between white boxes", 600, diagram, false],
])("a transparent image with %s gets a contrasting background", async (name, width, drawing, isDark) => {
  const path = join(folder, `${name}.png`)
  const svg = `<svg width="${width}" height="200">${drawing}</svg>`
  sharp.unblock(svgLoader)
  writeFileSync(path, await sharp(Buffer.from(svg)).png().toBuffer())
  const { data, mediaType } = (await readImage(path))!
  const { width: w = 0, height: h = 0 } = await sharp(data).metadata()
  const ground = await sharp(data)
    .extract({ left: w - 20, top: Math.round(h / 2), width: 1, height: 1 })
    .raw()
    .toBuffer()
  expect([mediaType, ground[0]! < 128]).toEqual(["image/jpeg", isDark])
})

test("an SVG is converted, but never in the gateway's own process, which it could block", async () => {
  const path = join(folder, "drawing.png")
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="200">${diagram}</svg>`
  writeFileSync(path, svg)
  sharp.unblock(svgLoader)
  const { data } = (await readImage(path))!
  expect(await sharp(data).metadata()).toMatchObject({ format: "jpeg", width: 600, height: 200 })
  await expect(sharp(Buffer.from(svg)).toBuffer()).rejects.toThrow("unsupported image format")
})

test("the model is told if a long screenshot was scaled down too much to be read", async () => {
  const path = join(folder, "chat.png")
  writeFileSync(path, await noise(108, 8400))
  const parts = await userParts([{ type: "image", path, mimeType: "image/png" }], { side: 2000 })
  expect(parts[0]).toMatchObject({ text: expect.stringContaining("made smaller from 108x8400") })
})

test("thirty photos are scaled down until they fit into one request", async () => {
  const path = join(folder, "photo.png")
  writeFileSync(path, await noise(2400, 1200))
  const content = Array(30).fill({ type: "image", path, mimeType: "image/png" })
  const messages = [{ role: "user" as const, id: "1", timestamp: 0, content }]
  const target = {
    provider: "acme",
    id: "m",
    quirks: new Set<never>(),
    seesImages: true,
    contextWindow: 100_000,
  }
  const sent = imageBytes(await toPrompt({ instructions: "", messages, tools: [] }, target))
  const whole = (await readImage(path))!.data.length * 40
  expect(whole).toBeGreaterThan(32_000_000)
  expect(sent).toBeLessThan(32_000_000)
  expect(sent).toBeGreaterThan(whole / 4)
})

test("an image file that was read twice is sent only with the latest result", async () => {
  const path = join(folder, "chart.png")
  writeFileSync(path, await noise(60, 30))
  const look = (id: string) => [
    { role: "user" as const, id, timestamp: 0, content: [{ type: "text" as const, text: "Draw it" }] },
    {
      role: "toolResult" as const,
      id: `${id}-result`,
      timestamp: 0,
      toolCallId: id,
      toolName: "read",
      isError: false,
      content: [{ type: "image" as const, path, mimeType: "image/png" }],
    },
    {
      role: "assistant" as const,
      id: `${id}-answer`,
      timestamp: 0,
      content: [{ type: "text" as const, text: "Done" }],
    },
  ]
  const messages = [...look("1"), ...look("2")]
  const target = {
    provider: "acme",
    id: "m",
    quirks: new Set<never>(),
    seesImages: true,
    contextWindow: 100_000,
  }
  const prompt = await toPrompt({ instructions: "", messages, tools: [] }, target)
  const shown = prompt.flatMap(({ content }, index) =>
    typeof content !== "string" && content.some(({ type }) => type === "file") ? [index] : [],
  )
  expect(shown).toHaveLength(1)
  expect(shown[0]).toBeGreaterThan(prompt.length / 2)
})
