import type { ChannelCheck, DeliveryTarget } from "../../../../common/host/channels.ts"
import type { JsonObject } from "../../../../common/plain-object.ts"

/** The particularities of a messenger. Most need few of these fields. */
export interface Messenger {
  /** The gateway's id of the messenger: its key under `channels`. */
  id: string
  /**
   * The field that identifies a bot: no two accounts may have the same value. `secret` names the field with the bot's
   * secret.
   */
  credential?: { key: string; isSecret?: true; secret?: string }
  /** Set if the gateway applies changed settings without a restart. */
  reloads?: true

  /** Turns the form's values into the account's fields. By default, the values are stored as they are. */
  toAccount?(form: JsonObject, stored: JsonObject): JsonObject
  /** Returns the values that the form shows. By default, these are all text fields. */
  toForm?(account: JsonObject): JsonObject
  /** The fields of the channel that don't belong to its accounts. */
  sharedFields?: readonly string[]
  /**
   * What the configuration's entry for the plug-in says. By default, that the plug-in is enabled. "nothing": there is
   * no entry, the plug-in is only allowed. "switch": whether the channel is on. "accounts": also whether it is on,
   * together with a copy of its accounts.
   */
  pluginEntry?: "nothing" | "switch" | "accounts"
  /** Removes what the gateway doesn't accept from a changed channel and its accounts. */
  tidy?(channel: JsonObject): void
  /** Removes the files of an account's login, or those of all logins. */
  removeLogins?(accountId?: string): Promise<void>

  /** Checks the form's values with the messenger's service. */
  check?(form: JsonObject): Promise<ChannelCheck>
  /** Returns what is missing for an account to work, as messages for the user. */
  findGaps?(account: JsonObject): string[]
  /** Finds recipients, besides those who already have a chat. */
  findTargets?(request: TargetRequest): Promise<DeliveryTarget[]>
  /** Set if recipients who already have a chat are listed first. */
  chatsFirst?: true
}

export interface TargetRequest {
  /** The gateway's id of the channel. */
  channelId: string
  accountId?: string
  /** In lower case. */
  query?: string
}
