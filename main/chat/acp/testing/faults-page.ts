import type {
  AcpPermissionRequestEnvelope,
  AcpRunRecoveryEnvelope,
  AcpSessionUpdateEnvelope,
} from "../../../../common/acp-events.ts"
import type { ChatMediaItem } from "../../../../common/file-refs.ts"
import type { HostService } from "../../../../common/host-api.ts"
import type { forwardToRenderer } from "../../../core/host-api/page-events.ts"
import type { SessionUpdate } from "../update-record.ts"

/**
 * A test double of the page: joins the updates from load responses and events into one text for each message, without
 * filtering anything.
 */
export class Page {
  readonly #folder: string
  chat!: HostService<"chat">
  /** By session key and generation, then by message. */
  readonly #texts = new Map<string, Map<string, string>>()
  readonly recoveries: AcpRunRecoveryEnvelope[] = []
  readonly questions: AcpPermissionRequestEnvelope[] = []
  readonly updates: SessionUpdate[] = []
  sessionKey = ""
  generation = 0

  constructor(folder: string) {
    this.#folder = folder
  }

  readonly receive: typeof forwardToRenderer = (channel, ...[payload]) => {
    if (channel === "chat:acp-session-update") this.#fold(payload as AcpSessionUpdateEnvelope)
    if (channel === "chat:acp-run-recovery") this.recoveries.push(payload as AcpRunRecoveryEnvelope)
    if (channel === "chat:acp-permission-request")
      this.questions.push(payload as AcpPermissionRequestEnvelope)
  }

  async load(sessionKey: string, createIfMissing = false) {
    const folders = { workspaceRoot: this.#folder, cwd: this.#folder }
    const response = await this.chat.loadAcpSession({ sessionKey, ...folders, createIfMissing })
    if (!response.success) return response
    this.sessionKey = sessionKey
    this.generation = response.generation!
    for (const envelope of response.sessionUpdates ?? []) this.#fold(envelope)
    return response
  }

  prompt(message: string, media: ChatMediaItem[] = []) {
    return this.chat.sendAcpPrompt({ sessionKey: this.sessionKey, cwd: this.#folder, message, media })
  }

  /** Prompts as the page does: if the session is no longer loaded, it is loaded once, and the prompt repeated. */
  async ask(message: string) {
    const response = await this.prompt(message)
    if (response.success || response.error !== "ACP session is not loaded") return response
    await this.load(this.sessionKey)
    return this.prompt(message)
  }

  /** The latest recovery state of the shown session. Another session's may arrive after it. */
  get recovery(): AcpRunRecoveryEnvelope | undefined {
    return this.recoveries.findLast(({ sessionKey }) => sessionKey === this.sessionKey)
  }

  /** The agent's text in the shown session, as the page would show it. */
  get reply(): string {
    const texts = this.#texts.get(`${this.sessionKey} ${this.generation}`) ?? new Map<string, string>()
    return [...texts].flatMap(([message, text]) => (message.startsWith("agent") ? [text] : [])).join("")
  }

  #fold({ sessionKey, generation, notification }: AcpSessionUpdateEnvelope) {
    const update = notification.update as SessionUpdate
    this.updates.push(update)
    const { sessionUpdate, messageId, content } = update
    const key = `${sessionKey} ${generation}`
    const texts = this.#texts.get(key) ?? new Map<string, string>()
    this.#texts.set(key, texts)
    const message = `${sessionUpdate} ${messageId}`
    const text = (content as { text?: string } | undefined)?.text
    if (sessionUpdate.endsWith("message_chunk")) texts.set(message, (texts.get(message) ?? "") + text)
  }
}
