import i18next from "i18next"
import { toast } from "sonner"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { goTo } from "../go-to.ts"
import { useSettingsStore } from "../stores/settings.ts"
import { sessionKeysInWorkspace } from "./grouping.ts"
import { isWorkspaceAvailable } from "./use-workspace-availability.ts"

/**
 * Deletes the chats of a workspace whose folder is gone. If none is left, removes the workspace from the settings.
 * Returns whether any chat was deleted.
 */
export async function deleteUnavailableWorkspace(path: string): Promise<boolean> {
  try {
    if (await isWorkspaceAvailable(path)) return false
  } catch {
    toast.error(i18next.t("chat:sessionList.deleteWorkspaceAvailabilityCheckFailed"))
    return false
  }
  // Reads the chats again each time, since they can come and go while the main process works.
  const keysNow = () =>
    sessionKeysInWorkspace(
      useChatStore.getState().sessions,
      path,
      useSettingsStore.getState().chatWorkspacePath,
    )
  const keys = keysNow()
  if (keys.length === 0) return false

  const { currentSessionKey, deleteSessions } = useChatStore.getState()
  const { deletedKeys, failedKeys } = await deleteSessions(keys)
  const left = Math.max(failedKeys.length, keysNow().length)
  if (left > 0) toast.error(i18next.t("chat:sessionList.deleteWorkspacePartialFailure", { count: left }))
  else await forgetWorkspace(path)
  if (deletedKeys.includes(currentSessionKey)) goTo("/")
  return deletedKeys.length > 0
}

const forgetWorkspace = (path: string) =>
  useSettingsStore
    .getState()
    .removeWorkspace(path)
    .catch(() => toast.error(i18next.t("chat:sessionList.deleteWorkspaceCleanupFailed")))
