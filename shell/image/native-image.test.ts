import sharp from "sharp"
import { expect, test } from "vitest"
import { nativeImage } from "./native-image.ts"

const photo = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: "red" } }).jpeg()

test("a photo's size respects its orientation, and resizing keeps the aspect ratio", async () => {
  const turned = await photo(600, 400).withMetadata({ orientation: 6 }).toBuffer()
  const image = await nativeImage.createFromBuffer(turned)
  expect(image.getSize()).toEqual({ width: 400, height: 600 })
  const small = await image.resize({ height: 300 })
  expect(small.getSize()).toEqual({ width: 200, height: 300 })
  expect(await sharp(await small.toPNG()).metadata()).toMatchObject({
    format: "png",
    width: 200,
    height: 300,
  })
  expect(await sharp(await image.toPNG()).metadata()).toMatchObject({
    format: "png",
    width: 400,
    height: 600,
  })
})

test("an image that can't be decoded is empty", async () => {
  const whole = await sharp(await photo(600, 400).toBuffer())
    .png({ compressionLevel: 0 })
    .toBuffer()
  // A drawing can be endless work, so none is decoded.
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'
  for (const bytes of [Buffer.alloc(0), Buffer.from("no image"), Buffer.from(svg), whole.subarray(0, 1000)]) {
    const image = await nativeImage.createFromBuffer(bytes)
    expect(image.isEmpty()).toBe(true)
    expect(await image.toDataURL()).toBe("data:image/png;base64,")
  }
  expect((await nativeImage.createFromPath("/no/such/file.png")).isEmpty()).toBe(true)
})
