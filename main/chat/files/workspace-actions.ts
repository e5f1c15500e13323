import { shell } from "#shell"
import type { FileFailure, FileStatus } from "../../../common/host/files.ts"
import type { HostService } from "../../../common/host-api.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { fileTypeOf } from "../mime-types.ts"
import type { OpenWithService } from "../open-with/index.ts"
import { fileStatus } from "./file-status.ts"
import { isHandlerId, listOpenHandlers } from "./open-handlers.ts"
import { readBinary, readText } from "./read-limited.ts"
import { resolveWorkspaceContext } from "./workspace-context.ts"
import { type WorkspaceErrorCode, workspaceFailure } from "./workspace-failure.ts"
import { openWorkspaceFile, resolveWorkspaceFile } from "./workspace-sandbox.ts"

type WorkspaceActions = Pick<
  HostService<"files">,
  | "resolveWorkspaceContext"
  | "readWorkspaceText"
  | "readWorkspaceBinary"
  | "statWorkspaceFile"
  | "listWorkspaceOpenHandlers"
  | "openWorkspaceWith"
  | "revealWorkspaceFile"
>

const readErrors: WorkspaceErrorCode[] = ["outsideSandbox", "notFound", "notDirectory"]
const openErrors: WorkspaceErrorCode[] = ["outsideSandbox", "notFound", "notFile"]

/** Actions on the files of a chat's folder. The page can only read them, the chat's agent changes them. */
export function createWorkspaceActions(openWith: OpenWithService): WorkspaceActions {
  return {
    resolveWorkspaceContext,

    readWorkspaceText: ref => withFile(ref, ({ handle, facts }) => readText(handle, facts)),
    readWorkspaceBinary: ref => withFile(ref, ({ handle, facts }) => readBinary(handle, facts, ref.maxBytes)),

    statWorkspaceFile: ref =>
      orFailure(readErrors, async (): Promise<FileStatus> => {
        const { handle, stat } = await openWorkspaceFile(ref)
        await handle.close()
        return fileStatus(stat, true)
      }),

    listWorkspaceOpenHandlers: ref =>
      orFailure(openErrors, async () => listOpenHandlers(openWith, await resolveWorkspaceFile(ref))),

    openWorkspaceWith: payload =>
      orFailure(openErrors, async () => {
        const { ref, handlerId } = isPlainObject(payload) ? payload : {}
        const path = await resolveWorkspaceFile(ref)
        if (!isHandlerId(handlerId)) return { ok: false, error: "operationFailed" }
        if (openWith.platform === "linux") return { ok: false, error: "unsupportedPlatform" }
        await openWith.open(path, handlerId, () => resolveWorkspaceFile(ref))
        return { ok: true }
      }),

    revealWorkspaceFile: ref =>
      orFailure(openErrors, async () => {
        shell.showItemInFolder(await resolveWorkspaceFile(ref))
        return { ok: true }
      }),
  }
}

type OpenedFile = {
  handle: Awaited<ReturnType<typeof openWorkspaceFile>>["handle"]
  facts: Parameters<typeof readText>[1]
}

function withFile<T>(ref: unknown, read: (file: OpenedFile) => Promise<T>): Promise<T | FileFailure> {
  return orFailure(readErrors, async () => {
    const { target, handle, stat } = await openWorkspaceFile(ref)
    try {
      if (!stat.isFile()) return { ok: false, error: "notFound" }
      return await read({ handle, facts: { size: stat.size, mimeType: fileTypeOf(target), readOnly: true } })
    } finally {
      await handle.close()
    }
  })
}

async function orFailure<T>(
  reportedCodes: WorkspaceErrorCode[],
  action: () => Promise<T | FileFailure>,
): Promise<T | FileFailure> {
  try {
    return await action()
  } catch (error) {
    return workspaceFailure(error, reportedCodes)
  }
}
