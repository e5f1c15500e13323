import i18next from "i18next"
import { type Ref, type RefObject, useMemo } from "react"
import { toast } from "sonner"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { focusComposer } from "../../chat-view/composer/composer-focus.ts"
import { useCurrentAgentName } from "../../chat-view/current-agent.ts"
import { findAdmission, findRun } from "../../chat-view/runs.ts"
import type { RowsHandle } from "../../chat-view/transcript/virtual-rows.tsx"
import { showFile } from "../../files/show-file.ts"
import { useAcpSessionStore } from "../session/use-acp-session-store.ts"
import { tryAcceptAnswer } from "../transcript/double-click-guard.ts"
import { AcpTranscript } from "../transcript/transcript.tsx"
import { realPath } from "./real-paths.ts"
import { dismissFromPage, retryFromPage } from "./retry-prompt.ts"
import type { ChatPage } from "./use-chat-page.ts"
import { useFileActivity } from "./use-file-activity.ts"

interface ChatTranscriptProps {
  page: ChatPage
  scrollRef: RefObject<HTMLElement | null>
  startMargin: number
  ref: Ref<RowsHandle>
}

/** The part of the page that re-renders while a reply streams in. */
export function AcpChatTranscript({ page, ...place }: ChatTranscriptProps) {
  const { sessionKey, workspacePath, workspaceStatus } = page
  const { timeline, turnTimingsByUserMessageId, promptDeliveries, recovery } = useAcpSessionStore()
  const runs = useChatStore(chat => chat.runtimeRuns)
  const admissions = useChatStore(chat => chat.admissions)
  const agentLabel = useCurrentAgentName()
  const run = useMemo(() => findRun(runs, sessionKey, recovery?.runId), [runs, sessionKey, recovery?.runId])
  const admission = useMemo(() => findAdmission(admissions, sessionKey), [admissions, sessionKey])
  const fileActivity = useFileActivity(page)
  const workspaceRoot = workspaceStatus === "available" ? realPath(workspacePath) : undefined
  const canSend = workspaceStatus !== "unavailable"
  const actions = useMemo(
    () => ({
      agentLabel,
      workspaceRoot,
      onRetryPrompt: canSend ? retryFromPage : undefined,
      onDismissPrompt: dismissFromPage,
      onContinueRun: canSend ? onContinueRun : undefined,
      onPermissionSelect,
      onOpenEvidence: showFile,
    }),
    [agentLabel, workspaceRoot, canSend],
  )
  return (
    <AcpTranscript
      {...place}
      snapshot={timeline}
      turnTimingsByUserMessageId={turnTimingsByUserMessageId}
      promptDeliveries={promptDeliveries}
      recovery={recovery}
      runtimeState={run}
      admission={admission}
      fileActivity={fileActivity}
      actions={actions}
    />
  )
}

/** Sends the user's answer. The composer gets the focus, which would be lost with the pressed button. */
function onPermissionSelect(requestId: string, optionId: string, shownAt: number): void {
  focusComposer()
  if (!tryAcceptAnswer(shownAt)) {
    toast.info(i18next.t("chat:acp.notAnsweredYet"), { id: "not-answered-yet" })
    return
  }
  useAcpSessionStore
    .getState()
    .respondPermission(requestId, optionId)
    .catch(error => console.error("A permission question could not be answered:", error))
}

function onContinueRun(): void {
  focusComposer()
  useAcpSessionStore.getState().continueRun()
}
