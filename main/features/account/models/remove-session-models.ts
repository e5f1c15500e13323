import { parseModelRef } from "../../../../common/model-refs.ts"
import type { JsonObject } from "../../../../common/plain-object.ts"
import { sessionIndexEntries } from "../../../chat/sessions/all-sessions.ts"
import { sessionIndexPath, sessionsDirOf } from "../../../chat/sessions/session-index.ts"
import { editLiveFile } from "../../../core/files/edit-live-file.ts"
import { logger } from "../../../core/logger.ts"
import { parseJsonObject } from "../../../core/parse-json.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { listAgentFolders } from "../../../gateway/config/agent-folders.ts"

export type IsKnownProvider = (key: string) => boolean

interface SessionModelChanges {
  filesScanned: number
  filesUpdated: number
  sessionsUpdated: number
}

/**
 * Removes the chosen model from chats whose provider is unknown. They then use their agent's model. A file that can't
 * be changed is left out.
 */
export async function healSessionModelOverrides(isKnown: IsKnownProvider): Promise<SessionModelChanges> {
  const healed = { filesScanned: 0, filesUpdated: 0, sessionsUpdated: 0 }
  for (const agent of await listAgentFolders()) {
    let count = 0
    const edit = (text: string) => {
      count = 0
      const index = parseJsonObject(text)
      for (const entry of sessionIndexEntries(index ?? {})) {
        if (!hasUnknownProvider(entry, isKnown)) continue
        if (clearSessionModelOverrideFields(entry)) count++
      }
      return count ? `${JSON.stringify(index, null, 2)}\n` : undefined
    }
    const path = sessionIndexPath(sessionsDirOf(agent))
    try {
      const isUpdated = await editLiveFile(path, edit)
      healed.filesScanned++
      healed.filesUpdated += Number(isUpdated)
      healed.sessionsUpdated += count
    } catch (error) {
      const hasChats = (error as NodeJS.ErrnoException).code !== "ENOENT"
      if (hasChats) logger.warn(`[api-key] failed to reconcile session model overrides in ${path}:`, error)
    }
  }
  return healed
}

function hasUnknownProvider(entry: JsonObject, isKnown: IsKnownProvider): boolean {
  const chosen = trimmedText(entry.providerOverride)
  const used = trimmedText(entry.modelProvider)
  const providers = [
    chosen,
    used,
    findProvider(entry.modelOverride, chosen ?? used),
    findProvider(entry.model, used ?? chosen),
  ]
  return providers.some(key => key !== undefined && !isKnown(key))
}

/**
 * Returns the provider of a model. A model id without a provider belongs to the one named beside it, or else to OpenAI.
 */
function findProvider(model: unknown, beside = "openai"): string | undefined {
  const ref = trimmedText(model)
  return ref && (parseModelRef(ref)?.providerKey ?? beside)
}

const overrideFields = [
  "providerOverride",
  "modelProvider",
  "modelOverride",
  "modelOverrideSource",
  "modelOverrideFallbackOriginProvider",
  "modelOverrideFallbackOriginModel",
  "fallbackNoticeSelectedModel",
  "fallbackNoticeActiveModel",
  "model",
]

/** Returns whether the entry had any of these fields. */
function clearSessionModelOverrideFields(entry: JsonObject): boolean {
  const present = overrideFields.filter(field => Object.hasOwn(entry, field))
  for (const field of present) delete entry[field]
  return present.length > 0
}
