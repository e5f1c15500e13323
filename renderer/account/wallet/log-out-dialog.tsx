/*
 * Asks for confirmation, then clears the saved account and reports the result in a toast. A
 * failure is thrown to the dialog, which hands it to onError.
 */
import { toast } from "sonner"
import { errorMessage } from "../../core/errors.ts"
import { ConfirmDialog } from "../../ui/confirm-dialog.tsx"
import { usePlatformApiKeyStore } from "../api-key-store.ts"
import { inChinese } from "../in-chinese.tsx"

export function LogOutDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const logOut = async () => {
    const isSignedOut = await usePlatformApiKeyStore.getState().clear()
    // The result only tells that signing out failed, so the reason is read from the store after
    // the call. Throwing also skips onClose, which leaves the dialog open for another try.
    if (!isSignedOut) throw new Error(usePlatformApiKeyStore.getState().error ?? "")
    toast.success(inChinese("已退出登录"))
    onClose()
  }
  return (
    <ConfirmDialog
      open={open}
      lang="zh"
      variant="destructive"
      title="退出登录"
      message="退出后将清除登录授权，需要重新登录才能继续使用。是否确认退出？"
      confirmLabel="确认退出"
      cancelLabel="取消"
      onConfirm={logOut}
      onCancel={onClose}
      onError={error => toast.error(errorMessage(error))}
    />
  )
}
