import { expect, test } from "vitest"
import type { AgentRecord } from "../../common/host/agents.ts"
import { fakeHost } from "../core/stores/testing/fake-host.ts"
import { setChat } from "./chat-store.ts"
import { checkMainChat, mainChatOf } from "./main-chat.ts"

const host = fakeHost()
const agent = { id: "office", mainSessionKey: "", workspace: "/own" } as AgentRecord
const key = "agent:office:main"

test("an agent's main chat stays in the workspace in which it began", () => {
  expect(mainChatOf(agent)).toEqual({ sessionKey: key, workspacePath: "/own" })
  setChat({ sessions: [{ key, workspacePath: "/letters" }] })
  expect(mainChatOf(agent)).toEqual({ sessionKey: key, workspacePath: "/letters" })
})

test("while the main chat's workspace is missing, the agent gets a new chat in its own workspace", async () => {
  setChat({ sessions: [{ key, workspacePath: "/letters" }] })
  host.responses["files.resolveWorkspaceContext"] = { ok: false }
  await checkMainChat(agent)
  const begun = mainChatOf(agent)
  expect(begun).toEqual({
    sessionKey: expect.stringMatching(/^agent:office:session-/),
    workspacePath: "/own",
  })
  await checkMainChat(agent)
  expect(mainChatOf(agent)).toEqual(begun)
  host.responses["files.resolveWorkspaceContext"] = { ok: true }
  await checkMainChat(agent)
  expect(mainChatOf(agent).sessionKey).toBe(key)
})
