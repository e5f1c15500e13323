import { realpath, stat } from "node:fs/promises"
import { dirname } from "node:path"
import { fileURLToPath } from "node:url"
import type { HostService } from "../../../common/host-api.ts"
import { isPlainObject } from "../../../common/plain-object.ts"
import { openExternalLink } from "../../core/external-links.ts"
import { expandTildeUrl } from "../../core/files/expand-tilde.ts"
import { canonicalLocalHtmlUrl } from "../../core/files/local-html-url.ts"
import { requireResponsiveDrive } from "../../core/files/network-drives.ts"
import { isLoadReplaced } from "./block-navigation.ts"
import type { WebBrowserGuestRegistry } from "./guest-registry.ts"

interface WebBrowserHostOptions {
  registry: WebBrowserGuestRegistry
  openExternal?: (url: string) => Promise<void>
}

const failure = (error: string) => ({ success: false as const, error })
const noGuest = "Web browser guest is unavailable"

export function createWebBrowserHostService(options: WebBrowserHostOptions): HostService<"webBrowser"> {
  const { registry, openExternal } = options
  return {
    async navigate(payload) {
      const wanted = urlOf(payload)
      if (!wanted) return failure("Invalid web browser URL payload")
      const url = expandTildeUrl(canonicalLocalHtmlUrl(wanted))
      const guest = registry.current()
      if (!guest) throw new Error(noGuest)
      const folder = await folderOf(url)
      if (!folder) return failure("Local HTML file is unavailable")
      // Must be set before the guest requests its first file.
      if (!registry.bindDocumentRoot(guest, folder)) return failure(noGuest)
      try {
        await guest.loadURL(url)
      } catch (error) {
        if (registry.current() === guest && !isLoadReplaced(error)) {
          registry.clearDocumentRoot(guest)
          throw error
        }
      }
      return registry.current() === guest ? { success: true } : failure(noGuest)
    },

    async openExternal(payload) {
      const url = urlOf(payload)
      if (!url) return failure("Invalid web browser URL payload")
      const protocol = URL.parse(url)?.protocol
      if (protocol !== "http:" && protocol !== "https:") return failure("Only HTTP(S) URLs are allowed")
      const { opened } = await openExternalLink(url, openExternal)
      return opened ? { success: true } : failure("Failed to open external URL")
    },
  }
}

function urlOf(payload: unknown): string | undefined {
  const url = isPlainObject(payload) ? payload.url : undefined
  return typeof url === "string" && url.trim() ? url : undefined
}

async function folderOf(url: string): Promise<string | undefined> {
  try {
    await requireResponsiveDrive(fileURLToPath(url))
    const path = await realpath(fileURLToPath(url))
    return (await stat(path)).isFile() ? dirname(path) : undefined
  } catch {
    return undefined
  }
}
