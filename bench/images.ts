import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import sharp from "sharp"
import { gatewayFiles, longChat, type SampleChat } from "../renderer/dev/sample-chats.ts"
import { startApplication } from "../tests/start-application.ts"
import { spread } from "./measure/compare.ts"
import { longReply, streamAndType } from "./measure/long-reply.ts"
import { timeChatOpening } from "./measure/open-chat.ts"
import { describeSmoothness, watchPage } from "./measure/smoothness.ts"

export const name = "A chat with 100 generated pictures, against the same chat without them"

const runs = 5
const count = 100
const [plain, withImages] = ["agent:main:plain", "agent:main:pictured"]

const taskId = (index: number) => `00000000-0000-4000-8000-${String(index).padStart(12, "0")}`

export async function run(): Promise<string> {
  const home = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  const state = join(home, ".brantlix")
  const write = (path: string, content: string | Buffer) => {
    mkdirSync(dirname(join(state, path)), { recursive: true })
    writeFileSync(join(state, path), content)
  }
  const [index, plainFile, withImagesFile] = gatewayFiles([chatOf(plain), chatOf(withImages)])
  const photo = await samplePhoto()
  const deliveries = Array.from({ length: count }, (_, index) => {
    const path = `media/generated/${index}.png`
    write(path, photo)
    return deliveryOf(index, join(state, path))
  })
  for (const { path, text } of [index!, plainFile!]) write(path, text)
  write(withImagesFile!.path, withImagesFile!.text + deliveries.join(""))

  const control = join(home, "control.json")
  writeFileSync(control, JSON.stringify({ turns: [longReply(100, 20)] }))
  const application = await startApplication(home, { BRANTLIX_TEST_CONTROL: control })
  const { page } = application
  const times: { plain: number; pictured: number }[] = []
  const replies: string[] = []
  try {
    await page.getByTestId("acp-chat-timeline").waitFor({ timeout: 60_000 })
    const folded = page.getByTestId("session-history").locator("button[aria-expanded=false]")
    while (await folded.count()) await folded.first().click()
    // Opens a new chat, so that neither of the two is open.
    await page.keyboard.press("Control+n")
    await page.getByTestId("acp-chat-timeline").waitFor({ state: "detached" })
    for (let run = 0; run <= runs; run++) {
      const time = {
        plain: await timeChatOpening(page, plain),
        pictured: await timeChatOpening(page, withImages),
      }
      // By now, the first images are there, and others are still loading.
      await page.getByTestId("acp-image-part").first().waitFor()
      await wait(1000)
      if (run > 0) times.push(time)
    }
    const reply = async (what: string) => {
      const smoothness = await watchPage(page, () => streamAndType(page, false))
      replies.push(describeSmoothness(`a reply of 100 KB, ${what}`, [smoothness]))
    }
    await timeChatOpening(page, plain)
    await reply("without pictures")
    await timeChatOpening(page, withImages)
    await reply("while the pictures come")
    await reply("with pictures")
  } finally {
    await application.quit()
  }
  return [
    `ratio ${spread(times.map(time => time.pictured / time.plain))} (goal: at most 1.5)`,
    `with pictures ${spread(times.map(time => time.pictured))} ms`,
    `without ${spread(times.map(time => time.plain))} ms`,
    ...replies,
  ].join("\n")
}

/** Returns an image as large as those of services, and as hard to compress. */
function samplePhoto(): Promise<Buffer> {
  const noise = { type: "gaussian", mean: 128, sigma: 20 } as const
  return sharp({ create: { width: 1024, height: 1024, channels: 3, background: "grey", noise } })
    .blur(1.2)
    .png()
    .toBuffer()
}

/** Returns a chat in which each prompt requests an image. */
function chatOf(sessionKey: string): SampleChat {
  const { cwd, turns } = longChat(sessionKey, count * 6, 0)
  const ordered = turns.slice(0, count).map((turn, index) => {
    const output = `Background task started for image generation (${taskId(index)})`
    const order = { tool: { name: "image_generate" as const, input: { prompt: `Picture ${index}` }, output } }
    return { ...turn, reply: [order, ...turn.reply] }
  })
  return { sessionKey, cwd, turns: ordered }
}

function deliveryOf(index: number, path: string): string {
  const source = `image_generate:${taskId(index)}`
  const common = {
    timestamp: Date.now(),
    provenance: { kind: "inter_session", sourceSessionKey: source, sourceTool: "image_generate" },
  }
  const message = (role: string, id: string, text: string) => {
    const content = [{ type: "text", text }]
    return `${JSON.stringify({ type: "message", id, message: { ...common, role, id, content } })}\n`
  }
  return (
    message("user", `${source}:notice`, "[Inter-session message]\nstatus: ok") +
    message("assistant", source, `Generated image is ready.\nMEDIA:${path}`)
  )
}
