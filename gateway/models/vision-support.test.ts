import { expect, test } from "vitest"
import { ModelError, type ModelErrorKind, type ModelPart, type RequestMessage } from "./model.ts"
import { type VisionSupport, withVisionSupport } from "./vision-support.ts"

const image = { type: "image" as const, path: "/a.png", mimeType: "image/png" }
const imagePrompt: RequestMessage = { role: "user", id: "q", timestamp: 0, content: [image] }
const answer: RequestMessage = { role: "assistant", id: "a", timestamp: 0, content: [] }
const textPrompt: RequestMessage = { ...imagePrompt, content: [{ type: "text", text: "And?" }] }

let count = 0
/** A model that rejects images with this message. `requests` records whether each request contained images. */
function startModel(refusal: string, kind: ModelErrorKind = "other") {
  const model = { refusal }
  const requests: boolean[] = []
  const settings = { provider: "acme", id: `m${++count}`, name: "", entry: {}, model: {}, agentDir: "" }
  async function* reply({
    seesImages,
    onlyNewest,
    onlyCommonTypes,
  }: VisionSupport): AsyncGenerator<ModelPart> {
    requests.push(seesImages)
    if (seesImages && !onlyNewest && !onlyCommonTypes && model.refusal)
      throw Object.assign(new ModelError(kind, model.refusal), kind === "other" && model)
    yield { type: "text", delta: "Hi" }
  }
  const ask = async (...messages: RequestMessage[]) => {
    const parts = await Array.fromAsync(withVisionSupport(settings, messages, reply))
    return parts.map(({ type }) => type)
  }
  return { ask, requests, model }
}

test.each<[string, ModelErrorKind?]>([
  ["Failed to deserialize the JSON body: messages[1]: unknown variant `image_url`, expected `text`"],
  ["Invalid content type. image_url is only supported by certain models."],
  ["No endpoints found that support image input"],
  ["'messages.1' : for 'role:user' the content must be a string"],
  ["image input is not supported - hint: you may need to provide the mmproj", "faulty"],
])("missing vision support is recognised by: %s", async (words, kind) => {
  const { ask, requests } = startModel(words, kind)
  expect(await ask(imagePrompt)).toEqual(["pictures missed", "text"])
  await ask(imagePrompt, answer, textPrompt)
  expect(requests).toEqual([true, false, false])
})

test.each<[string, ModelErrorKind?]>([
  ["image exceeds 5 MB maximum"],
  ["Could not process image"],
  ["Unsupported MIME type: image/bmp"],
  ["You uploaded an unsupported image. Please make sure your image is valid."],
  ["Too many images in the request"],
  ["Slow down: 3 images a minute", "busy"],
  ["Something broke", "faulty"],
])(
  "an error that doesn't rule out vision support is thrown, and nothing is cached: %s",
  async (words, kind) => {
    const { ask, requests } = startModel(words, kind)
    await expect(ask(imagePrompt)).rejects.toThrow(words)
    await expect(ask(imagePrompt)).rejects.toThrow(words)
    expect(requests).toEqual([true, true])
  },
)

test.each<[string, ModelErrorKind?]>([
  ["At most 1 image(s) may be provided in one request."],
  ["You set image=1 (or defaulted to 1) in `--limit-mm-per-prompt`, but passed 2 image items."],
  ["Too many images provided. This model supports up to 5 images"],
  ["vision model only supports a single image per message", "faulty"],
  ["Request payload size exceeds the limit: 20971520 bytes."],
  ["request_too_large: Request exceeds the maximum size", "context"],
])("if a chat has more images than the model takes, the latest ones are sent: %s", async (words, kind) => {
  const { ask, requests } = startModel(words, kind)
  expect(await ask(imagePrompt, answer, imagePrompt)).toEqual(["text"])
  expect(await ask(imagePrompt, answer, imagePrompt, answer, textPrompt)).toEqual(["text"])
  expect(requests).toEqual([true, true, true])
})

test("a rejected older image doesn't fail the chat, nor disable proven vision support", async () => {
  const { ask, requests, model } = startModel("")
  await ask(imagePrompt)
  model.refusal = "Unable to process input image."
  expect(await ask(imagePrompt, answer, textPrompt)).toContain("text")
  model.refusal = "No"
  await ask(imagePrompt)
  model.refusal = ""
  await ask(imagePrompt)
  expect(requests).toEqual([true, true, false, true, false, true])
})

test.each([
  "You uploaded an unsupported image. Please make sure your image has of one the following formats: ['png', 'jpeg']",
  "image.source.base64.media_type: Input should be 'image/jpeg', 'image/png', 'image/gif' or 'image/webp'",
  "cannot identify image file <_io.BytesIO object at 0x7f3c2c1d5e40>",
  "image: unknown format",
  "Failed to load image or audio file",
  "The image format is illegal and cannot be opened.",
  "图片输入格式/解析错误",
  "Unsupported MIME type: image/bmp",
])("an image of an unsupported type is omitted, and a common one is still sent: %s", async words => {
  const mimeType = words.includes("bmp") ? "image/bmp" : "image/heic"
  const photo = { ...imagePrompt, content: [{ ...image, mimeType }] }
  const { ask, requests } = startModel(words)
  expect(await ask(photo)).toEqual(["text"])
  expect(await ask(photo, answer, imagePrompt)).toEqual(["text"])
  expect(requests).toEqual([true, true, true])
})
