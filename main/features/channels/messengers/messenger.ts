import type { ChannelCheck, DeliveryTarget } from "../../../../common/host/channels.ts"
import type { JsonObject } from "../../../core/plain-object.ts"

/** A messenger, with all that is particular to it. Most need little of this. */
export interface Messenger {
  /** The gateway's name for it: its key under `channels`. */
  id: string
  /** Tells one bot from another, so no two accounts may have the same. `secret` is the field that goes with it. */
  credential?: { key: string; isSecret?: true; secret?: string }
  /** The gateway takes changed settings over without a new start. */
  reloads?: true

  /** What the form's values make of the stored account's fields. Without it they are these fields. */
  toAccount?(form: JsonObject, stored: JsonObject): JsonObject
  /** What the form shows of an account. Without it every text. */
  toForm?(account: JsonObject): JsonObject
  /** Fields of the channel that belong to none of its accounts. */
  sharedFields?: readonly string[]
  /**
   * What the settings say of the plug-in. Without this: that it is on. "nothing": no more than that it is allowed.
   * "switch": whether the channel is on. "accounts": that too, and its accounts a second time.
   */
  pluginEntry?: "nothing" | "switch" | "accounts"
  /** Takes out of a changed channel and its accounts what the gateway doesn't accept. */
  tidy?(channel: JsonObject): void
  /** Removes what a login has left of an account, or of all. */
  removeLogins?(accountId?: string): Promise<void>

  /** Asks the messenger whether the form's values are right. */
  check?(form: JsonObject): Promise<ChannelCheck>
  /** What an account lacks to work, as sentences. */
  findGaps?(account: JsonObject): string[]
  /** Who can be written to, besides those who have a chat already. */
  findTargets?(request: TargetRequest): Promise<DeliveryTarget[]>
  /** Those who have a chat stand before the others. */
  chatsFirst?: true
}

export interface TargetRequest {
  /** The gateway's name. */
  channelId: string
  accountId?: string
  /** In small letters. */
  query?: string
}
