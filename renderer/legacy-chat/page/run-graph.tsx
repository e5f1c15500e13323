/*
 * Draws the steps of a run as a graph that opens and folds by itself until an override exists for
 * the turn.
 */
import { useCurrentAgentName } from "../../chat-view/current-agent.ts"
import { ExecutionGraph } from "../../chat-view/execution-graph/execution-graph.tsx"
import { useExpandedOverride } from "../../chat-view/expanded-state.ts"
import { showFile } from "../../files/show-file.ts"
import type { RunGroup } from "../conversation/run-group.ts"

/** The steps that led to a reply. They fold when the reply is complete. */
export function RunGraph({ turnKey, group }: { turnKey: string; group: RunGroup }) {
  const agentLabel = useCurrentAgentName()
  const [override, setOpen] = useExpandedOverride(turnKey)
  // All three conditions must hold. An empty streaming text still counts as streaming, because the
  // test is for null. The override wins through `??`, so a stored false keeps the graph folded
  // even while the run is active.
  const isFinished = group.streamingReplyText === null && !group.isActive && group.reply !== null
  return (
    <ExecutionGraph
      agentLabel={agentLabel}
      steps={group.steps}
      active={group.isActive}
      suppressThinking={group.suppressThinking}
      runtimeState={group.run}
      expanded={override ?? !isFinished}
      onExpandedChange={setOpen}
      onOpenEvidence={showFile}
    />
  )
}
