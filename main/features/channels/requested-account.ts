import { isCanonicalAccountId, toGatewayChannelId } from "../../../common/channel-types.ts"
import { fieldsOf } from "../../../common/plain-object.ts"
import { isFileName } from "../../core/files/is-file-name.ts"
import { requiredText, trimmedText } from "../../core/text-of.ts"
import { accountIdsIn } from "../../gateway/config/channel-lists.ts"
import { readGatewayConfig } from "../../gateway/config/gateway-config.ts"

interface Request {
  channelType: string
  accountId?: string
}

/** Returns the channel and the account that a request of the page is about. */
export function requestedAccount(request: Request): Request {
  const { channelType, accountId } = fieldsOf(request)
  return { channelType: requiredText("channelType", channelType), accountId: trimmedText(accountId) }
}

/**
 * Throws unless an account's id is in its normal form, or already configured and safe as a file name: it becomes part
 * of the configuration and of file names.
 */
export async function validateChannelAccountId({ channelType, accountId }: Request): Promise<void> {
  if (accountId === undefined || isCanonicalAccountId(accountId)) return
  const { channels } = await readGatewayConfig()
  const configured = accountIdsIn(fieldsOf(fieldsOf(channels)[toGatewayChannelId(channelType)]))
  if (configured.includes(accountId) && isFileName(accountId)) return
  throw new Error(
    "Invalid accountId format. Use lowercase letters, numbers, hyphens, or underscores only " +
      "(max 64 chars, must start with a letter or number).",
  )
}
