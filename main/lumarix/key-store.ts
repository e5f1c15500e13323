import { join } from "node:path"
import { app } from "#shell"
import { decryptSecret, encryptSecret } from "../core/encrypt-secret.ts"
import { logger } from "../core/logger.ts"
import { type JsonStore, openJsonStore } from "../core/settings/json-store.ts"

type Listener = (key: string | undefined) => void

interface StoredKeys {
  apiKey: string
  /** The keys that were in use before. Files that were written then may still contain them. */
  formerKeys: string[]
}

let opened: JsonStore<StoredKeys> | undefined
/** "unreadable": there may be a key, but the key ring or the disk doesn't provide it. */
let state: "not loaded" | "loaded" | "unreadable" = "not loaded"
let current: string | undefined
const listeners = new Set<Listener>()

function store() {
  opened ??= openJsonStore(join(app.getPath("userData"), "tessro-api-key.json"))
  return opened
}

/** Reads the stored key, only once, even if that fails. */
export function loadPlatformApiKey(): void {
  if (state !== "not loaded") return
  try {
    current = decryptSecret(store().read().apiKey ?? "") || undefined
    state = "loaded"
  } catch (error) {
    state = "unreadable"
    logger.error("[api-key] failed to hydrate api-key store", error)
  }
}

/** Returns the key of the user's platform account. */
export const getPlatformApiKey = (): string | undefined => current

export const hasPlatformApiKey = () => current !== undefined

/** Whether nobody is signed in. False if there may be a key that only can't be read now. */
export const isSignedOut = () => state === "loaded" && current === undefined

/** Stores the key of a new sign-in. Throws, and changes nothing, if it can't be stored. */
export function savePlatformApiKey(key: string): void {
  store().write({ apiKey: encryptSecret(key), formerKeys: formerAndStoredKeys() })
  setCurrentKey(key)
}

/** Removes the stored key for a sign-out. Throws, and changes nothing, if that fails. */
export function clearPlatformApiKey(): void {
  store().write({ formerKeys: formerAndStoredKeys() })
  setCurrentKey(undefined)
}

/** Returns the former keys together with the stored one, which is about to be replaced. */
function formerAndStoredKeys(): string[] {
  const { apiKey, formerKeys = [] } = store().read()
  return apiKey ? [...formerKeys, apiKey] : formerKeys
}

export const hasFormerKeys = () => Boolean(store().read().formerKeys?.length)

/** Forgets the former keys once `remove` has removed them from all files. */
export async function forgetFormerKeys(remove: (keys: string[]) => Promise<void>): Promise<void> {
  const readable = new Map((store().read().formerKeys ?? []).flatMap(readFormerKey))
  if (!readable.size) return
  await remove([...readable.values()].filter(key => key !== current))
  const { formerKeys = [], ...rest } = store().read()
  store().write({ ...rest, formerKeys: formerKeys.filter(stored => !readable.has(stored)) })
}

/** Returns an empty list while the key ring doesn't provide the key. */
function readFormerKey(stored: string): [stored: string, key: string][] {
  try {
    return [[stored, decryptSecret(stored)]]
  } catch {
    return []
  }
}

/** Calls the listener with each new key, and with undefined after a sign-out. Returns a function that removes it. */
export function onPlatformApiKeyChange(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

function setCurrentKey(key: string | undefined): void {
  current = key
  state = "loaded"
  for (const listener of listeners) {
    try {
      listener(key)
    } catch {}
  }
}
