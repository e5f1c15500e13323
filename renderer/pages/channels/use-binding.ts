import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { ChannelAccountView } from "../../../common/channel-accounts.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { getChannelDisplayName } from "./channel-names.ts"
import { useChannelsView } from "./view/view-store.ts"

/** Returns the agent that answers an account, or "" for none, and a function that binds another one. */
export function useBinding(
  channelType: string,
  { accountId, agentId }: ChannelAccountView,
): [agentId: string, bind: (agentId: string) => void] {
  const { t } = useTranslation("channels")
  // An optimistic update. It is an object, so that its identity shows whether a later choice has replaced it.
  const [chosen, setChosen] = useState<{ agentId: string }>()

  const bind = async (newAgentId: string) => {
    const choice = { agentId: newAgentId }
    setChosen(choice)
    try {
      const account = { channelType, accountId }
      if (newAgentId) await hostApi.channels.saveBinding({ ...account, agentId: newAgentId })
      else await hostApi.channels.deleteBinding(account)
      const { removeChannelSession, upsertChannelSession } = useChatStore.getState()
      removeChannelSession(account)
      if (newAgentId) {
        const channelName = getChannelDisplayName(channelType)
        upsertChannelSession({ ...account, agentId: newAgentId, channelName })
      }
      toast.success(t("toast.bindingUpdated"))
      await useChannelsView.getState().load()
    } catch (error) {
      toast.error(t("toast.configFailed", { error: errorMessage(error) }))
    }
    setChosen(now => (now === choice ? undefined : now))
  }
  return [chosen?.agentId ?? agentId?.toLowerCase() ?? "", bind]
}
