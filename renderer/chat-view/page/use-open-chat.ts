import { useMemo } from "react"
import { useTranslation } from "react-i18next"
import { defaultWorkspacePath } from "../../../common/shared-settings.ts"
import { findSession } from "../../chat-state/sessions/chat-list-entries.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { useSettingsStore } from "../../core/stores/settings.ts"
import { isDefaultWorkspace, normalizeWorkspacePath, resolveChatCwd } from "../../core/workspace.ts"
import { workspaceLabel } from "../../core/workspace-label.ts"
import { useCurrentAgent } from "../current-agent.ts"

/** Returns the chat that the page shows, and the folder in which its agent works. */
export function useOpenChat() {
  const sessionKey = useChatStore(chat => chat.currentSessionKey)
  const session = useChatStore(chat => findSession(chat.sessions, chat.currentSessionKey))
  const chatPath = useSettingsStore(settings => settings.chatWorkspacePath)
  const { cwd: workspacePath, readOnly } = resolveChatCwd({
    session,
    defaultWorkspace: useOwnWorkspace(),
    globalWorkspace: isDefaultWorkspace(chatPath) ? null : chatPath,
  })
  return { sessionKey, session, workspacePath, readOnly }
}

/** Returns the folder in which the agent of the open chat works until the user chooses another. */
const useOwnWorkspace = () => normalizeWorkspacePath(useCurrentAgent()?.workspace) ?? defaultWorkspacePath

/** Returns the label of a chat's folder, the folders to choose from, and a function that selects one. */
export function useWorkspaceChoices(workspacePath: string) {
  const { t } = useTranslation("chat")
  const sessions = useChatStore(chat => chat.sessions)
  const recentPaths = useSettingsStore(settings => settings.recentWorkspacePaths)
  const chatPath = useSettingsStore(settings => settings.chatWorkspacePath)
  const ownLabels = useSettingsStore(settings => settings.workspaceLabels)
  const ownWorkspace = useOwnWorkspace()
  return useMemo(() => {
    const paths = knownWorkspaces([
      ...recentPaths,
      chatPath,
      ...sessions.map(session => session.workspacePath),
    ])
    const labelOf = (path: string) => workspaceLabel(path, t("workspace.defaultLabel"), ownLabels, paths)
    return {
      label: labelOf(workspacePath),
      options: [...new Set([ownWorkspace, ...paths])].map(path => ({ path, label: labelOf(path) })),
      // The setting applies to all agents. For the default path, each works in its own folder.
      select: (path: string) =>
        useSettingsStore.getState().setChatWorkspacePath(path === ownWorkspace ? defaultWorkspacePath : path),
    }
  }, [workspacePath, sessions, recentPaths, chatPath, ownLabels, ownWorkspace, t])
}

/** Returns each folder except the default one once, even if its paths differ in upper case or slashes. */
function knownWorkspaces(values: readonly unknown[]): string[] {
  const paths = new Map<string, string>()
  for (const value of values) {
    const path = normalizeWorkspacePath(value)
    const key = path?.replaceAll("\\", "/").toLowerCase()
    if (path && key && !isDefaultWorkspace(path) && !paths.has(key)) paths.set(key, path)
  }
  return [...paths.values()]
}
