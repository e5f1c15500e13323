import { stat } from "node:fs/promises"
import { extname } from "node:path"
import { isPlainObject } from "../../../common/plain-object.ts"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import { trimmedText } from "../../core/text-of.ts"
import type { AccessGrant, AcpSessionAccessRegistry } from "../acp/access-grants.ts"
import { attachmentTypeOf, fileTypeOf, unknownMimeType } from "../mime-types.ts"
import { AttachmentError } from "./attachment-error.ts"
import { findPossiblyMovedFile, isInMediaRoots } from "./find-possibly-moved-file.ts"
import { readOutgoingMediaRecord } from "./outgoing-media.ts"
import { parseOutgoingMediaUrl } from "./outgoing-media-url.ts"
import { referenceToPath, validateAttachmentReference } from "./reference.ts"
import type { StagedAttachments } from "./types.ts"

interface LocalAttachment {
  kind: "local"
  canonicalPath: string
  scope: "staging" | "workspace" | "brantlix-media"
  mimeType: string
  size: number
  /** Whether the name promises another type: "report.docx" can be a link to a program. */
  isDisguised?: boolean
}

interface RemoteAttachment {
  kind: "remote"
  normalizedUrl: string
  mimeType: string
  size: number
}

export interface ReferenceSources {
  sessionAccessRegistry: Pick<AcpSessionAccessRegistry, "get">
  stagedAttachments: Pick<StagedAttachments, "get" | "getDisplayPath">
  stateDir: string
  mediaRoots: () => Promise<string[]>
}

/** What the page says about the file, besides the reference. */
interface Hints {
  mimeType?: unknown
  size?: unknown
}

/** Finds the file or URL that a reference names. Throws unless the reference's chat is the shown one. */
export async function resolveReference(
  sources: ReferenceSources,
  ref: unknown,
  hints: Hints = {},
): Promise<LocalAttachment | RemoteAttachment> {
  const uri = validateAttachmentReference(isPlainObject(ref) ? ref.uri : undefined)
  const grant = requireGrant(sources, ref)
  const { stagingId, transcriptMessageId } = ref as Record<string, unknown>

  const outgoing = parseOutgoingMediaUrl(uri)
  if (outgoing) {
    const media = await readOutgoingMediaRecord({
      uri,
      expectedSessionKey: grant.sessionKey,
      transcriptMessageId: trimmedText(transcriptMessageId),
      stateDir: sources.stateDir,
      managedMediaRoots: await sources.mediaRoots(),
    })
    if (!media) throw new AttachmentError("invalidReference")
    const { path: canonicalPath, mimeType, size } = media
    return { kind: "local", canonicalPath, scope: "brantlix-media", mimeType, size }
  }
  if (/^https?:/i.test(uri)) return resolveRemote(uri, hints)

  const namedPath = referenceToPath(uri, grant.executionCwd)
  const canonicalPath = await findPossiblyMovedFile(namedPath, sources.mediaRoots)
  if (grant.withoutFolder && !(await isInMediaRoots(canonicalPath, sources.mediaRoots))) {
    throw new AttachmentError("unavailable")
  }
  const stagedPath = trimmedText(stagingId) && sources.stagedAttachments.get(trimmedText(stagingId)!)
  if (stagedPath && stagedPath !== canonicalPath) throw new AttachmentError("invalidReference")
  const file = await stat(canonicalPath)
  if (!file.isFile()) throw new AttachmentError("notFile")
  const isInWorkspace = isPathInside(canonicalPath, grant.workspaceRoot)
  const scope = stagedPath ? "staging" : isInWorkspace ? "workspace" : "brantlix-media"
  const mimeType = trimmedText(hints.mimeType) ?? attachmentTypeOf(canonicalPath)
  const isDisguised = hidesType(namedPath, canonicalPath)
  return { kind: "local", canonicalPath, scope, mimeType, size: file.size, isDisguised }
}

/** Returns false for known types, none of which a desktop runs, and for a name without an extension. */
function hidesType(namedPath: string, realPath: string): boolean {
  const [named, real] = [extname(namedPath).toLowerCase(), extname(realPath).toLowerCase()]
  // What follows the dot in "10.30 at home" is no extension.
  return named !== "" && named !== real && /^\.\w+$/.test(real) && fileTypeOf(realPath) === unknownMimeType
}

/** Finds a file, and throws for a URL. The chat is still the shown one when this resolves. */
export async function resolveLocal(sources: ReferenceSources, ref: unknown): Promise<LocalAttachment> {
  const found = await resolveReference(sources, ref)
  if (found.kind !== "local") throw new AttachmentError("invalidReference")
  requireGrant(sources, ref)
  return found
}

/**
 * Throws unless the reference's chat is the shown one. To be called again after every wait, since the user may have
 * opened another chat meanwhile.
 */
export function requireGrant({ sessionAccessRegistry }: ReferenceSources, ref: unknown): AccessGrant {
  const { sessionKey, generation } = isPlainObject(ref) ? ref : {}
  if (typeof sessionKey !== "string" || !Number.isFinite(generation)) {
    throw new AttachmentError("invalidReference")
  }
  const grant = sessionAccessRegistry.get(sessionKey, generation as number)
  if (!grant) throw new AttachmentError("staleSession")
  return grant
}

function resolveRemote(uri: string, hints: Hints): RemoteAttachment {
  const url = URL.parse(uri)
  if (!url?.host || url.username || url.password) throw new AttachmentError("unsafeUrl")
  const size = Number.isFinite(hints.size) ? Math.max(0, hints.size as number) : 0
  const mimeType = trimmedText(hints.mimeType) ?? attachmentTypeOf(url.pathname)
  return { kind: "remote", normalizedUrl: url.href, mimeType, size }
}
