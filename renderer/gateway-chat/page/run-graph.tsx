import { create } from "zustand"
import { useChatStore } from "../../chat-state/store.ts"
import { ExecutionGraph } from "../../chat-view/execution-graph/execution-graph.tsx"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { openEvidence } from "./open-file.ts"
import type { RunGroup } from "./run-group.ts"

/** Whether the user wants a turn's steps open. Rows leave the page when they are scrolled away. */
const openWishes = create<Record<string, boolean>>()(() => ({}))

/** The way that the agent went to its answer. When the answer is there, it folds. */
export function RunGraph({ turnKey, group }: { turnKey: string; group: RunGroup }) {
  const agentId = useChatStore(chat => chat.currentAgentId)
  const agentLabel = useAgentsStore(({ agents }) => agents.find(({ id }) => id === agentId)?.name || agentId)
  const wish = openWishes(wishes => wishes[turnKey])
  const isFinished = group.streamingReplyText === null && !group.isActive && group.reply !== null
  return (
    <ExecutionGraph
      agentLabel={agentLabel}
      steps={group.steps}
      active={group.isActive}
      suppressThinking={group.suppressThinking}
      runtimeState={group.run}
      expanded={wish ?? !isFinished}
      onExpandedChange={open => openWishes.setState({ [turnKey]: open })}
      onOpenEvidence={openEvidence}
    />
  )
}
