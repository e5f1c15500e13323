import i18next from "i18next"
import { toast } from "sonner"
import { create } from "zustand"
import type { KeyRingNews } from "../../common/host-events.ts"

/** Whether the application waits for the user to open the desktop's key ring. Until then it answers no request. */
export const useKeyRingStore = create(() => ({ isAwaited: false }))

/** Stored keys can't be read while it is closed, and new ones are not encrypted: nobody should learn that by chance. */
export function showKeyRing(news: KeyRingNews): void {
  useKeyRingStore.setState({ isAwaited: news === "awaited" })
  const id = "key-ring"
  if (news === "closed")
    toast.warning(i18next.t("common:keyRingClosed"), { id, duration: Number.POSITIVE_INFINITY })
  else toast.dismiss(id)
}
