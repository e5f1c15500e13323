import { defaultAccountId, toChannelType, toGatewayChannelId } from "../../../common/channel-types.ts"
import type { HostService } from "../../../common/host-api.ts"
import { fieldsOf } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { requiredText, trimmedText } from "../../core/text-of.ts"
import { listConfiguredChannels } from "../../gateway/config/channel-lists.ts"
import { readGatewayConfig, updateGatewayConfig } from "../../gateway/config/gateway-config.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import { assignChannelAccountToAgent, clearChannelBinding } from "../agents/assign-channels.ts"
import { narrowChannelBinding } from "../agents/narrow-binding.ts"
import { buildChannelAccountsView } from "./accounts-view.ts"
import { scheduleChannelApply, scheduleChannelRestart } from "./apply-change.ts"
import { validateChannelConfig } from "./check-config.ts"
import { validateChannelCredentials } from "./check-credentials.ts"
import { deleteChannelAccountConfig, deleteChannelConfig } from "./config/delete-channel.ts"
import { getChannelFormValues } from "./config/read-account.ts"
import { setChannelDefaultAccount, setChannelEnabled } from "./config/switch-channel.ts"
import { ensureChannelPlugin } from "./ensure-plugin.ts"
import { requestedAccount, validateChannelAccountId } from "./requested-account.ts"
import { saveForm } from "./save-form.ts"
import { listDeliveryTargets } from "./targets/index.ts"

type Gateway = Pick<
  GatewayManager,
  "debouncedReload" | "debouncedRestart" | "getDiagnostics" | "getStatus" | "rpc"
>

const done = { success: true } as const

/** Creates the page's actions for channels, except for logins, which continue after their request. */
export function createChannelsHostService(
  gateway: Gateway,
): Omit<HostService<"channels">, "startLogin" | "cancelLogin"> {
  return {
    async configured() {
      const channels = listConfiguredChannels(await readGatewayConfig())
      return { ...done, channels: [...new Set(channels.map(toChannelType))] }
    },

    async accounts({ mode, configOnly, probe } = {}) {
      const skipRuntime = mode === "config" || configOnly === true
      const isProbe = !skipRuntime && probe === true
      const shownMode = skipRuntime ? "config" : "runtime"
      logger.info(`[channels.accounts] request mode=${shownMode} probe=${Number(isProbe)}`)
      const view = await buildChannelAccountsView(
        { gatewayManager: gateway },
        { probe: isProbe, skipRuntime },
      )
      return { ...done, ...view }
    },

    async targets(payload) {
      const account = requestedAccount(payload)
      const targets = await listDeliveryTargets({ ...account, query: trimmedText(payload.query) })
      return { ...done, ...account, targets }
    },

    async formValues(payload) {
      const { channelType, accountId } = requestedAccount(payload)
      return { ...done, values: await getChannelFormValues(channelType, accountId) }
    },

    async saveConfig(payload) {
      const account = requestedAccount(payload)
      await validateChannelAccountId(account)
      ensureChannelPlugin(account.channelType)
      const agentId = trimmedText(payload.agentId)
      const hasChanged = await saveForm({ ...account, agentId }, fieldsOf(payload.config))
      scheduleChannelApply(gateway, account.channelType)
      return hasChanged ? done : { ...done, noChange: true }
    },

    async deleteConfig(payload) {
      const { channelType, accountId } = requestedAccount(payload)
      if (accountId) {
        await deleteChannelAccountConfig(channelType, accountId)
        scheduleChannelApply(gateway, channelType)
      } else {
        await deleteChannelConfig(channelType)
        scheduleChannelRestart(gateway)
      }
      return done
    },

    async setDefaultAccount(payload) {
      const account = requestedAccount(payload)
      await validateChannelAccountId(account)
      await setChannelDefaultAccount(account.channelType, requiredText("accountId", account.accountId))
      scheduleChannelApply(gateway, account.channelType)
      return done
    },

    async setEnabled(payload) {
      const { channelType } = requestedAccount(payload)
      await setChannelEnabled(channelType, payload.enabled === true)
      scheduleChannelRestart(gateway)
      return done
    },

    async validateCredentials(payload) {
      const { channelType } = requestedAccount(payload)
      return { ...done, ...(await validateChannelCredentials(channelType, fieldsOf(payload.config))) }
    },

    async validateConfig(payload) {
      return { ...done, ...(await validateChannelConfig(requestedAccount(payload).channelType)) }
    },

    async bindingSave(payload) {
      const account = requestedAccount(payload)
      const { channelType } = account
      const accountId = requiredText("accountId", account.accountId)
      await validateChannelAccountId(account)
      const channelId = toGatewayChannelId(channelType)
      await assignChannelAccountToAgent(requiredText("agentId", payload.agentId), channelId, accountId)
      if (accountId !== defaultAccountId) await narrowBinding(channelId)
      scheduleChannelApply(gateway, channelType)
      return done
    },

    async bindingDelete(payload) {
      const account = requestedAccount(payload)
      const { channelType, accountId } = account
      await validateChannelAccountId(account)
      const channelId = toGatewayChannelId(channelType)
      // Otherwise the binding of the whole channel would still apply to the account.
      if (accountId) await narrowBinding(channelId)
      await clearChannelBinding(channelId, accountId)
      scheduleChannelApply(gateway, channelType)
      return done
    },
  }
}

const narrowBinding = (channelId: string) =>
  updateGatewayConfig(config => narrowChannelBinding(config, channelId))
