import { expect, test } from "vitest"
import { ModelError, type ModelErrorKind, type ModelPart, type RequestMessage } from "./model.ts"
import { withSight } from "./sight.ts"

const picture = { type: "image" as const, path: "/a.png", mimeType: "image/png" }
const asks: RequestMessage = { role: "user", id: "q", timestamp: 0, content: [picture] }
const answers: RequestMessage = { role: "assistant", id: "a", timestamp: 0, content: [] }
const asksOn: RequestMessage = { ...asks, content: [{ type: "text", text: "And?" }] }

let count = 0
/** A model that refuses pictures in these words. Each request tells whether it holds them. */
function startModel(refusal: string, kind: ModelErrorKind = "other") {
  const model = { refusal }
  const requests: boolean[] = []
  const settings = { provider: "acme", id: `m${++count}`, name: "", entry: {}, model: {}, agentDir: "" }
  async function* reply(seesPictures: boolean, onlyNewest?: boolean): AsyncGenerator<ModelPart> {
    requests.push(seesPictures)
    if (seesPictures && !onlyNewest && model.refusal)
      throw Object.assign(new ModelError(kind, model.refusal), kind === "other" && model)
    yield { type: "text", delta: "Hi" }
  }
  const ask = async (...messages: RequestMessage[]) => {
    const parts = await Array.fromAsync(withSight(settings, messages, reply))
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
])("a model that takes no pictures is known by its refusal: %s", async (words, kind) => {
  const { ask, requests } = startModel(words, kind)
  expect(await ask(asks)).toEqual(["pictures missed", "text"])
  await ask(asks, answers, asksOn)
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
])("what is no fault of the model is told, and nothing is learned from it: %s", async (words, kind) => {
  const { ask, requests } = startModel(words, kind)
  await expect(ask(asks)).rejects.toThrow(words)
  await expect(ask(asks)).rejects.toThrow(words)
  expect(requests).toEqual([true, true])
})

test("where a chat holds more pictures than a model takes at once, it gets the last ones", async () => {
  const { ask, requests } = startModel("At most 1 image(s) may be provided in one request.")
  expect(await ask(asks, answers, asks)).toEqual(["text"])
  expect(await ask(asks, answers, asks, answers, asksOn)).toEqual(["text"])
  expect(requests).toEqual([true, true, true])
})

test("an older picture that a model refuses ends no chat, and one that has taken a picture is shown the next", async () => {
  const { ask, requests, model } = startModel("")
  await ask(asks)
  model.refusal = "Unable to process input image."
  expect(await ask(asks, answers, asksOn)).toContain("text")
  model.refusal = "No"
  await ask(asks)
  model.refusal = ""
  await ask(asks)
  expect(requests).toEqual([true, true, false, true, false, true])
})
