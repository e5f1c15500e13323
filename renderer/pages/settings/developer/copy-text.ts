import { toast } from "sonner"

/** Copies a text and says how that went. */
export async function copyText(text: string, copied: string, failed: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text)
    toast.success(copied)
  } catch (error) {
    toast.error(`${failed}: ${error}`)
  }
}
