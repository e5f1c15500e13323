import { useEffect, useState } from "react"
import { toast } from "sonner"
import { errorMessage } from "../core/errors.ts"

const copiedMs = 1600

/** Copies a text; `copied` tells for a moment that it is done. */
export function useCopy() {
  const [copied, setCopied] = useState(false)
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(false), copiedMs)
    return () => clearTimeout(timer)
  }, [copied])
  const copy = async (text: string) => {
    if (!text.trim()) return
    try {
      await navigator.clipboard.writeText(text)
      setCopied(true)
    } catch (error) {
      console.warn("A text could not be copied:", error)
      toast.error(errorMessage(error))
    }
  }
  return { copied, copy }
}
