import { randomBytes } from "node:crypto"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import sharp from "sharp"
import { afterAll, expect, test } from "vitest"
import { readPicture } from "./picture.ts"
import { bytesOfPictures } from "./time-to-send.ts"
import { toPrompt } from "./to-prompt.ts"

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
  ["within the limits stays as it is", () => noise(600, 300), undefined],
  ["that is none is not sent", async () => randomBytes(6_000), "none"],
])("a picture %s", async (_, make, size) => {
  const path = join(folder, "picture.png")
  const bytes = await make()
  writeFileSync(path, bytes)
  const picture = await readPicture(path)
  if (size === "none") return expect(picture).toBeUndefined()
  const { data, mediaType } = picture!
  if (!size) return expect([data.length, mediaType]).toEqual([bytes.length, "image/png"])
  const [width, height] = size
  expect(await sharp(data).metadata()).toMatchObject({ format: "jpeg", width, height })
  expect(mediaType).toBe("image/jpeg")
  expect(data.length).toBeLessThan((5_000_000 * 3) / 4)
})

test("thirty photos of a camera become smaller until one request takes them all", async () => {
  const path = join(folder, "photo.png")
  writeFileSync(path, await noise(2400, 1200))
  const content = Array(30).fill({ type: "image", path, mimeType: "image/png" })
  const messages = [{ role: "user" as const, id: "1", timestamp: 0, content }]
  const reader = { provider: "acme", id: "m", habits: new Set<never>(), seesPictures: true, window: 100_000 }
  const sent = bytesOfPictures(await toPrompt({ instructions: "", messages, tools: [] }, reader))
  const whole = (await readPicture(path))!.data.length * 40
  expect(whole).toBeGreaterThan(32_000_000)
  expect(sent).toBeLessThan(32_000_000)
  expect(sent).toBeGreaterThan(whole / 4)
})
