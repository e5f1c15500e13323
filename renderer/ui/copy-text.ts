import { toast } from "sonner"

/** Copies a text and shows the result as a toast. `useCopy` is for buttons that show it themselves. */
export async function copyText(text: string, copied: string, failed: (error: unknown) => string) {
  try {
    await navigator.clipboard.writeText(text)
    toast.success(copied)
  } catch (error) {
    toast.error(failed(error))
  }
}
