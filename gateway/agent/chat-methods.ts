import { randomUUID } from "node:crypto"
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { basename } from "node:path"
import { statePath } from "../core/paths.ts"
import type { PromptBlock } from "../protocol/messages.ts"
import { type Methods, optionalText, type Params, textParam } from "../server/methods.ts"
import { parseSessionKey } from "../sessions/session-key.ts"
import { withRecords } from "../sessions/transcript.ts"
import { activeRuns, runOfPrompt, runsOf } from "./active-run.ts"
import { recoverRun } from "./recover-run.ts"
import { acceptRun, cancelRuns } from "./run.ts"
import { type Admission, acknowledge, newestFinishedRun, type RunRecord, runByKey } from "./runs-table.ts"
import { findPromptPosition } from "./write-prompt.ts"

const imageExtensions: Record<string, string> = {
  "image/png": "png",
  "image/jpeg": "jpg",
  "image/gif": "gif",
  "image/webp": "webp",
  "image/bmp": "bmp",
}

export const chatMethods: Methods = {
  "chat.send": async params => {
    const sessionKey = sessionParam(params)
    const idempotencyKey = textParam(params, "idempotencyKey")
    if (typeof params.message !== "string") throw new Error('invalid params: "message" must be a text')
    const earlierAdmission = admissionOf(idempotencyKey)
    if (earlierAdmission) return acceptedResponse(earlierAdmission)

    const attached = [...(await saveImages(params)), ...(await attachedFilesIn(params.message))]
    // The application retries a call whose response is late. The retry may have been accepted while the images were
    // written.
    const admission =
      admissionOf(idempotencyKey) ??
      acceptRun({
        sessionKey,
        runId: idempotencyKey,
        idempotencyKey,
        origin: "chat",
        text: params.message,
        ...(attached.length && { prompt: [{ type: "text", text: params.message }, ...attached] }),
      }).admission
    return acceptedResponse(admission)
  },

  "chat.abort": params => {
    const [sessionKey, runId] = [sessionParam(params), optionalText(params, "runId")]
    // Until a resumed run has started, the application knows only the id of the interrupted one.
    const run = runId && runOfPrompt(sessionKey, runId)
    if (runId && !run) throw new Error(`No run ${runId} is going in this chat`)
    cancelRuns(sessionKey, one => !run || one.runId === run.runId)
  },

  "chat.admissions": params => {
    const sessionKey = sessionParam(params)
    const finished = newestFinishedRun(sessionKey)
    const active = runsOf(sessionKey).map(run => run.admission)
    return { admissions: finished ? [...active, toAdmission(finished)] : active }
  },

  "chat.recover": params => {
    const [sessionKey, runId] = [sessionParam(params), textParam(params, "runId")]
    return withRecords(sessionKey, () => recoverRun(sessionKey, runId))
  },

  "run.terminal.ack": params => acknowledge(textParam(params, "eventId")),
}

function sessionParam(params: Params) {
  const sessionKey = textParam(params, "sessionKey")
  parseSessionKey(sessionKey)
  return sessionKey
}

/**
 * Returns the admission of an earlier call with this key. Undefined if its prompt was lost, so that it is sent again.
 */
function admissionOf(idempotencyKey: string): Admission | undefined {
  const active = activeRuns().find(run => run.admission.idempotencyKey === idempotencyKey)
  const finished = active ? undefined : runByKey(idempotencyKey)
  // The run was interrupted before its prompt was written. Only the caller still has the prompt, and may send it again.
  const isLost =
    finished?.reason === "gateway_interrupted" && !findPromptPosition(finished.sessionKey, finished.runId)
  return active?.admission ?? (finished && !isLost ? toAdmission(finished) : undefined)
}

const acceptedResponse = (admission: Admission) => ({ runId: admission.runId, status: "accepted", admission })

/** Removes the fields that only the runs table needs. */
const toAdmission = ({ origin, outcome, resumedFromRunId, ...admission }: RunRecord): Admission => admission

/**
 * Returns the attached files that a text names by path, if the application has stored their original names in
 * `media/names`. Images aren't named in the text.
 */
async function attachedFilesIn(text: string): Promise<PromptBlock[]> {
  const named = [...text.matchAll(/\[media attached: (.+?) \(([^()]+)\) \|/g)]
  const copies = named.map(async ([, uri = "", mimeType = ""]): Promise<PromptBlock[]> => {
    const name = await readFile(statePath("media", "names", basename(uri)), "utf8").catch(() => undefined)
    return name ? [{ type: "resource_link", uri, name, mimeType, _meta: { tarvo: { stagingId: uri } } }] : []
  })
  return (await Promise.all(copies)).flat()
}

/**
 * Returns the attached images. Writes those that arrive as bytes to disk, since transcripts refer to images by path.
 */
async function saveImages({ attachments = [] }: Params): Promise<PromptBlock[]> {
  if (!Array.isArray(attachments)) throw new Error('invalid params: "attachments" must be a list')
  const folder = statePath("media", "inbound")
  if (attachments.length) await mkdir(folder, { recursive: true })
  return await Promise.all(
    attachments.map(async ({ content, filePath, mimeType, fileName }): Promise<PromptBlock> => {
      const extension = imageExtensions[mimeType]
      if (!extension) throw new Error(`invalid params: "attachments" must be pictures, not ${mimeType}`)
      const name = String(fileName ?? "")
      // The application sends a path instead of bytes if the images exceed the size of a message.
      if (typeof filePath === "string") return { type: "image", uri: filePath, mimeType, name }
      if (typeof content !== "string")
        throw new Error('invalid params: "content" of an attachment must be a text')
      const uri = `${folder}/${randomUUID()}.${extension}`
      await writeFile(uri, Buffer.from(content, "base64"), { mode: 0o600 })
      return { type: "image", uri, mimeType, name }
    }),
  )
}
