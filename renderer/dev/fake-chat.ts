/*
 * Plays an agent's turn as a timed series of host events. Loading a session gives it a generation
 * number and, unless it is new, a sample history; a prompt then sends its updates stamped with
 * that number, so a session has to be loaded before it is prompted. The set of running sessions
 * links the calls: a prompt adds its session, cancelling removes it, and the turn looks there
 * between its steps. The permission question suspends the turn until an answer or a cancellation
 * calls the stored callback.
 */
import type { AcpSessionUpdateEnvelope } from "../../common/acp-events.ts"
import type { HostService } from "../../common/host-api.ts"
import type { HostEventArguments, PageEventChannel } from "../../common/host-events.ts"
import { sleep } from "../core/sleep.ts"
import { longChat, sampleTool, sampleUpdates } from "./sample-chats.ts"
import { sampleTexts, sampleThoughts } from "./sample-texts.ts"
import { urlOptions } from "./url-options.ts"

/**
 * Simulates an agent that answers every prompt with tool calls, a question and some text. In the page's URL,
 * "?items=5000" makes its chats long, "?words=4000" its replies, and "?step=20" lets it write faster.
 */

declare global {
  interface Window {
    sendHostEvent<Channel extends PageEventChannel>(
      channel: Channel,
      ...payload: HostEventArguments<Channel>
    ): void
  }
}

/**
 * The fallback covers only a missing option. Text that isn't a number gives NaN, and a loop
 * bounded by NaN doesn't run.
 */
const numberOf = (name: string, otherwise: number) => Number(urlOptions.get(name) ?? otherwise)

/**
 * One counter for all sessions, so two loads don't share a number.
 */
let generation = 0
/**
 * The number that each session got when it was last loaded.
 */
const generations = new Map<string, number>()
/** Sessions whose agent is answering. */
const running = new Set<string>()
/**
 * Callbacks that let a waiting turn go on, by request ID.
 */
const questions = new Map<string, () => void>()

export const fakeChat: Partial<HostService<"chat">> = {
  loadAcpSession({ sessionKey, createIfMissing }) {
    // A session that is still answering keeps its generation, so the updates under way still match
    // it after the page reconnects.
    if (running.has(sessionKey)) {
      return { success: true, generation: generations.get(sessionKey)!, resumedActivePrompt: true }
    }
    generations.set(sessionKey, ++generation)
    const sessionUpdates = createIfMissing
      ? []
      : sampleUpdates(longChat(sessionKey, numberOf("items", 40)), generation)
    return { success: true, generation, sessionUpdates }
  },

  async sendAcpPrompt({ sessionKey }) {
    const send = (update: object) =>
      window.sendHostEvent("chat:acp-session-update", {
        sessionKey,
        generation: generations.get(sessionKey)!,
        notification: { sessionId: sessionKey, update } as AcpSessionUpdateEnvelope["notification"],
      })
    // Added before the first await, so that a load during the initial half second already finds
    // the prompt active.
    running.add(sessionKey)
    const isStopped = () => !running.has(sessionKey)
    // Prefixes the IDs of this turn's messages and tool calls, which keeps them apart from those
    // of other turns.
    const turn = crypto.randomUUID()

    await sleep(500)
    send({
      sessionUpdate: "agent_thought_chunk",
      messageId: `${turn}/0`,
      content: { type: "text", text: sampleThoughts[0] },
    })
    // Stopping is checked between tools: one that has begun still gets its "completed" update.
    for (let index = 0; index < numberOf("tools", 3) && !isStopped(); index++) {
      const toolCallId = `${turn}/tool-${index}`
      const { name, input, output } = sampleTool(index)
      const title = `${name}: ${Object.values(input)[0]}`
      send({
        sessionUpdate: "tool_call",
        toolCallId,
        title,
        kind: name,
        status: "in_progress",
        rawInput: input,
      })
      await sleep(400)
      const content = [{ type: "content", content: { type: "text", text: output } }]
      send({ sessionUpdate: "tool_call_update", toolCallId, status: "completed", content })
    }
    if (!isStopped()) await askPermission(sessionKey, turn)
    const text = `${sampleTexts.join("\n\n")}\n\n`.repeat(100)
    // The lookbehind splits after whitespace and keeps it, so joined pieces restore the text: "a
    // b" becomes "a " and "b".
    const words = text.split(/(?<=\s)/).slice(0, numberOf("words", 300))
    const step = numberOf("step", 3)
    for (let index = 0; index < words.length && !isStopped(); index += step) {
      const content = { type: "text", text: words.slice(index, index + step).join("") }
      // The chunks share one message ID, which marks them as parts of a single reply. By default,
      // 300 words in steps of 3 make 100 chunks, about three seconds.
      send({ sessionUpdate: "agent_message_chunk", messageId: `${turn}/1`, content })
      await sleep(30)
    }
    running.delete(sessionKey)
    return { success: true, generation: generations.get(sessionKey)! }
  },

  cancelAcpSession({ sessionKey }) {
    // The turn ends itself when it next checks; resolving the question matters because a turn that
    // waits there checks nothing.
    running.delete(sessionKey)
    for (const resolveQuestion of questions.values()) resolveQuestion()
    return { success: true }
  },

  respondAcpPermission({ requestId }) {
    // An unknown or already answered ID is ignored. The chosen option isn't read, so the turn goes
    // on after "Deny" too.
    questions.get(requestId)?.()
    return { success: true }
  },
}

function askPermission(sessionKey: string, turn: string): Promise<void> {
  const requestId = `${turn}/question`
  window.sendHostEvent("chat:acp-permission-request", {
    sessionKey,
    generation: generations.get(sessionKey)!,
    requestId,
    request: {
      sessionId: sessionKey,
      toolCall: { toolCallId: `${turn}/deploy`, title: 'Run "npm run deploy:preview"?' },
      options: [
        { optionId: "allow", name: "Allow once", kind: "allow_once" },
        { optionId: "reject", name: "Deny", kind: "reject_once" },
      ],
    },
  })
  return new Promise(resolve =>
    questions.set(requestId, () => {
      // Removed first, so a second answer to the same request finds no callback.
      questions.delete(requestId)
      resolve()
    }),
  )
}
