import { currentConfig } from "../../config/config.ts"
import { configuredAccounts } from "./account-settings.ts"
import { channelName } from "./channel-list.ts"
import { deliver, type Recipient } from "./deliver.ts"

/** Sends a task's report. If its messenger is no longer configured, the error says what to do. */
export async function deliverReport(recipient: Recipient, text: string) {
  try {
    await deliver(recipient, text)
  } catch (error) {
    const { channelId } = recipient
    if (configuredAccounts(currentConfig()).some(account => account.channelId === channelId)) throw error
    throw new Error(`${channelName(channelId)} is no longer connected. Choose another channel for this task.`)
  }
}
