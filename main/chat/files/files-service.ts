import type { HostService } from "../../../common/host-api.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { createStagingActions } from "../attachments/stage-files.ts"
import type { AttachmentAccess, StagedAttachments } from "../attachments/types.ts"
import type { OpenWithService } from "../open-with/index.ts"
import { createPathActions } from "./path-actions.ts"
import { writableRoots } from "./path-gate.ts"
import { createWorkspaceActions } from "./workspace-actions.ts"

interface FilesParts {
  chat: {
    stagedAttachments: StagedAttachments
    attachmentAccess: AttachmentAccess
    openWith: OpenWithService
  }
}

/** The actions with which the page accesses files. */
export function createFilesHostService({ chat }: FilesParts): HostService<"files"> {
  const paths = createPathActions({ writableRoots, noPath: "Invalid file path" })
  return {
    ...createStagingActions(chat.stagedAttachments),
    ...createWorkspaceActions(chat.openWith),
    ...chat.attachmentAccess,
    readText: payload => paths.readText(pathIn(payload)),
    readBinary: payload => paths.readBinary(pathIn(payload), payload?.opts),
    writeText: payload => paths.writeText(pathIn(payload), payload?.content),
    stat: payload => paths.stat(pathIn(payload)),
    listDir: payload => paths.listDir(pathIn(payload)),
    listTree: payload => paths.listTree(pathIn(payload), payload?.opts),
  }
}

/** Some callers pass only the path. */
const pathIn = (payload: unknown) => (isPlainObject(payload) ? payload.path : payload)
