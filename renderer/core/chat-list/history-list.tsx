import { useCallback, useMemo, useState } from "react"
import { findSession } from "../../chat-state/sessions/chat-list-entries.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { useAgentsStore } from "../stores/agents.ts"
import { DeleteSessionDialog } from "./delete-session-dialog.tsx"
import { DeleteWorkspaceDialog } from "./delete-workspace-dialog.tsx"
import type { HistoryActions, SessionToDelete, WorkspaceToDelete } from "./history-actions.ts"
import { followQuestions } from "./open-questions.ts"
import { useArrowKeys } from "./use-arrow-keys.ts"
import { useHistory } from "./use-history.ts"
import { useShownChat } from "./use-shown-chat.ts"
import { useWorkspaceAvailability } from "./use-workspace-availability.ts"
import { WorkspaceSessionGroup } from "./workspace-session-group.tsx"

followQuestions()

// The scroll bar's track serves as the right margin and is always there, so that nothing moves when the thumb appears.
const scrollBox =
  "h-full overflow-x-hidden overflow-y-scroll pb-4 pl-[9px] [mask-image:linear-gradient(to_top,transparent,black_16px)] not-hover:[&::-webkit-scrollbar-thumb]:bg-transparent"

/** The list of chats, by workspace and age. */
export function HistoryList() {
  const [renamingKey, setRenamingKey] = useState<string | null>(null)
  const hasVanished = useChatStore(chat => renamingKey !== null && !findSession(chat.sessions, renamingKey))
  if (hasVanished) setRenamingKey(null)
  const blocks = useHistory(renamingKey)
  const availability = useWorkspaceAvailability(blocks.map(block => block.path))
  const agents = useAgentsStore(store => store.agents)
  const agentNames = useMemo(() => Object.fromEntries(agents.map(({ id, name }) => [id, name])), [agents])
  const currentKey = useShownChat()

  const [closedWorkspaces, setClosedWorkspaces] = useState<Record<string, boolean>>({})
  const [openBuckets, setOpenBuckets] = useState({
    today: true,
    withinWeek: true,
    withinMonth: false,
    older: false,
  })
  const [session, askToDeleteSession] = useState<SessionToDelete | null>(null)
  const [workspace, askToDeleteWorkspace] = useState<WorkspaceToDelete | null>(null)
  const [actions] = useState<HistoryActions>({
    toggleWorkspace: path => setClosedWorkspaces(closed => ({ ...closed, [path]: !closed[path] })),
    toggleBucket: bucket => setOpenBuckets(open => ({ ...open, [bucket]: !open[bucket] })),
    rename: setRenamingKey,
    endRenaming: key => setRenamingKey(current => (current === key ? null : current)),
    askToDeleteSession,
    askToDeleteWorkspace,
  })
  const arrowKeys = useArrowKeys<HTMLDivElement>()

  return (
    <>
      {blocks.length > 0 && (
        <div {...arrowKeys} data-testid="session-history" className={scrollBox}>
          {blocks.map(block => (
            <WorkspaceSessionGroup
              key={block.path}
              block={block}
              open={!closedWorkspaces[block.path]}
              openBuckets={openBuckets}
              unavailable={availability[block.path] === "unavailable"}
              agentNames={agentNames}
              currentKey={currentKey}
              renamingKey={renamingKey}
              actions={actions}
            />
          ))}
        </div>
      )}
      <DeleteSessionDialog session={session} onClose={useCallback(() => askToDeleteSession(null), [])} />
      <DeleteWorkspaceDialog
        workspace={workspace}
        isBack={workspace !== null && availability[workspace.path] === "available"}
        onClose={useCallback(() => askToDeleteWorkspace(null), [])}
      />
    </>
  )
}
