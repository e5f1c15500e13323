import type { FileFailure } from "../../../common/host/files.ts"

const codes = ["outsideSandbox", "notFound", "notDirectory", "notFile"] as const
export type WorkspaceErrorCode = (typeof codes)[number]

const systemCodes: Record<string, WorkspaceErrorCode> = {
  ENOENT: "notFound",
  ENOTDIR: "notDirectory",
  ELOOP: "outsideSandbox",
}

/** The error that the actions on workspace files throw internally. */
export class WorkspaceError extends Error {
  readonly code: WorkspaceErrorCode

  constructor(code: WorkspaceErrorCode, options?: ErrorOptions) {
    super(code, options)
    this.code = code
  }
}

/** Returns only a code, since the page must not learn what exists outside a workspace. */
export function workspaceFailure(
  error: unknown,
  reportedCodes: readonly WorkspaceErrorCode[] = codes,
): FileFailure {
  const thrown = (error as { code?: string } | undefined)?.code ?? ""
  const code = error instanceof WorkspaceError ? error.code : systemCodes[thrown]
  return { ok: false, error: code && reportedCodes.includes(code) ? code : "operationFailed" }
}
