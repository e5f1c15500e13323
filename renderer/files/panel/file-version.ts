import { hostApi } from "../../core/host/host-api.ts"
import { isHtmlExtension } from "../file-types.ts"
import { type PreviewFile, pathOnDisk } from "../preview-file.ts"

/**
 * Returns a text that changes when the file is written, deleted or restored. For an HTML file, it also changes when one
 * of the styles, scripts and images beside it is written.
 */
export async function fileVersion(file: PreviewFile): Promise<string> {
  const path = pathOnDisk(file) ?? file.attachmentFileRef!.uri
  const names = isHtmlExtension(file.ext) ? await relativePathsIn(path) : []
  const folder = path.replace(/[^\\/]*$/, "")
  const found = await Promise.all(
    [path, ...names.map(name => folder + name)].map(path => hostApi.files.stat(path)),
  )
  return found.map(status => (status.ok ? status.mtime : "gone")).join()
}

/**
 * Returns the relative paths in an HTML file: finds "style.css" in `href="style.css?v=2"`, and no "https:" URL or
 * absolute path.
 */
async function relativePathsIn(path: string): Promise<string[]> {
  const file = await hostApi.files.readText(path)
  const names = file.ok
    ? file.content.matchAll(/\s(?:href|src)=["']?(?![a-z]+:)([^"'\s>?#/][^"'\s>?#]*)/gi)
    : []
  return [...new Set([...names].map(([, name]) => name!))].slice(0, 50)
}
