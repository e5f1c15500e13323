import { toast } from "sonner"
import { errorMessage } from "../core/errors.ts"
import { useDone } from "./use-done.ts"

/** Copies a text; `copied` tells for a moment that it is done. */
export function useCopy() {
  const [copied, showCopied] = useDone()
  const copy = async (text: string) => {
    if (!text.trim()) return
    try {
      await navigator.clipboard.writeText(text)
      showCopied()
    } catch (error) {
      console.warn("A text could not be copied:", error)
      toast.error(errorMessage(error))
    }
  }
  return { copied, copy }
}
