import type { HostCall } from "../../../dev/test-host.ts"
import { promptUpdate, replyUpdate, runReport, type TestPage } from "./test-kit.ts"

type Call<Action extends "loadAcpSession" | "sendAcpPrompt" | "cancelAcpSession"> = HostCall<"chat", Action>

interface Run {
  sessionKey: string
  generation: number
  messageId: string
  promptAttemptId?: string
  /** Undefined once the prompt has its response. From then on, only recovery events report on the run. */
  answer?: Call<"sendAcpPrompt">["respond"]
}

interface Message {
  id: string
  text: string
  isPrompt: boolean
  error?: string
}

/**
 * Simulates the main process and its agent. Messages to the page wait until the test calls `deliver`, so that the page
 * does other things in between.
 */
export class SimulatedHost {
  readonly #page: TestPage
  readonly #transcripts = new Map<string, Message[]>()
  readonly #runs = new Map<string, Run>()
  #onTheWay: (() => void)[] = []
  #shown = { sessionKey: "", generation: 0 }
  #generations = 0
  #words = 0

  constructor(page: TestPage) {
    this.#page = page
    page.host.always("sessions", "history", payload => ({
      success: true,
      messages: this.#said("sessionKey" in payload ? payload.sessionKey : "").map(
        ({ id, isPrompt, error }) => ({
          id,
          role: isPrompt ? "user" : "assistant",
          ...(error && { stopReason: "error", errorMessage: error }),
        }),
      ),
    }))
  }

  get runs(): Run[] {
    return [...this.#runs.values()]
  }

  /** Returns what was said in a chat, in the form of `page.shown()`. */
  transcript(sessionKey: string): string[] {
    return this.#said(sessionKey).flatMap(({ text, isPrompt }) => {
      if (isPrompt) return [`> ${text}`]
      return text ? [text] : []
    })
  }

  /** Delivers the next messages to the page, and accepts its requests. */
  async deliver(count = Number.POSITIVE_INFINITY): Promise<void> {
    const { host } = this.#page
    for (const arrive of this.#onTheWay.splice(0, count)) arrive()
    await host.settled()
    for (const name of host.waiting()) {
      if (name === "chat.loadAcpSession") this.#load(await host.call("chat", "loadAcpSession"))
      if (name === "chat.sendAcpPrompt") this.#prompt(await host.call("chat", "sendAcpPrompt"))
      if (name === "chat.cancelAcpSession") this.#cancel(await host.call("chat", "cancelAcpSession"))
    }
  }

  get isQuiet(): boolean {
    return !this.#runs.size && !this.#onTheWay.length && !this.#page.host.waiting().length
  }

  speak({ sessionKey, generation, messageId, promptAttemptId }: Run): void {
    const id = `reply to ${messageId} ${promptAttemptId}`
    const text = `${++this.#words} `
    const last = this.#said(sessionKey).at(-1)
    if (last?.id === id) last.text += text
    else this.#said(sessionKey).push({ id, text, isPrompt: false })
    this.#send("chat:acp-session-update", replyUpdate(sessionKey, generation, text, id))
  }

  end(run: Run, error?: string): void {
    const { sessionKey, generation, messageId, answer } = run
    this.#runs.delete(sessionKey)
    if (error) {
      this.#said(sessionKey).push({ id: `end of ${messageId}`, text: "", isPrompt: false, error })
    }
    this.#report(run, "terminal")
    const result = error ? { success: false as const, error } : { success: true as const, generation }
    if (answer) this.#onTheWay.push(() => answer(result))
  }

  /** Breaks the connection to the agent, while the run continues. */
  breakConnection(run: Run): void {
    const { answer } = run
    run.answer = undefined
    const recovery = this.#report(run, "recovering")
    if (answer) this.#onTheWay.push(() => answer({ success: true, recovering: true, recovery }))
  }

  /** Loses a prompt, as when the process that should deliver it dies before the gateway has it. */
  losePrompt(run: Run): void {
    const { sessionKey, messageId } = run
    const said = this.#said(sessionKey)
    if (said.at(-1)?.id !== messageId) return
    said.pop()
    this.breakConnection(run)
    this.#runs.delete(sessionKey)
    this.#report(run, "blocked", "recovery_not_found")
  }

  block(run: Run): void {
    this.#runs.delete(run.sessionKey)
    this.#report(run, "blocked")
  }

  #load({ payload: { sessionKey }, respond }: Call<"loadAcpSession">): void {
    const run = this.#runs.get(sessionKey)
    const generation = run?.generation ?? ++this.#generations
    this.#shown = { sessionKey, generation }
    const sessionUpdates = this.#said(sessionKey)
      .filter(({ text }) => text)
      .map(({ id, text, isPrompt }) =>
        isPrompt ? promptUpdate(sessionKey, generation, text) : replyUpdate(sessionKey, generation, text, id),
      )
    const content = run ? { resumedActivePrompt: true as const } : { sessionUpdates }
    this.#onTheWay.push(() => respond({ success: true, generation, ...content }))
  }

  #prompt({ payload, respond }: Call<"sendAcpPrompt">): void {
    const { sessionKey, messageId = "", promptAttemptId } = payload
    const isRefused = this.#shown.sessionKey !== sessionKey || this.#runs.has(sessionKey)
    if (isRefused) {
      this.#onTheWay.push(() => respond({ success: false, error: "refused" }))
      return
    }
    const { generation } = this.#shown
    this.#runs.set(sessionKey, { sessionKey, generation, messageId, promptAttemptId, answer: respond })
    const said = this.#said(sessionKey)
    if (said.findLast(({ isPrompt }) => isPrompt)?.id !== messageId) {
      said.push({ id: messageId, text: messageId, isPrompt: true })
    }
    this.#send("chat:acp-session-update", promptUpdate(sessionKey, generation, messageId))
  }

  #cancel({ payload: { sessionKey }, respond }: Call<"cancelAcpSession">): void {
    const run = this.#runs.get(sessionKey)
    if (run) this.end(run)
    this.#onTheWay.push(() => respond({ success: true }))
  }

  #report(run: Run, state: Parameters<typeof runReport>[3], reason?: string) {
    const { sessionKey, generation, messageId, promptAttemptId } = run
    const report = { ...runReport(sessionKey, generation, messageId, state, reason), promptAttemptId }
    this.#send("chat:acp-run-recovery", report)
    return report
  }

  #send: TestPage["host"]["send"] = (...event) => {
    this.#onTheWay.push(() => this.#page.host.send(...event))
  }

  #said(sessionKey: string) {
    const said = this.#transcripts.get(sessionKey) ?? []
    this.#transcripts.set(sessionKey, said)
    return said
  }
}
