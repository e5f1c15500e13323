import { type ReactNode, useState } from "react"
import { flushSync } from "react-dom"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { ChannelAccountView, ChannelView } from "../../../common/channel-accounts.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { ConfirmDialog } from "../../ui/confirm-dialog.tsx"
import { useChannelsView } from "./view/view-store.ts"

/**
 * Milliseconds. By then the gateway has applied the deletion. If it has to restart, `useStatusRefresh` follows that
 * anyway.
 */
const reloadDelayMs = 1200

interface Target {
  channel: ChannelView
  /** Undefined for the whole channel. */
  account?: ChannelAccountView
}

/** Returns a function that asks before it deletes an account or a whole channel, and the dialog that it opens. */
export function useDeletion(
  focusOn: (channelType: string) => void,
): [ask: (target: Target) => void, dialog: ReactNode] {
  const { t } = useTranslation(["channels", "common"])
  const [target, setTarget] = useState<Target>()

  const confirm = async ({ channel, account }: Target) => {
    const { channelType } = channel
    await hostApi.channels.deleteConfig(channelType, account?.accountId)
    const { remove, load } = useChannelsView.getState()
    remove(channelType, account?.accountId)
    for (const { accountId } of account ? [account] : channel.accounts) {
      useChatStore.getState().removeChannelSession({ channelType, accountId })
    }
    toast.success(t(account ? "toast.accountDeleted" : "toast.channelDeleted"))
    setTimeout(load, reloadDelayMs)
    flushSync(() => setTarget(undefined))
    focusOn(channelType)
  }
  return [
    setTarget,
    <ConfirmDialog
      key="dialog"
      open={target !== undefined}
      variant="destructive"
      title={t("common:actions.confirm")}
      message={t(target?.account ? "account.deleteConfirm" : "deleteConfirm")}
      confirmLabel={t("common:actions.delete")}
      cancelLabel={t("common:actions.cancel")}
      onConfirm={() => target && confirm(target)}
      onCancel={() => setTarget(undefined)}
      onError={error => {
        toast.error(t("toast.configFailed", { error: errorMessage(error) }))
        setTarget(undefined)
      }}
    />,
  ]
}
