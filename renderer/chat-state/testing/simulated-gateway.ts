/** Simulates a gateway, which answers the messages of a chat one after another, with texts from the test. */

import { vi } from "vitest"
import type { ChatAdmission } from "../../../common/chat-admission.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { createGatewayRouter } from "../../core/gateway-events/router.ts"
import type { fakeHost } from "../../core/stores/testing/fake-host.ts"
import { chatReceivers } from "../chat-receivers.ts"
import type { ContentBlock } from "../types.ts"

interface Message {
  id: string
  role: string
  content: ContentBlock[]
  timestamp: number
  [field: string]: unknown
}

interface Run {
  admission: ChatAdmission
  prompt: Message
  origin: "chat" | "channel"
  reply?: Message
  seq: number
}

const text = (words: string): ContentBlock[] => [{ type: "text", text: words }]

export function simulatedGateway(host: ReturnType<typeof fakeHost>) {
  const router = createGatewayRouter({
    isGatewayReady: () => true,
    receivers: chatReceivers,
    notify: () => {},
    notifyPages: () => {},
  })
  const transcripts = new Map<string, Message[]>()
  let runs: Run[] = []
  let finished: ChatAdmission[] = []
  let sequence = 0
  let ids = 0

  const messagesOf = (key: string) => {
    if (!transcripts.has(key)) transcripts.set(key, [])
    return transcripts.get(key)!
  }
  const runsOf = (key: string) => runs.filter(({ admission }) => admission.sessionKey === key)
  const admit = (run: Run, state: ChatAdmission["state"], reason?: ChatAdmission["reason"]) => {
    run.admission = { ...run.admission, state, updatedAt: Date.now(), reason }
    router.admission(run.admission)
  }
  const sendRuntimeEvent = ({ admission, origin }: Run, event: object) => {
    const { runId, sessionKey } = admission
    router.runtimeEvent({ runId, sessionKey, ts: Date.now(), ...event, origin } as unknown as RuntimeEvent)
  }
  const sendChatEvent = (run: Run, params: object) => {
    const { runId, sessionKey } = run.admission
    run.seq++
    const event = { runId, sessionKey, seq: run.seq, ts: Date.now(), ...params }
    router.notification({ method: "chat", params: structuredClone(event) })
  }
  const start = (run: Run) => {
    messagesOf(run.admission.sessionKey).push(run.prompt)
    admit(run, "running")
    sendChatEvent(run, { state: "started", startedAt: Date.now() })
    sendRuntimeEvent(run, { type: "run.started", startedAt: Date.now() })
  }
  const accept = (sessionKey: string, id: string, words: string, origin: Run["origin"] = "chat") => {
    const now = Date.now()
    const admission: ChatAdmission = {
      idempotencyKey: id,
      runId: id,
      sessionKey,
      state: "accepted",
      sequence: ++sequence,
      acceptedAt: now,
      updatedAt: now,
    }
    const prompt = { id, role: "user", content: text(words), timestamp: now }
    const run: Run = { admission, prompt, origin, seq: 0 }
    const isFirst = runsOf(sessionKey).length === 0
    runs.push(run)
    router.admission(admission)
    if (isFirst) start(run)
    else admit(run, "queued", "queued_behind_active_work")
    return run.admission
  }
  const running = (key: string) => runsOf(key)[0]!
  const replyOf = (run: Run): Message => {
    run.reply ??= { id: `reply-${++ids}`, role: "assistant", content: [], timestamp: Date.now() }
    return run.reply
  }
  const end = (run: Run, status: "completed" | "error" | "aborted", error?: string) => {
    const { sessionKey } = run.admission
    runs = runs.filter(one => one !== run)
    if (status === "aborted") sendChatEvent(run, { state: "aborted" })
    if (status === "error") {
      const message = { ...replyOf(run), stopReason: "error", errorMessage: error }
      sendChatEvent(run, { state: "error", errorMessage: error, message })
    }
    sendRuntimeEvent(run, { type: "run.ended", status, endedAt: Date.now(), error })
    const states = { completed: "completed", error: "failed", aborted: "cancelled" } as const
    admit(run, states[status], status === "aborted" ? "user_cancelled" : undefined)
    finished.push(run.admission)
    const next = runsOf(sessionKey)[0]
    if (next) start(next)
  }
  const storeReply = (run: Run, fields: object = {}) => {
    if (run.reply) messagesOf(run.admission.sessionKey).push({ ...run.reply, ...fields })
  }

  const methods: Record<string, (params: Record<string, string>) => unknown> = {
    "sessions.list": () => ({
      sessions: [...transcripts.keys()].map(key => ({ key, updatedAt: Date.now() })),
    }),
    "chat.send": ({ sessionKey = "", idempotencyKey = "", message = "" }) => {
      const admission = accept(sessionKey, idempotencyKey, message)
      return { runId: idempotencyKey, admission }
    },
    "chat.history": ({ sessionKey = "" }) => {
      const waiting = runsOf(sessionKey).slice(1)
      return { messages: [...messagesOf(sessionKey), ...waiting.map(({ prompt }) => prompt)].slice(-200) }
    },
    "chat.admissions": ({ sessionKey = "" }) => {
      const last = finished.findLast(one => one.sessionKey === sessionKey)
      return {
        admissions: [...runsOf(sessionKey).map(({ admission }) => admission), ...(last ? [last] : [])],
      }
    },
    "chat.abort": ({ sessionKey = "", runId }) => {
      const run = runsOf(sessionKey).find(({ admission }) => !runId || admission.runId === runId)
      if (!run) return new Error(`No run ${runId} is going in this chat`)
      if (runsOf(sessionKey)[0] !== run) messagesOf(sessionKey).push(run.prompt)
      storeReply(run, { stopReason: "aborted" })
      end(run, "aborted")
    },
  }
  const callMethod = async ({ method, params }: { method: string; params: Record<string, string> }) =>
    structuredClone(await methods[method]?.(params))
  host.responses["gateway.rpc"] = callMethod
  host.responses["sessions.history"] = ({ sessionKey, limit }: { sessionKey: string; limit: number }) => ({
    success: true,
    messages: structuredClone(messagesOf(sessionKey).slice(-limit)),
  })

  return {
    transcripts,
    methods,
    accept,
    /** Makes the model fail. Another one continues in a message of its own. */
    changeModel: (key: string) => {
      const run = running(key)
      storeReply(run, { stopReason: "aborted" })
      run.reply = undefined
    },
    /** Makes the reply grow to this text. */
    write: async (key: string, words: string) => {
      const run = running(key)
      run.reply = { ...replyOf(run), content: text(words) }
      sendChatEvent(run, { state: "delta", message: run.reply })
      await settled()
    },
    callTool: async (key: string, call: { id: string; name: string; input: object }, answer: string) => {
      const run = running(key)
      run.reply = { ...replyOf(run), content: [...replyOf(run).content, { type: "toolCall", ...call }] }
      storeReply(run)
      sendChatEvent(run, { state: "final", message: run.reply })
      run.reply = undefined
      sendRuntimeEvent(run, { type: "tool.started", toolCallId: call.id, name: call.name, args: call.input })
      const result = { id: `result-${++ids}`, role: "toolResult", toolCallId: call.id, toolName: call.name }
      const message = { ...result, content: text(answer), timestamp: Date.now() }
      messagesOf(key).push(message)
      sendChatEvent(run, { state: "final", message })
      await settled()
    },
    finish: async (key: string, words: string) => {
      const run = running(key)
      run.reply = { ...replyOf(run), content: text(words) }
      storeReply(run)
      sendChatEvent(run, { state: "final", message: run.reply })
      end(run, "completed")
      await settled()
    },
    fail: async (key: string, error: string) => {
      const run = running(key)
      run.reply = { ...replyOf(run), stopReason: "error", errorMessage: error }
      storeReply(run)
      end(run, "error", error)
      await settled()
    },
    /**
     * Breaks the connection and restores it, while the runs continue. Meanwhile, the application has reported them as
     * aborted.
     */
    reconnect: async () => {
      for (const run of runs)
        sendRuntimeEvent(run, { type: "run.ended", status: "aborted", canContinue: true })
      await vi.advanceTimersByTimeAsync(1000)
      router.gatewayReady()
      await settled()
    },
    /** Kills the gateway and starts it again. No event reports what became of the runs. */
    crash: async () => {
      for (const run of runs) {
        if (run.reply) storeReply(run)
        else if (runsOf(run.admission.sessionKey)[0] !== run)
          messagesOf(run.admission.sessionKey).push(run.prompt)
        finished.push({ ...run.admission, state: "failed", reason: "gateway_interrupted" })
      }
      runs = []
      finished = finished.slice(-1)
      await vi.advanceTimersByTimeAsync(1000)
      router.gatewayReady()
      await settled()
    },
  }
}

/** Waits for everything that events and requests have started, without advancing the clock. */
export const settled = () => vi.advanceTimersByTimeAsync(0)
