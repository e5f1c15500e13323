import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import type { Message } from "../protocol/messages.ts"
import { ensureEntry } from "./index-file.ts"
import { lastReply } from "./last-reply.ts"
import { appendMessage } from "./transcript.ts"

test("lastReply ignores the notice of an image that was finished meanwhile", () => {
  const state = mkdtempSync(join(tmpdir(), "last-reply-"))
  vi.stubEnv("BRANTLIX_STATE_DIR", state)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    rmSync(state, { recursive: true })
  })
  const key = "agent:main:a"
  const provenance = { kind: "inter_session", sourceSessionKey: "b", sourceTool: "image_generate" }
  const addMessage = (role: string, text: string, more: object = {}) =>
    appendMessage(key, {
      role,
      id: text,
      timestamp: 1,
      content: [{ type: "text", text }],
      ...more,
    } as Message)
  ensureEntry(key)
  addMessage("user", "question")
  addMessage("user", "status: ok", { provenance })
  addMessage("assistant", "MEDIA:/a.png", { provenance })
  addMessage("assistant", "The answer")
  expect(lastReply(key, "question")).toBe("The answer")
})
