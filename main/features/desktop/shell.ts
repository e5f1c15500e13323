import { shell } from "#shell"
import type { HostService } from "../../../common/host-api.ts"
import { openExternalLink } from "../../core/external-links.ts"
import { expandTildePath, expandTildeUrl } from "../../core/files/expand-tilde.ts"
import { canonicalLocalHtmlUrl } from "../../core/files/local-html-url.ts"

/**
 * `pathFor` turns a path that the page knows into that of the file to show, such as the original of an attached copy.
 */
export function createShellHostService(
  pathFor = async (path: string): Promise<string> => path,
): HostService<"shell"> {
  const pathOf = (payload: { path: string }) =>
    pathFor(expandTildePath(requiredExactText("path", payload?.path)))
  return {
    async openExternal(payload) {
      const url = requiredExactText("url", payload?.url)
      // The chat may open a local web page in the browser. Any other file would be run, not shown, so this throws.
      if (URL.parse(url)?.protocol === "file:")
        return shell.openExternal(expandTildeUrl(canonicalLocalHtmlUrl(url)))
      const outcome = await openExternalLink(url)
      if (!outcome.opened) throw new Error(outcome.reason)
    },
    async showItemInFolder(payload) {
      shell.showItemInFolder(await pathOf(payload))
    },
    async openPath(payload) {
      return shell.openPath(await pathOf(payload))
    },
  }
}

/** Like `requiredText`, but returns the text as it is: a path can begin or end with whitespace. */
function requiredExactText(name: string, value: unknown): string {
  if (typeof value === "string" && value.trim()) return value
  throw new Error(`${name} is required`)
}
