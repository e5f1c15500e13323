import { useEffect, useState } from "react"
import { isDefaultWorkspace } from "../../core/workspace.ts"
import { findFolder, isSameFolder } from "./real-paths.ts"

export type WorkspaceStatus = "checking" | "available" | "unavailable"

interface Check {
  sessionKey: string
  workspacePath: string
  executionCwd: string
  isAvailable: boolean
}

const pollIntervalMs = 2000

/** Returns whether the chat's folder exists. Polls a missing folder until it is back. */
export function useWorkspaceCheck(
  place: Omit<Check, "isAvailable">,
  isGatewayReady: boolean,
): WorkspaceStatus {
  const { sessionKey, workspacePath, executionCwd } = place
  const [last, setLast] = useState<Check | null>(null)
  const [pollCount, setPollCount] = useState(0)
  // The gateway creates its default folder on its first start.
  const mayBeMissing = !isGatewayReady && isDefaultWorkspace(workspacePath)

  // biome-ignore lint/correctness/useExhaustiveDependencies: `isGatewayReady` and `pollCount` repeat the search.
  useEffect(() => {
    if (!sessionKey || !workspacePath || mayBeMissing) return
    let isCurrent = true
    findFolder(workspacePath, executionCwd)
      .then(folder => {
        if (isCurrent) {
          setLast({ sessionKey, workspacePath, executionCwd, isAvailable: folder !== undefined })
        }
      })
      .catch(error => console.error("The chat's folder could not be looked up:", error))
    return () => {
      isCurrent = false
    }
  }, [sessionKey, workspacePath, executionCwd, mayBeMissing, isGatewayReady, pollCount])

  const isKnown =
    last?.sessionKey === sessionKey &&
    isSameFolder(last.workspacePath, workspacePath) &&
    isSameFolder(last.executionCwd, executionCwd)
  const status = !isKnown ? "checking" : last.isAvailable ? "available" : "unavailable"

  // biome-ignore lint/correctness/useExhaustiveDependencies: `last` starts the timer again after each response.
  useEffect(() => {
    if (status !== "unavailable") return
    const timer = setTimeout(() => setPollCount(count => count + 1), pollIntervalMs)
    return () => clearTimeout(timer)
  }, [status, last])
  return status
}
