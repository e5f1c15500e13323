import { join } from "node:path"
import { app } from "#shell"
import { decryptSecret, encryptSecret } from "../core/encrypt-secret.ts"
import { logger } from "../core/logger.ts"
import { type JsonStore, openJsonStore } from "../core/settings/json-store.ts"

type Listener = (key: string | undefined) => void

interface StoredKeys {
  apiKey: string
  /** Those that were in use before. Files that were kept then may still have them. */
  formerKeys: string[]
}

let opened: JsonStore<StoredKeys> | undefined
/** "unreadable": there may be a key, but the desktop or the disk doesn't give it out. */
let state: "not loaded" | "loaded" | "unreadable" = "not loaded"
let current: string | undefined
const listeners = new Set<Listener>()

function store() {
  opened ??= openJsonStore(join(app.getPath("userData"), "tessro-api-key.json"))
  return opened
}

/** Reads the stored key once, whether that works or not. */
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

/** The key of the user's platform account. */
export const getPlatformApiKey = (): string | undefined => current

export const hasPlatformApiKey = () => current !== undefined

/** Nobody is signed in. A key that only can't be read now says nothing about that. */
export const isSignedOut = () => state === "loaded" && current === undefined

/** Fails, and changes nothing, when it can't be stored. */
export function savePlatformApiKey(key: string): void {
  store().write({ apiKey: encryptSecret(key), formerKeys: withCurrent() })
  become(key)
}

/** Fails, and changes nothing, when the stored key can't be removed. */
export function clearPlatformApiKey(): void {
  store().write({ formerKeys: withCurrent() })
  become(undefined)
}

/** The former keys from the moment on when the stored one is replaced. */
function withCurrent(): string[] {
  const { apiKey, formerKeys = [] } = store().read()
  return apiKey ? [...formerKeys, apiKey] : formerKeys
}

export const hasFormerKeys = () => Boolean(store().read().formerKeys?.length)

/** Forgets them as soon as `remove` has taken them out of all files. */
export async function forgetFormerKeys(remove: (keys: string[]) => Promise<void>): Promise<void> {
  const readable = new Map((store().read().formerKeys ?? []).flatMap(readFormerKey))
  if (!readable.size) return
  await remove([...readable.values()].filter(key => key !== current))
  const { formerKeys = [], ...rest } = store().read()
  store().write({ ...rest, formerKeys: formerKeys.filter(stored => !readable.has(stored)) })
}

/** None while the desktop doesn't give it out. */
function readFormerKey(stored: string): [stored: string, key: string][] {
  try {
    return [[stored, decryptSecret(stored)]]
  } catch {
    return []
  }
}

/** Answers a function that removes the listener. */
export function onPlatformApiKeyChange(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

function become(key: string | undefined): void {
  current = key
  state = "loaded"
  for (const listener of listeners) {
    try {
      listener(key)
    } catch {}
  }
}
