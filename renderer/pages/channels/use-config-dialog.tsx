import { type ReactNode, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { ChannelAccountView, ChannelView } from "../../../common/channel-accounts.ts"
import { isWeChatChannel } from "../../../common/channel-types.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { type ChannelType, isKnownChannel } from "./catalog.ts"
import { getChannelDisplayName } from "./channel-names.ts"
import type { ChannelForm } from "./dialog/channel-form.ts"
import { ChannelConfigDialog } from "./dialog/config-dialog.tsx"
import { useChannelsStore } from "./store/channels-store.ts"
import { pollConnections } from "./view/poll-connections.ts"
import { useChannelsView } from "./view/view-store.ts"

interface ConfigDialog {
  /** Opens the dialog for a messenger's first account. */
  connect: (channelType: ChannelType) => void
  add: (channel: ChannelView) => void
  edit: (channel: ChannelView, account: ChannelAccountView) => void
  dialog: ReactNode
}

/** The dialog that adds and changes accounts, and the functions that open it. */
export function useConfigDialog(focusOn: (channelType: string) => void): ConfigDialog {
  const { t } = useTranslation("channels")
  // `opening` is the dialog's key: each opening mounts a new dialog, which starts with the account's current values.
  const [shown, setShown] = useState<{ opening: number; isOpen: boolean; form: ChannelForm }>()
  const show = (form: ChannelForm) =>
    setShown(last => ({ opening: (last?.opening ?? 0) + 1, isOpen: true, form }))
  const currentAgent = () => useChatStore.getState().currentAgentId

  const afterSave = async ({ channelType, agentId }: ChannelForm, accountId?: string) => {
    useChannelsStore.getState().fetchChannels()
    if (accountId && agentId) {
      const channelName = getChannelDisplayName(channelType)
      useChatStore.getState().upsertChannelSession({ agentId, channelType, accountId, channelName })
    }
    pollConnections()
    await useChannelsView.getState().load({ probe: true })
    if (document.activeElement === document.body) focusOn(channelType)
    if (useChannelsView.getState().error) toast.warning(t("toast.savedButRefreshFailed"))
  }

  return {
    connect: channelType => show({ channelType, agentId: currentAgent() }),
    add: ({ channelType, accounts }) => {
      if (!isKnownChannel(channelType)) return
      const existingAccountIds = accounts.map(({ accountId }) => accountId)
      const form = { channelType, agentId: currentAgent(), existingAccountIds }
      // WeChat assigns the account's id.
      if (isWeChatChannel(channelType)) show(form)
      else show({ ...form, accountId: suggestId(channelType, existingAccountIds), allowEditAccountId: true })
    },
    edit: async ({ channelType }, { accountId, agentId }) => {
      if (!isKnownChannel(channelType)) return
      try {
        const { values = {} } = await hostApi.channels.formValues(channelType, accountId)
        // The account keeps its own agent, whatever chat is open.
        show({ channelType, accountId, agentId, initialConfigValues: values })
      } catch (error) {
        toast.error(t("toast.configFailed", { error: errorMessage(error) }))
      }
    },
    dialog: shown && (
      <ChannelConfigDialog
        key={shown.opening}
        open={shown.isOpen}
        form={shown.form}
        onClose={() => setShown(now => (now === shown ? { ...shown, isOpen: false } : now))}
        onChannelSaved={accountId => afterSave(shown.form, accountId)}
      />
    ),
  }
}

function suggestId(channelType: string, taken: readonly string[]): string {
  const id = `${channelType}-${crypto.randomUUID().slice(0, 8)}`
  return taken.includes(id) ? suggestId(channelType, taken) : id
}
