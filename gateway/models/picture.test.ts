import { randomBytes } from "node:crypto"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import sharp from "sharp"
import { afterAll, expect, test } from "vitest"
import { readPicture } from "./picture.ts"

const folder = mkdtempSync(join(tmpdir(), "pictures-"))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const noise = (width: number, height: number) =>
  sharp(randomBytes(width * height * 3), { raw: { width, height, channels: 3 } })
    .png()
    .toBuffer()

test.each([
  ["with too many bytes becomes smaller", () => noise(2400, 1200), [2000, 1000]],
  ["that is too long becomes smaller", () => noise(8400, 42), [2000, 10]],
  ["within the limits stays as it is", () => noise(600, 300), undefined],
  ["that cannot be read stays as it is", async () => randomBytes(6_000_000), undefined],
])("a picture %s", async (_, make, size) => {
  const path = join(folder, "picture.png")
  const bytes = await make()
  writeFileSync(path, bytes)
  const { data, mediaType } = await readPicture({ type: "image", path, mimeType: "image/png" })
  if (!size) return expect([data.length, mediaType]).toEqual([bytes.length, "image/png"])
  const [width, height] = size
  expect(await sharp(data).metadata()).toMatchObject({ format: "jpeg", width, height })
  expect(mediaType).toBe("image/jpeg")
  expect(data.length).toBeLessThan((5_000_000 * 3) / 4)
})
