import { basename } from "node:path"
import { shell } from "#shell"
import type { FileFailure, ResolvedAttachment } from "../../../common/host/files.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { getBrantlixConfigDir, getBrantlixStateDir } from "../../gateway/config/paths.ts"
import type { AcpSessionAccessRegistry } from "../acp/access-grants.ts"
import { openRealPath } from "../files/open-for-reading.ts"
import { isHandlerId, listOpenHandlers } from "../files/open-handlers.ts"
import { readBinary, readText } from "../files/read-limited.ts"
import type { OpenWithService } from "../open-with/index.ts"
import { AttachmentError, attachmentErrorCode } from "./attachment-error.ts"
import { attachmentNameFromUri, sanitizeDisplayName } from "./display-name.ts"
import { pinManagedMediaRoots } from "./media-roots.ts"
import { identityOf, openAttachment } from "./open-attachment.ts"
import { readOriginalPath } from "./original-paths.ts"
import { pathToOpen } from "./path-to-open.ts"
import { type ReferenceSources, requireGrant, resolveLocal, resolveReference } from "./resolve-reference.ts"
import type { AttachmentAccess, StagedAttachments } from "./types.ts"

interface AttachmentAccessParts {
  sessionAccessRegistry: AcpSessionAccessRegistry
  stagedAttachments: StagedAttachments
  openWith: OpenWithService
  stateDir?: string
  configDir?: string
}

/** Creates the actions with which the page reads and opens attachments. Each checks whether the page may do so. */
export function createAttachmentAccess({
  sessionAccessRegistry,
  stagedAttachments,
  openWith,
  stateDir = getBrantlixStateDir(),
  configDir = getBrantlixConfigDir(),
}: AttachmentAccessParts): AttachmentAccess {
  const mediaRoots = pinManagedMediaRoots([stateDir, configDir])
  const sources: ReferenceSources = { sessionAccessRegistry, stagedAttachments, stateDir, mediaRoots }
  // Pins the media folders now: whatever takes their place later isn't the gateway's.
  void mediaRoots()
  const pathFor = async (ref: unknown) => pathToOpen((await resolveLocal(sources, ref)).canonicalPath)

  return {
    resolveAttachment: payload => resolveAttachment(sources, payload),

    readAttachmentText: ref => withAttachment(sources, ref, readText),
    readAttachmentBinary: payload =>
      withAttachment(sources, payload?.ref, (file, facts) => readBinary(file, facts, payload.maxBytes)),

    openAttachment: ref => openAttachment(sources, ref),

    listAttachmentOpenHandlers: ref =>
      orFailure(async () => {
        const { canonicalPath } = await resolveLocal(sources, ref)
        const handlers = await listOpenHandlers(openWith, canonicalPath)
        requireGrant(sources, ref)
        return handlers
      }),

    openAttachmentWith: payload =>
      orFailure(async () => {
        const { ref, handlerId } = isPlainObject(payload) ? payload : {}
        const currentPath = () => pathFor(ref)
        const path = await currentPath()
        if (!isHandlerId(handlerId)) throw new AttachmentError("invalidReference")
        await openWith.open(path, handlerId, currentPath)
        return { ok: true }
      }),

    revealAttachment: ref =>
      orFailure(async () => {
        shell.showItemInFolder(await pathFor(ref))
        return { ok: true }
      }),
  }
}

async function resolveAttachment(sources: ReferenceSources, payload: unknown): Promise<ResolvedAttachment> {
  const request = isPlainObject(payload) ? payload : {}
  const ref = request.ref as Parameters<AttachmentAccess["readAttachmentText"]>[0]
  const nameFrom = (fallback: string) => sanitizeDisplayName(request.name, fallback)
  try {
    const found = await resolveReference(sources, ref, request)
    const { mimeType, size } = found
    if (found.kind === "remote") {
      const { normalizedUrl: url } = found
      const displayName = nameFrom(attachmentNameFromUri(ref.uri))
      const target = { kind: "remote" as const, ref, url }
      return { ok: true, identity: identityOf(url), displayName, mimeType, size, target }
    }
    const { canonicalPath, scope } = found
    const displayPath =
      scope === "staging"
        ? sources.stagedAttachments.getDisplayPath(ref.stagingId!)
        : await readOriginalPath(canonicalPath)
    return {
      ok: true,
      identity: identityOf(canonicalPath),
      displayName: nameFrom(basename(canonicalPath)),
      ...(displayPath && { displayPath }),
      mimeType,
      size,
      target: { kind: "local", scope, ref },
    }
  } catch (error) {
    const displayName = nameFrom(attachmentNameFromUri(ref?.uri))
    return { ok: false, displayName, error: attachmentErrorCode(error) }
  }
}

function withAttachment<T>(
  sources: ReferenceSources,
  ref: unknown,
  read: (...file: Parameters<typeof readText>) => Promise<T>,
): Promise<T | FileFailure> {
  return orFailure(async () => {
    const { canonicalPath, mimeType } = await resolveLocal(sources, ref)
    const file = await openRealPath(canonicalPath)
    try {
      const stats = await file.stat()
      if (!stats.isFile()) throw new AttachmentError("notFile")
      requireGrant(sources, ref)
      return await read(file, { size: stats.size, mimeType, readOnly: true })
    } finally {
      await file.close()
    }
  })
}

async function orFailure<T>(action: () => Promise<T | FileFailure>): Promise<T | FileFailure> {
  try {
    return await action()
  } catch (error) {
    return { ok: false, error: attachmentErrorCode(error) }
  }
}
