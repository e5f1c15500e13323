import { usePlatformApiKeyStore } from "./api-key-store.ts"

/** Undefined until the platform has sent the user's profile. */
export const currentUserId = () => usePlatformApiKeyStore.getState().info?.userId ?? undefined

let changeCount = 0
const listeners: (() => void)[] = []

/** Increases whenever another user signs in, or the user signs out. */
export const userChangeCount = () => changeCount

/** `forget` has to remove what belongs to the previous user. */
export function onUserChange(forget: () => void): void {
  listeners.push(forget)
}

usePlatformApiKeyStore.subscribe(({ saved, info }, before) => {
  const userId = before.info?.userId ?? undefined
  const isSignedOut = before.saved && !saved
  if (!isSignedOut && (userId === undefined || userId === info?.userId)) return
  changeCount++
  for (const forget of listeners) forget()
})
