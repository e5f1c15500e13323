import i18next from "i18next"
import { toast } from "sonner"
import { create } from "zustand"
import type { KeyRingUpdate } from "../../common/host-events.ts"

/**
 * Whether the application waits for the user to unlock the desktop's key ring. Until then, it responds to no request.
 */
export const useKeyRingStore = create(() => ({ isAwaited: false }))

/** Warns the user while the key ring stays locked: stored API keys can't be read, and new ones aren't encrypted. */
export function handleKeyRingEvent(update: KeyRingUpdate): void {
  useKeyRingStore.setState({ isAwaited: update === "awaited" })
  const id = "key-ring"
  if (update === "closed")
    toast.warning(i18next.t("common:keyRingClosed"), { id, duration: Number.POSITIVE_INFINITY })
  else toast.dismiss(id)
}
