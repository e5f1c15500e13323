import { expect, test } from "vitest"
import type { TranscriptRecord } from "../sessions/transcript.ts"
import { chatKey, prompt, send, start, startWithProvider } from "../testing/chat.ts"
import { completion, type ScriptedResponse } from "../testing/provider.ts"
import type { Sent } from "../testing/socket.ts"
import { withoutWithdrawn } from "./unanswered-prompts.ts"

const answer = { events: [...completion.text("Done"), completion.end()] }
const refusal = { status: 402, message: "No credit left" }

async function startAsking(...script: ScriptedResponse[]) {
  const { gateway, provider } = await startWithProvider(script)
  const sentPrompts = () =>
    provider.requests
      .at(-1)!
      .body.messages.flatMap(({ role, content }: Sent) => (role === "user" ? [content] : []))
  return { gateway, provider, sentPrompts }
}

test("the next request omits a prompt that failed without a reply, unless chat.send sent it", async () => {
  const { gateway, provider, sentPrompts } = await startAsking(refusal, answer)
  await expect(prompt(gateway, "Rename every file")).rejects.toThrow("No credit left")
  await gateway.end()
  const again = await start({ home: gateway.home })
  await prompt(again, "Only list the files")
  expect(sentPrompts()).toEqual(["Only list the files"])

  // On the page that uses `chat.send`, a failed prompt stays visible, and is part of the conversation.
  provider.play(refusal, answer)
  await send(again, "Count them")
  await send(again, "And now?")
  expect(sentPrompts()).toEqual(["Only list the files", "Count them\n\nAnd now?"])
})

test("a failed prompt that was retried and then stopped is sent with a note", async () => {
  const { gateway, provider, sentPrompts } = await startAsking(refusal, { events: [], end: "hang" }, answer)
  await expect(prompt(gateway, "Rename every file", "stopped")).rejects.toThrow("No credit left")
  const repeated = prompt(gateway, "Rename every file", "stopped")
  await gateway.until(() => provider.requests.length === 2)
  expect(sentPrompts()).toEqual(["Rename every file"])
  await gateway.call("acp.cancel", { sessionKey: chatKey })
  await repeated
  await prompt(gateway, "Only list the files")
  expect(sentPrompts()[0]).toMatch(/^Rename every file\s+\[The user stopped this request/)
})

const record = (id: string, message: object) =>
  ({ type: "message", id, timestamp: "", message: { id, timestamp: 0, content: [], ...message } }) as never
const asked = (id: string) => record(id, { role: "user", byAcp: true })
const said = (id: string, text = id) =>
  record(id, { role: "assistant", content: [{ type: "text", text }], stopReason: "stop" })
const failed = (id: string, ...content: object[]) =>
  record(id, { role: "assistant", content, stopReason: "error", errorMessage: "No" })
const cut = (id: string, thinking: string) =>
  record(id, { role: "assistant", content: [{ type: "thinking", thinking }], stopReason: "aborted" })
const notice = (id: string, role: string) => record(id, { role, provenance: { kind: "inter_session" } })
const summary = (id: string, more: object) => ({ type: "compaction", id, timestamp: "", ...more }) as never

test.each<[string, TranscriptRecord[], string]>([
  [
    "keeps the last prompt, since its run is active",
    [asked("a"), failed("x"), asked("b"), failed("y")],
    "x b y",
  ],
  [
    "keeps only the retry of a failed prompt",
    [asked("a"), failed("x"), asked("b"), failed("y"), asked("a")],
    "x y a",
  ],
  [
    "keeps a failed prompt that was answered later",
    [asked("a"), failed("x"), said("y"), asked("b")],
    "a x y b",
  ],
  [
    "removes a prompt that failed after reasoning",
    [asked("a"), failed("x", { type: "thinking", thinking: "Hm" }), asked("b")],
    "x b",
  ],
  [
    "removes a prompt that failed after interrupted reasoning",
    [asked("a"), cut("t", "Hm"), failed("x"), asked("b")],
    "t x b",
  ],
  [
    "keeps a prompt that failed after some text",
    [asked("a"), failed("x", { type: "text", text: "Hm" }), asked("b")],
    "a x b",
  ],
  [
    "keeps a prompt that failed after a step",
    [asked("a"), said("s", ""), failed("x"), asked("b")],
    "a s x b",
  ],
  ["keeps a prompt that was interrupted without an error", [asked("a"), cut("t", "Hm"), asked("b")], "a t b"],
  [
    "keeps a failed prompt that didn't come by ACP",
    [record("a", { role: "user" }), failed("x"), asked("b")],
    "a x b",
  ],
  [
    "removes a failed prompt that an earlier version has stored",
    [record("user:a", { role: "user" }), failed("x"), asked("b")],
    "x b",
  ],
  [
    "removes a failed prompt, but not the notices after it",
    [asked("a"), failed("x"), notice("u", "user"), notice("v", "assistant"), asked("b")],
    "x u v b",
  ],
  [
    "removes a summary that includes the failed prompt",
    [said("s"), asked("a"), summary("c", { summary: "All of it" }), failed("x"), asked("b")],
    "s x b",
  ],
  [
    "keeps a summary of what was before the failed prompt, and an empty one",
    [
      asked("a"),
      summary("c", { summary: "Before", keptFrom: "a" }),
      failed("x"),
      summary("d", { summary: "" }),
      asked("b"),
    ],
    "c x d b",
  ],
])("withoutWithdrawn %s", (_, records, left) => {
  expect(withoutWithdrawn(chatKey, records).map(({ id }) => id)).toEqual(left.split(" "))
})
