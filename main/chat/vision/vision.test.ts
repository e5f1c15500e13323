import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { composeMediaMessage } from "../compose-message.ts"
import { describeMediaWithVision, type PlatformRequest } from "./describe-media.ts"
import { needsVisionFallback } from "./needs-vision-fallback.ts"

const folder = mkdtempSync(join(tmpdir(), "tessro-vision-"))
afterAll(() => rmSync(folder, { recursive: true }))

function item(fileName: string, mimeType: string, content: string | Buffer = fileName) {
  const filePath = join(folder, fileName)
  writeFileSync(filePath, content)
  return { filePath, fileName, mimeType }
}
const image = item("a.png", "image/png")
const report = item("a.pdf", "application/pdf")

test.each([
  ["custom-lumarixa/some-text-model", image, true],
  ["custom-lumarixa/doubao-seed-2-0-pro", image, false],
  ["custom-lumarixa/doubao_seed_1.8", image, false],
  ["custom-lumarixa/some-text-model", report, false],
  [" deepseek-chat ", image, true],
  ["deepseek/deepseek-chat", image, false],
  ["openai/gpt-4o", image, false],
  [undefined, image, false],
])("whether %s needs a description of %j: %s", (model, media, expected) => {
  expect(needsVisionFallback(model, [report, media])).toBe(expected)
})

test("the request for a description contains every image, video and recording", async () => {
  let sent: { path: string; options: Parameters<PlatformRequest>[1] } | undefined
  // Larger than the pieces in which files are encoded.
  const film = Buffer.alloc(7_000_001, "film ")
  const media = [
    image,
    report,
    item('the "film".mp4', "video/mp4", film),
    item("voice.mpeg", "audio/mpeg"),
    item("voice", "audio/x-m4a"),
  ]
  const parts = [{ text: "A film. " }, { content: "A voice." }, {}]
  const text = await describeMediaWithVision(media, async (path, options) => {
    sent = { path, options }
    return Response.json({ choices: [{ message: { content: parts } }] })
  })
  expect(text).toBe("A film. \nA voice.")
  expect(sent).toMatchObject({
    path: "/chat/completions",
    options: { apiPrefix: "prod-api/v1", method: "POST" },
  })
  const body = JSON.parse(await (sent!.options!.body as Blob).text())
  expect(body).toMatchObject({ model: "doubao-seed-2-0-mini-260428", temperature: 0.2 })
  const [, ...content] = body.messages[0].content
  const base64 = (value: string | Buffer) => Buffer.from(value).toString("base64")
  expect(content.splice(3, 1)[0].video_url.url === `data:video/mp4;base64,${base64(film)}`).toBe(true)
  expect(content).toEqual([
    { type: "text", text: "附件: a.png (image/png)" },
    { type: "image_url", image_url: { url: `data:image/png;base64,${base64("a.png")}` } },
    { type: "text", text: '附件: the "film".mp4 (video/mp4)' },
    { type: "text", text: "附件: voice.mpeg (audio/mpeg)" },
    { type: "input_audio", input_audio: { data: base64("voice.mpeg"), format: "mp3" } },
    { type: "text", text: "附件: voice (audio/x-m4a)" },
    { type: "input_audio", input_audio: { data: base64("voice"), format: "m4a" } },
  ])
})

test.each([
  [Response.json({ error: "no credit" }, { status: 500 }), 'failed (500): {"error":"no credit"}'],
  [Response.json("x".repeat(600), { status: 400 }), `failed (400): ${"x".repeat(500)}`],
  [new Response("<html>", { status: 502 }), "failed (502)"],
  [Response.json({ choices: [{ message: { content: " " } }] }), "returned an empty result"],
])("a failed description has the reason in its error: %#", async (response, reason) => {
  const message = await describeMediaWithVision([image], async () => response).catch(error => error.message)
  expect(message).toBe(`LumarixAI vision fallback ${reason}`)
})

test("describing an image fails without the platform's API key", async () => {
  const request = { sessionKey: "agent:main:main", message: "", modelRef: "deepseek-chat", media: [image] }
  await expect(composeMediaMessage(request)).rejects.toThrow("No LumarixAI API key configured.")
})
