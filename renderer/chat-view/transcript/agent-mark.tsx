import { Sparkles } from "lucide-react"
import { useCurrentAgentName } from "../current-agent.ts"
import { Speaker } from "./speaker.tsx"

/** The agent's icon beside the first thing that it says or does in a turn, which can be in the next row. */
export const AgentMark = ({ "data-testid": testId }: { "data-testid"?: string }) => (
  <>
    <Speaker name={useCurrentAgentName()} />
    <span
      aria-hidden
      data-testid={testId}
      className="absolute top-[21px] left-0 flex size-[25px] items-center justify-center rounded-lg border border-line bg-surface text-accent"
    >
      <Sparkles size={14} />
    </span>
  </>
)
