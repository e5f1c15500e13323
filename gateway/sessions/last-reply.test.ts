import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import type { Message } from "../protocol/messages.ts"
import { ensureEntry } from "./index-file.ts"
import { lastReply } from "./last-reply.ts"
import { appendMessage } from "./transcript.ts"

test("a picture that is finished meanwhile takes no answer away", () => {
  const state = mkdtempSync(join(tmpdir(), "last-reply-"))
  vi.stubEnv("BRANTLIX_STATE_DIR", state)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    rmSync(state, { recursive: true })
  })
  const key = "agent:main:a"
  const provenance = { kind: "inter_session", sourceSessionKey: "b", sourceTool: "image_generate" }
  const say = (role: string, text: string, more: object = {}) =>
    appendMessage(key, {
      role,
      id: text,
      timestamp: 1,
      content: [{ type: "text", text }],
      ...more,
    } as Message)
  ensureEntry(key)
  say("user", "question")
  say("user", "status: ok", { provenance })
  say("assistant", "MEDIA:/a.png", { provenance })
  say("assistant", "The answer")
  expect(lastReply(key, "question")).toBe("The answer")
})
