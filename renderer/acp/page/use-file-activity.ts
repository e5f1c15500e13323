import { useAcpSessionStore } from "../session/use-acp-session-store.ts"
import { buildAcpFileActivity, noFileActivity } from "../timeline/file-activity/build-file-activity.ts"
import type { AcpFileActivity } from "../timeline/file-activity/types.ts"
import { realPath } from "./real-paths.ts"
import type { ChatPage } from "./use-chat-page.ts"

/** Returns the files that the agent changed in the shown chat. It is the same object until there is another change. */
export function useFileActivity(page: ChatPage): AcpFileActivity {
  const { sessionKey, workspacePath, executionCwd, workspaceStatus } = page
  return useAcpSessionStore(({ activeSessionKey, timeline }) =>
    workspaceStatus === "available" && activeSessionKey === sessionKey && timeline.sessionId === sessionKey
      ? buildAcpFileActivity({
          timeline,
          workspaceRoot: realPath(workspacePath),
          workspaceRootAlias: workspacePath,
          executionCwd: realPath(executionCwd),
        })
      : noFileActivity,
  )
}
