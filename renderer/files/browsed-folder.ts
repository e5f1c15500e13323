import { hostApi } from "../core/host/host-api.ts"

/** An HTML page in a frame gets the files of the folder that was listed last. Mostly that is this one. */
let browsed: string | undefined

/** Lists the folder that the user looks through. */
export function browseFolder(folder: string, includeHidden: boolean) {
  browsed = folder
  return hostApi.files.listTree(folder, { includeHidden })
}

/** One after another, or the first one could be the last to be listed. */
let listing: Promise<unknown> = Promise.resolve()

/** For a page that lies elsewhere: its own folder, until `returnFolder`. */
export function lendFolder(folder: string): Promise<unknown> {
  listing = listing
    .then(() => hostApi.files.listTree(folder, { maxDepth: 1, maxNodes: 1 }))
    .catch(error => console.warn("The folder of an HTML page could not be listed:", error))
  return listing
}

export function returnFolder(): void {
  if (browsed !== undefined) lendFolder(browsed)
}
