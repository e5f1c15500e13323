import { isPathInside } from "../../core/files/is-path-inside.ts"
import { realDirectory } from "../files/real-directory.ts"

/** The page's permission to access files for a loaded session. The folders are real paths. */
export interface AccessGrant {
  sessionKey: string
  generation: number
  workspaceRoot: string
  /** The workspace root or a folder below it. */
  executionCwd: string
  /** Set if the folders are missing. The chat can then only be read, and only sent files can be opened. */
  withoutFolder?: boolean
}

const copy = (grant: AccessGrant | null) => grant && { ...grant }

/** Holds the only grant of the application, which belongs to the shown chat. */
export class AcpSessionAccessRegistry {
  #activeGrant: AccessGrant | null = null

  /** Checks the folders. The grant applies once it is committed. */
  async prepareGrant(request: AccessGrant): Promise<AccessGrant> {
    const workspaceRoot = await realDirectory(request.workspaceRoot, "ACP workspace root")
    const executionCwd = await realDirectory(request.executionCwd, "ACP execution cwd")
    if (!isPathInside(executionCwd, workspaceRoot)) {
      throw new Error("ACP execution cwd must be inside the workspace root")
    }
    return { ...request, workspaceRoot, executionCwd }
  }

  snapshot(): AccessGrant | null {
    return copy(this.#activeGrant)
  }

  commitGrant(grant: AccessGrant): void {
    this.#activeGrant = copy(grant)
  }

  restore(snapshot: AccessGrant | null): void {
    this.#activeGrant = copy(snapshot)
  }

  get(sessionKey: string, generation: number): AccessGrant | null {
    const grant = this.#activeGrant
    return grant?.sessionKey === sessionKey && grant.generation === generation ? copy(grant) : null
  }
}
