import i18next from "i18next"
import { toast } from "sonner"
import type { SaveImageResult } from "../../../common/host/media.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { withoutUndefined } from "../../core/host/methods.ts"
import type { MediaSource } from "./media-source.ts"

/** File extensions, by MIME type. Types that aren't listed have their subtype as extension, as in "image/png". */
const extensions: Record<string, string> = {
  "image/jpeg": "jpg",
  "image/svg+xml": "svg",
  "video/quicktime": "mov",
  "audio/mpeg": "mp3",
}

/** Returns the name to save the media under. Completes a missing name or extension. */
function downloadName({ fileName, mimeType }: Partial<MediaSource>): string {
  const name = fileName || "download"
  if (/\.[a-z\d]+$/i.test(name)) return name
  return `${name}.${extensions[mimeType ?? ""] ?? (mimeType?.split("/")[1] || "png")}`
}

/**
 * Asks the user where to save the media. If the host can't save them, the browser downloads those from the web or from
 * this page, and an error is shown for any others.
 */
export async function downloadMedia(media: Partial<MediaSource>): Promise<void> {
  const { src, filePath, mimeType } = media
  const defaultFileName = downloadName(media)
  const base64 = media.base64 ?? /^data:[^,]*;base64,(.+)$/s.exec(src ?? "")?.[1]
  const url = base64 ? undefined : src
  if (!filePath && !base64 && !url) return
  const response = await hostApi.media
    .saveImage(withoutUndefined({ filePath, base64, url, mimeType, defaultFileName }))
    // The host can't load a URL that exists only in this page.
    .catch((error): SaveImageResult => ({ success: false, error: errorMessage(error) }))
  if (response.success || !response.error) return
  console.error("Download failed:", response.error)
  // The URL can come from an agent's text, and other schemes could run a script.
  if (url && /^(?:https?|blob):/i.test(url)) downloadWithBrowser(url, defaultFileName)
  else toast.error(i18next.t("chat:filePreview.toast.saveFailed", { error: response.error }))
}

function downloadWithBrowser(url: string, fileName: string): void {
  const link = Object.assign(document.createElement("a"), { href: url, download: fileName })
  document.body.append(link)
  link.click()
  link.remove()
}
