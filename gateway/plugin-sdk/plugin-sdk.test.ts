import { execFileSync } from "node:child_process"
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { startImages } from "../testing/services/images.ts"
import { redCircle } from "../testing/services/red-circle.ts"
import * as discord from "./discord.ts"
import { generateImage } from "./image-generation-runtime.ts"
import { getImageMetadata } from "./media-runtime.ts"
import { saveMediaBuffer } from "./media-store.ts"
import * as telegram from "./telegram-surface.ts"

let home = ""
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "plugin-sdk-"))
  vi.stubEnv("BRANTLIX_STATE_DIR", home)
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true, force: true })
})

test("generateImage uses the agent's own key, and saveMediaBuffer stores the image", async () => {
  const images = await startImages()
  const agentDir = join(home, "elsewhere")
  mkdirSync(agentDir)
  const profile = { type: "api_key", provider: "tessro-openai-image", key: "own-key" }
  writeFileSync(
    join(agentDir, "auth-profiles.json"),
    JSON.stringify({ profiles: { "tessro-openai-image:default": profile } }),
  )
  const request = { cfg: images.config, agentDir, prompt: "A circle", count: 1, size: "1024x1024" }
  const made = await generateImage({
    ...request,
    modelOverride: "tessro-openai-image/other",
    timeoutMs: 9000,
  })
  expect(made).toMatchObject({ provider: "tessro-openai-image", model: "other" })
  expect(images.ordered[0]).toMatchObject({ authorization: "Bearer own-key", body: { model: "other", n: 1 } })

  const { buffer, mimeType } = made.images[0]!
  expect(await getImageMetadata(buffer)).toEqual({ width: 1024, height: 1024 })
  const saved = await saveMediaBuffer(buffer, mimeType, "generated", Number.MAX_SAFE_INTEGER, "../../out.png")
  expect(saved).toMatchObject({ contentType: "image/png", size: redCircle.length })
  expect(readFileSync(saved.path).equals(redCircle)).toBe(true)
  expect(readdirSync(join(home, "media", "generated"))).toHaveLength(1)

  images.respondWith({ status: 401, message: "wrong key own-key" })
  await expect(generateImage(request)).rejects.toThrow("refused the API key (401): wrong key …")
  images.close()
})

test("the recipients are the users and channels from the settings", async () => {
  const guilds = { 100: { users: ["42", "*"], channels: { 200: { users: ["43"] }, "*": {} } } }
  const accounts = { work: { allowFrom: [7] }, home: { allowFrom: ["+8", "*", "@ann"] } }
  const cfg = { channels: { discord: { token: "t", allowFrom: ["41"], guilds }, telegram: { accounts } } }
  const ids = async (entries: Promise<{ id: string }[]>) => (await entries).map(({ id }) => id)
  const all = { cfg, accountId: null, query: null, limit: 100 }
  expect(await ids(discord.listDiscordDirectoryPeersFromConfig(all))).toEqual([
    "user:41",
    "user:42",
    "user:43",
  ])
  expect(await ids(discord.listDiscordDirectoryGroupsFromConfig(all))).toEqual(["channel:200"])
  expect(await ids(telegram.listTelegramDirectoryPeersFromConfig(all))).toEqual(["7", "8"])
  const narrow = { ...all, accountId: "home", query: "8" }
  expect(await ids(telegram.listTelegramDirectoryPeersFromConfig(narrow))).toEqual(["8"])
})

test("the modules can be imported by name, and keep no process alive", () => {
  const names = ["image-generation-runtime", "image-generation-core", "media-store", "media-runtime"]
  const all = [...names, "discord", "telegram-surface"].map(name => `import "brantlix/plugin-sdk/${name}"`)
  execFileSync(process.execPath, ["--input-type=module", "-e", all.join("\n")], { timeout: 30_000 })
})
