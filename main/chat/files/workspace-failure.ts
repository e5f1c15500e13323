import type { FileFailure } from "../../../common/host/files.ts"

const codes = ["outsideSandbox", "notFound", "notDirectory", "notFile"] as const
export type WorkspaceErrorCode = (typeof codes)[number]

const systemCodes: Record<string, WorkspaceErrorCode> = {
  ENOENT: "notFound",
  ENOTDIR: "notDirectory",
  ELOOP: "outsideSandbox",
}

/** What the actions on workspace files throw among themselves. */
export class WorkspaceError extends Error {
  readonly code: WorkspaceErrorCode

  constructor(code: WorkspaceErrorCode, options?: ErrorOptions) {
    super(code, options)
    this.code = code
  }
}

/** The page is told no more than a code: what lies outside a workspace is not its business. */
export function workspaceFailure(error: unknown, told: readonly WorkspaceErrorCode[] = codes): FileFailure {
  const thrown = (error as { code?: string } | undefined)?.code ?? ""
  const code = error instanceof WorkspaceError ? error.code : systemCodes[thrown]
  return { ok: false, error: code && told.includes(code) ? code : "operationFailed" }
}
