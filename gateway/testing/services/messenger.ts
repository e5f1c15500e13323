/** A fake messenger service on this machine, with one bot. */
export type Messenger = {
  /** Environment variables that make the gateway connect to it. */
  env: Record<string, string>
  /** The bot's account, as it stands under `channels.<id>`. */
  account: Record<string, unknown>
  /** Sends the bot a message from a user, in their direct chat unless `place` names a group. */
  sendToBot(user: string, text: string, place?: { group: string; mentions?: boolean }): void
  /** Rejects the bot's messages from now on, with the service's own error. With false, it accepts them again. */
  rejectMessages?(isOn?: boolean): void
  /** What the bot has sent so far. */
  sentByBot(): BotMessage[]
  /** Breaks all connections, as a router does that is switched off. */
  breakDown(): void
  close(): void
}

export type BotMessage = {
  /** The chat, as in the `delivery.to` of a scheduled task. */
  to: string
  text: string
  /** The id of the message to which this one replies, if the service shows that. */
  repliesTo?: string
}
