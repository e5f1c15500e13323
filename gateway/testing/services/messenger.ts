/** A local server that speaks as a messenger does, with one bot known to it. */
export type Messenger = {
  /** Leads the gateway to it. */
  env: Record<string, string>
  /** The bot's account, as it stands under `channels.<id>`. */
  account: Record<string, unknown>
  /** Somebody writes to the bot, in a chat between the two unless a group is named. */
  says(user: string, text: string, place?: { group: string; mentions?: boolean }): void
  /** From now on it takes no answers, and says so in the service's words; with false it takes them again. */
  refuseAnswers?(isRefused?: boolean): void
  /** What the bot has sent so far. */
  heard(): Heard[]
  /** Breaks all connections, as a router does that is switched off. */
  breakDown(): void
  close(): void
}

export type Heard = {
  /** The chat, as `to` of a task's report names it. */
  to: string
  text: string
  /** The message that it answers, as the service shows it. */
  answers?: string
}
