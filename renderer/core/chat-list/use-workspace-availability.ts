import { useEffect, useRef, useState } from "react"
import { hostApi } from "../host/host-api.ts"
import { isDefaultWorkspace, normalizeWorkspacePath } from "../workspace.ts"
import { type AvailabilityMap, createWorkspaceChecks } from "./workspace-checks.ts"

/** Throws if the check itself fails. */
export async function isWorkspaceAvailable(path: string): Promise<boolean> {
  const response = await hostApi.files.resolveWorkspaceContext({ workspaceRoot: path, executionCwd: path })
  return response.ok
}

/** Returns which workspaces' folders can be reached. Checks them when the list changes or the window gets the focus. */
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
