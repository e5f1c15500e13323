import { toGatewayChannelId } from "../../../common/channel-types.ts"
import type { ChannelCheck } from "../../../common/host/channels.ts"
import type { JsonObject } from "../../../common/plain-object.ts"
import { checkResult } from "./checks/check-result.ts"
import { findMessenger } from "./messengers/index.ts"

/** Checks the form's credentials with the messenger's service, if that is possible. */
export async function validateChannelCredentials(
  channelType: string,
  form: JsonObject,
): Promise<ChannelCheck> {
  const { check } = findMessenger(toGatewayChannelId(channelType))
  if (check) return check(form)
  return checkResult([], ["No online validation available for this channel type."])
}
