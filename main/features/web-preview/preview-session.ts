import { dirname } from "node:path"
import { session } from "#shell"
import { previewPartition } from "../../../common/web-preview.ts"
import type { FileRequest, Session } from "../../../shell/types.ts"
import { shownFolder } from "../../chat/files/shown-folder.ts"
import { isPathInside } from "../../core/files/is-path-inside.ts"
import type { WebBrowserGuestRegistry } from "./guest-registry.ts"
import { isCanonicalLocalHtmlUrl } from "./is-canonical.ts"

/**
 * Creates the browser session that all HTML previews share. They can read the files of their folder, and the shell
 * blocks everything else.
 */
export function createWebBrowserSession(registry: WebBrowserGuestRegistry): Session {
  const preview = session.fromPartition(previewPartition)
  preview.setFileFilter(request => {
    const root = request.isGuest ? registry.documentRoot() : folderFor(request.page)
    return root !== undefined && isPathInside(request.path, root) && hasAllowedUrl(request)
  })
  return preview
}

/**
 * Returns the folder that an HTML file may read: the one that the user is browsing if it contains the file, or else the
 * file's own.
 */
function folderFor(page: string): string {
  const shown = shownFolder()
  return shown !== undefined && isPathInside(page, shown) ? shown : dirname(page)
}

const hasAllowedUrl = ({ url, resourceType, isGuest }: FileRequest) =>
  url.startsWith("file:///") && (!isGuest || resourceType !== "mainFrame" || isCanonicalLocalHtmlUrl(url))
