import { expect, test } from "vitest"
import type { AgentRecord } from "../../common/host/agents.ts"
import { setChat } from "../chat-state/state.ts"
import { mainChatOf } from "./main-chat.ts"

test("an agent's main chat stays in the folder in which it has begun", () => {
  const agent = { id: "office", mainSessionKey: "", workspace: "/own" } as AgentRecord
  const key = "agent:office:main"
  expect(mainChatOf(agent)).toEqual({ sessionKey: key, workspacePath: "/own" })
  setChat({ sessions: [{ key, workspacePath: "/letters" }] })
  expect(mainChatOf(agent)).toEqual({ sessionKey: key, workspacePath: "/letters" })
})
