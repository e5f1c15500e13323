import type { HostService } from "../../../common/host-api.ts"
import { resolveWorkspaceContext } from "./workspace-context.ts"

export function createFilesHostService(): Partial<HostService<"files">> {
  return { resolveWorkspaceContext }
}
