/** What the agent does in the fault tests, as steps for the gateway's test control. */

import type { ScriptStep } from "../../../../gateway/testing/control/test-control.ts"

export const lineCount = 80
const line = (index: number) => `Line ${index + 1}\n`
export const allLines = Array.from({ length: lineCount }, (_, index) => line(index)).join("")
export const lines = (end: number, start = 0): ScriptStep[] =>
  Array.from({ length: end - start }, (_, index) => ({ text: line(start + index), waitMs: 40 }))
/** The last lines wait until the test releases them, so that everything it does before happens during the reply. */
export const heldReply = [...lines(60), { hold: "last lines" }, ...lines(lineCount, 60)]
export const shortReply = [{ text: "Short answer." }]
export const replyWithQuestion = [
  { text: "May I? " },
  { tool: { name: "exec", input: { command: "echo done > ran" } } },
  { text: "Thanks." },
]

const odd = { odd: { field: 1 } }
const text = { type: "text", text: "x", ...odd }
/** Each update has fields that the protocol's SDK doesn't know. */
export const updatesOfAllKinds = [
  { sessionUpdate: "user_message", messageId: "m1", content: [text] },
  { sessionUpdate: "agent_message", messageId: "m2", content: [text] },
  { sessionUpdate: "user_message_chunk", messageId: "m3", content: text },
  { sessionUpdate: "agent_message_chunk", messageId: "m4", content: text },
  { sessionUpdate: "agent_thought_chunk", messageId: "m5", content: text },
  { sessionUpdate: "tool_call", toolCallId: "t1", title: "x", error: "none" },
  { sessionUpdate: "tool_call_update", toolCallId: "t1", status: "unheard of" },
  { sessionUpdate: "tool_call_content_chunk", toolCallId: "t1", content: { type: "content", content: text } },
  { sessionUpdate: "plan", entries: [odd] },
  { sessionUpdate: "available_commands_update", availableCommands: [odd] },
  { sessionUpdate: "config_option_update", configOptions: [odd] },
  { sessionUpdate: "current_mode_update", currentModeId: "x" },
  { sessionUpdate: "session_info_update", title: null },
  { sessionUpdate: "usage_update", used: 1 },
].map(update => ({ ...update, ...odd }))
