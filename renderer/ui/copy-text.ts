import { toast } from "sonner"

/** Copies a text and says how that went. For a button that shows it itself there is `useCopy`. */
export async function copyText(text: string, copied: string, failed: (error: unknown) => string) {
  try {
    await navigator.clipboard.writeText(text)
    toast.success(copied)
  } catch (error) {
    toast.error(failed(error))
  }
}
