import { toast } from "sonner"
import { errorMessage } from "../core/errors.ts"
import { useDone } from "./use-done.ts"

/** Copies a text, with its formatting if there is any. `copied` is true for a moment afterwards. */
export function useCopy() {
  const [copied, showCopied] = useDone()
  const copy = async (text: string, html?: string) => {
    if (!text.trim()) return
    try {
      if (html) await navigator.clipboard.write([inBothForms(text, html)])
      else await navigator.clipboard.writeText(text)
      showCopied()
    } catch (error) {
      console.warn("A text could not be copied:", error)
      toast.error(errorMessage(error))
    }
  }
  return { copied, copy }
}

const inBothForms = (text: string, html: string) =>
  new ClipboardItem({
    "text/plain": new Blob([text], { type: "text/plain" }),
    "text/html": new Blob([html], { type: "text/html" }),
  })
