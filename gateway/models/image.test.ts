import { randomBytes } from "node:crypto"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import sharp from "sharp"
import { afterAll, expect, test } from "vitest"
import { readImage } from "./image.ts"
import { toPrompt } from "./to-prompt.ts"
import { imageBytes } from "./upload-timeout.ts"
import { userParts } from "./user-parts.ts"

const folder = mkdtempSync(join(tmpdir(), "pictures-"))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const noise = (width: number, height: number) =>
  sharp(randomBytes(width * height * 3), { raw: { width, height, channels: 3 } })
    .png()
    .toBuffer()

test.each([
  ["with too many bytes becomes smaller", () => noise(2400, 1200), [2000, 1000]],
  ["that is too long becomes smaller", () => noise(8400, 42), [2000, 10]],
  [
    "that lies on its side is set upright",
    async () =>
      sharp(await noise(600, 300))
        .withMetadata({ orientation: 6 })
        .jpeg()
        .toBuffer(),
    [300, 600],
  ],
  [
    "of a phone that wrote a wrong number into it becomes smaller",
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
  ["within the limits stays as it is", () => noise(600, 300), undefined],
  ["that is none is not sent", async () => randomBytes(6_000), "none"],
])("a picture %s", async (_, make, size) => {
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
])("the model sees %s on no ground", async (name, width, drawing, isDark) => {
  const path = join(folder, `${name}.png`)
  const svg = `<svg width="${width}" height="200">${drawing}</svg>`
  writeFileSync(path, await sharp(Buffer.from(svg)).png().toBuffer())
  const { data, mediaType } = (await readImage(path))!
  const { width: w = 0, height: h = 0 } = await sharp(data).metadata()
  const ground = await sharp(data)
    .extract({ left: w - 20, top: Math.round(h / 2), width: 1, height: 1 })
    .raw()
    .toBuffer()
  expect([mediaType, ground[0]! < 128]).toEqual(["image/jpeg", isDark])
})

test("of a long screenshot the model is told that it became too small to read", async () => {
  const path = join(folder, "chat.png")
  writeFileSync(path, await noise(108, 8400))
  const parts = await userParts([{ type: "image", path, mimeType: "image/png" }], { side: 2000 })
  expect(parts[0]).toMatchObject({ text: expect.stringContaining("made smaller from 108x8400") })
})

test("thirty photos of a camera become smaller until one request takes them all", async () => {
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

test("of a chart that was drawn again only the latest look shows it", async () => {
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
