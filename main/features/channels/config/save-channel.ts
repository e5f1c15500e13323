import { defaultAccountId, toGatewayChannelId } from "../../../../common/channel-types.ts"
import { fieldsOf, type JsonObject } from "../../../../common/plain-object.ts"
import { logger } from "../../../core/logger.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { updateGatewayConfig } from "../../../gateway/config/gateway-config.ts"
import { getBrantlixConfigPath } from "../../../gateway/config/paths.ts"
import { maskKey } from "../../../providers/accounts/key-info.ts"
import { findMessenger } from "../messengers/index.ts"
import type { Messenger } from "../messengers/messenger.ts"
import { type AccountToSave, bindAccount } from "./bind-account.ts"
import { editChannel } from "./edit-channel.ts"
import { registerPlugin } from "./plugin-registration.ts"

/** Stores the values of a form as one account of a channel. */
export async function saveChannelConfig(account: AccountToSave, form: JsonObject): Promise<void> {
  const { channelType, accountId = defaultAccountId } = account
  const channelId = toGatewayChannelId(channelType)
  const messenger = findMessenger(channelId)
  let transformedKeys: string[] = []
  await updateGatewayConfig(config => {
    registerPlugin(config, messenger)
    bindAccount(config, account)
    editChannel(config, channelId, (accounts, channel) => {
      assertUniqueBot(messenger, form, accounts, accountId)
      const stored = fieldsOf(accounts[accountId])
      const fields = withTrimmedCredential(messenger, messenger.toAccount?.(form, stored) ?? form)
      const enabled = fields.enabled ?? true
      accounts[accountId] = { ...stored, ...fields, enabled }
      // A disabled account must not disable the others.
      channel.enabled = enabled !== false || (channel.enabled ?? true)
      transformedKeys = Object.keys(fields)
    })
  })
  const configFile = getBrantlixConfigPath()
  const rawKeys = Object.keys(form)
  logger.info("Channel config saved", { channelType, accountId, configFile, rawKeys, transformedKeys })
}

/** Throws if another account has the same bot: two connections would take each other's messages. */
function assertUniqueBot(
  { id, credential }: Messenger,
  form: JsonObject,
  accounts: JsonObject,
  accountId: string,
): void {
  const bot = credential && trimmedText(form[credential.key])
  if (!bot) return
  const { key, isSecret } = credential
  const others = Object.keys(accounts).filter(other => other !== accountId)
  const other = others.find(other => trimmedText(fieldsOf(accounts[other])[key]) === bot)
  if (other === undefined) return
  throw new Error(
    `The ${id} bot (${key}: ${isSecret ? maskKey(bot) : bot}) is already bound to another agent ` +
      `(account: ${other}). Each agent must use a unique bot.`,
  )
}

/** Removes whitespace, which people copy along with a token. */
function withTrimmedCredential({ credential }: Messenger, fields: JsonObject): JsonObject {
  const bot = credential && trimmedText(fields[credential.key])
  return bot ? { ...fields, [credential.key]: bot } : fields
}
