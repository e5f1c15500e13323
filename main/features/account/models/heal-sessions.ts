/*
 * Goes through the session index of each agent and deletes the model fields of entries that refer
 * to an unknown provider. The caller's predicate decides what is known, so the same pass serves
 * both deleted providers and signing out. An agent without an index is skipped, while any other
 * error ends the pass and leaves earlier files changed.
 */
import { parseModelRef } from "../../../../common/model-refs.ts"
import { sessionIndexEntries } from "../../../chat/sessions/all-sessions.ts"
import { sessionIndexPath, sessionsDirOf } from "../../../chat/sessions/session-index.ts"
import { editLiveFile } from "../../../core/files/edit-live-file.ts"
import { parseJsonObject } from "../../../core/parse-json.ts"
import type { JsonObject } from "../../../core/plain-object.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { listAgentFolders } from "../../../gateway/config/agent-folders.ts"

export type IsKnownProvider = (key: string) => boolean

interface HealedSessions {
  filesScanned: number
  filesUpdated: number
  sessionsUpdated: number
}

/** Removes the chosen model from chats whose provider is unknown. They then use their agent's model. */
export async function healSessionModelOverrides(isKnown: IsKnownProvider): Promise<HealedSessions> {
  const healed = { filesScanned: 0, filesUpdated: 0, sessionsUpdated: 0 }
  for (const agent of await listAgentFolders()) {
    let count = 0
    const edit = (text: string) => {
      // Starts over with each call, so that a repeated edit of the same file wouldn't count its
      // sessions twice.
      count = 0
      const index = parseJsonObject(text)
      for (const entry of sessionIndexEntries(index ?? {})) {
        if (!hasUnknownProvider(entry, isKnown)) continue
        if (clearSessionModelOverrideFields(entry)) count++
      }
      // The entries were changed in place, so writing out the index includes them. Text without a
      // usable index has no entries and ends up here with a count of 0.
      return count ? `${JSON.stringify(index, null, 2)}\n` : undefined
    }
    try {
      const isUpdated = await editLiveFile(sessionIndexPath(sessionsDirOf(agent)), edit)
      healed.filesScanned++
      healed.filesUpdated += Number(isUpdated)
      healed.sessionsUpdated += count
    } catch (error) {
      // The agent has no chats.
      if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error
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
    providerOf(entry.modelOverride, chosen ?? used),
    providerOf(entry.model, used ?? chosen),
  ]
  // One unknown provider is enough. With `providerOverride` "relay" and `model` "m", only "relay"
  // is checked; a lone `modelOverride` "gpt" is checked as "openai".
  return providers.some(key => key !== undefined && !isKnown(key))
}

/**
 * Returns the provider of a model. A model id without a provider belongs to the one named beside it, or else to OpenAI.
 */
function providerOf(model: unknown, beside = "openai"): string | undefined {
  const ref = trimmedText(model)
  return ref && (parseModelRef(ref)?.providerKey ?? beside)
}

/**
 * Includes the fields that `hasUnknownProvider` reads; if one stayed, the entry could match again
 * on the next pass. Other fields, such as a label, are kept.
 */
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
