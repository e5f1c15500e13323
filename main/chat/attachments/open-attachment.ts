import { createHash } from "node:crypto"
import { shell } from "#shell"
import type { FileDone } from "../../../common/host/files.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { type AttachmentOpenOutcome, traceAttachmentOpen } from "../trace-ring.ts"
import { AttachmentError, attachmentErrorCode } from "./attachment-error.ts"
import { pathToOpen } from "./path-to-open.ts"
import { type ReferenceSources, requireGrant, resolveLocal, resolveReference } from "./resolve-reference.ts"

type Source = Pick<AttachmentOpenOutcome, "sourceKind" | "identity">

/** Identifies a file or URL without revealing anything about it. */
export const identityOf = (path: string) => createHash("sha256").update(path).digest("hex")

/** Opens an attachment with the desktop's default program, and records the outcome in the trace. */
export async function openAttachment(sources: ReferenceSources, ref: unknown): Promise<FileDone> {
  const { sessionKey, generation, uri } = isPlainObject(ref) ? ref : {}
  let source = sourceOf(uri)
  const traceOutcome = (ok: boolean, reason: string) =>
    traceAttachmentOpen({
      ok,
      reason,
      ...source,
      sessionKey: typeof sessionKey === "string" ? sessionKey : "",
      generation: typeof generation === "number" ? generation : -1,
    })
  try {
    const found = await resolveReference(sources, ref)
    if (found.kind === "remote") {
      source = { sourceKind: "remote", identity: identityOf(found.normalizedUrl) }
      requireGrant(sources, ref)
      await shell.openExternal(found.normalizedUrl)
    } else {
      source = { sourceKind: "local", identity: identityOf(found.canonicalPath) }
      // Resolves the reference again, right before opening: something else may have taken the file's place (a race).
      const { canonicalPath, isDisguised } = await resolveLocal(sources, ref)
      source = { sourceKind: "local", identity: identityOf(canonicalPath) }
      if (isDisguised) throw new AttachmentError("operationFailed")
      if (await shell.openPath(await pathToOpen(canonicalPath))) throw new AttachmentError("operationFailed")
    }
    traceOutcome(true, "success")
    return { ok: true }
  } catch (error) {
    const code = attachmentErrorCode(error)
    traceOutcome(false, code)
    return { ok: false, error: code }
  }
}

function sourceOf(uri: unknown): Source {
  if (typeof uri !== "string") return { sourceKind: "invalid", identity: identityOf("invalid") }
  return { sourceKind: /^https?:/i.test(uri) ? "remote" : "local", identity: identityOf(uri) }
}
