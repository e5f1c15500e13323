import { usePlatformApiKeyStore } from "./api-key-store.ts"

/** Unknown until the platform has told who signed in. */
export const currentUserId = () => usePlatformApiKeyStore.getState().info?.userId ?? undefined

let changes = 0
const listeners: (() => void)[] = []

/** Grows whenever somebody else is signed in, or nobody any more. */
export const userChanges = () => changes

/** Nobody may see what belongs to the one before. */
export function onOtherUser(forget: () => void): void {
  listeners.push(forget)
}

usePlatformApiKeyStore.subscribe(({ saved, info }, before) => {
  const userId = before.info?.userId ?? undefined
  const isSignedOut = before.saved && !saved
  if (!isSignedOut && (userId === undefined || userId === info?.userId)) return
  changes++
  for (const forget of listeners) forget()
})
