import { useEffect, useRef, useState } from "react"
import { hostApi } from "../host/host-api.ts"
import { isDefaultWorkspace, normalizeWorkspacePath } from "../workspace.ts"
import { type AvailabilityMap, createWorkspaceChecks } from "./workspace-checks.ts"

/** Throws when the question could not be asked. */
export async function isWorkspaceAvailable(path: string): Promise<boolean> {
  const answer = await hostApi.files.resolveWorkspaceContext({ workspaceRoot: path, executionCwd: path })
  return answer.ok
}

/** Which of the workspaces' folders can be reached: looked up when the list changes and when the window is back. */
export function useWorkspaceAvailability(paths: readonly string[]): AvailabilityMap {
  const [statuses, setStatuses] = useState<AvailabilityMap>({})
  const checks = useRef<ReturnType<typeof createWorkspaceChecks>>(null)
  checks.current ??= createWorkspaceChecks(isWorkspaceAvailable, setStatuses)

  const checked = paths.map(normalizeWorkspacePath).filter(path => path && !isDefaultWorkspace(path))
  const list = JSON.stringify([...new Set(checked)].sort())
  useEffect(() => {
    const { start, end } = checks.current!
    const check = () => start(JSON.parse(list))
    check()
    addEventListener("focus", check)
    return () => {
      removeEventListener("focus", check)
      end()
    }
  }, [list])
  return statuses
}
