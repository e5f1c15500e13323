import { existsSync } from "node:fs"
import { toGatewayChannelId } from "../../../common/channel-types.ts"
import type { ChannelCheck } from "../../../common/host/channels.ts"
import { fieldsOf, type JsonObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { defaultAccountIn } from "../../gateway/config/channel-lists.ts"
import { readGatewayConfig } from "../../gateway/config/gateway-config.ts"
import { getBrantlixEntryScript } from "../../gateway/config/paths.ts"
import { checkResult } from "./checks/check-result.ts"
import { diagnoseConfig } from "./checks/diagnose-config.ts"
import { parseDoctorOutput } from "./checks/parse-doctor-output.ts"
import { getChannelAccountConfig } from "./config/read-account.ts"
import { findMessenger } from "./messengers/index.ts"

const unclear =
  "Doctor output could not be confidently interpreted; falling back to local channel config checks."

/** Checks the stored configuration of a channel. Never rejects: errors are part of the result. */
export async function validateChannelConfig(channelType: string): Promise<ChannelCheck> {
  const channelId = toGatewayChannelId(channelType)
  if (!existsSync(getBrantlixEntryScript()))
    return checkResult(["Brantlix not found. Please ensure Brantlix is installed."])
  try {
    const found = parseDoctorOutput(await diagnoseConfig(), channelId)
    if (!found)
      logger.warn("Doctor output parsing fell back to local channel checks", { channelType, hint: unclear })
    const { errors, warnings } = found ?? { errors: [], warnings: [unclear] }
    const local = await checkStored(channelId)
    return checkResult([...errors, ...local.errors], [...warnings, ...local.warnings])
  } catch (error) {
    const message = messageOf(error)
    if (/Unrecognized key|invalid config/.test(message)) return checkResult([message])
    logger.warn("Doctor command failed:", message)
    return checkResult(channelIn(await readGatewayConfig(), channelId) ? [] : [notConfigured(channelId)])
  }
}

const notConfigured = (channelId: string) => `Channel ${channelId} is not configured`

const channelIn = ({ channels }: JsonObject, channelId: string) => fieldsOf(channels)[channelId]

async function checkStored(channelId: string) {
  const channel = fieldsOf(channelIn(await readGatewayConfig(), channelId))
  const account = await getChannelAccountConfig(channelId, defaultAccountIn(channel))
  if (!account) return { errors: [notConfigured(channelId)], warnings: [] }
  return {
    errors: findMessenger(channelId).findGaps?.(account) ?? [],
    warnings: channel.enabled === false ? [`Channel ${channelId} is disabled`] : [],
  }
}
