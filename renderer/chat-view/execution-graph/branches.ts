import { toolArguments } from "../../chat-state/files/tool-arguments.ts"
import { type ExecutionStep, topStep } from "./steps.ts"

const agentNames = /\b(?:coder|reviewer|project-manager|manager|planner|researcher|worker|subagent)\b/i
const delegations = ["spawn", "subagent", "delegate", "parallel"]

/** Nests the steps of a delegated agent below the step that started it. */
export function groupStepBranches(steps: readonly ExecutionStep[]): ExecutionStep[] {
  const result: ExecutionStep[] = []
  let branch: string | undefined
  const atTop = (step: ExecutionStep) => result.push({ ...step, depth: 1, parentId: topStep })
  const inBranch = (step: ExecutionStep) =>
    branch ? result.push({ ...step, depth: 3, parentId: branch }) : atTop(step)

  for (const step of steps) {
    const label = step.label.toLowerCase()
    if (step.kind === "system") {
      atTop(step)
      branch = undefined
    } else if (label.includes("sessions_spawn")) {
      const name = branchName(step.detail)
      atTop(step)
      branch = `${step.id}:branch`
      result.push({
        id: branch,
        label: `${name} run`,
        status: step.status,
        kind: "system",
        detail: `Spawned branch for ${name}`,
        depth: 2,
        parentId: step.id,
      })
    } else if (label.includes("sessions_yield")) {
      inBranch(step)
      branch = undefined
    } else if (step.kind === "tool" && delegations.some(word => label.includes(word))) {
      atTop(step)
      branch = step.id
    } else inBranch(step)
  }
  return result
}

function branchName(detail = ""): string {
  const { agentId, message } = toolArguments(detail)
  if (typeof agentId === "string" && agentId.trim()) return agentId.trim()
  return agentNames.exec(typeof message === "string" ? message : detail)?.[0] ?? "subagent"
}
