import { fileUrlToPath } from "../../core/file-urls.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { isHtmlExtension, isMarkdownExtension } from "../file-types.ts"
import { pathToFileUrl, resolveUrl } from "../html-url.ts"
import { type PreviewFile, pathOnDisk } from "../preview-file.ts"

/** Finds "style.css" in `href="style.css"`, and "photo.jpg" in `url(photo.jpg)`, also in style sheets. */
const urlsInHtml = /(?:\s(?:href|src)=|\burl\()(?!["']?data:)(?:"([^"]+)"|'([^']+)'|([^"'\s>)]+))/gi
/** Finds "chart.png" in `![Chart](chart.png)`, `![Chart](<chart.png>)` and, for `![Chart][1]`, `[1]: chart.png`. */
const urlsInMarkdown =
  /(?:!\[[^[\]]*\]\(|^ {0,3}\[[^[\]]+\]:)\s*(?!<?data:)(?:<([^<>\n]+)>|((?:[^\s()]|\([^\s()]*\))+))/gim

/**
 * Returns a text that changes when the file is written, deleted or restored. For an HTML or Markdown file, it also
 * changes when one of its styles, scripts and images is written.
 */
export async function fileVersion(file: PreviewFile): Promise<string> {
  const { uri = "" } = file.attachmentFileRef ?? {}
  const path = pathOnDisk(file) ?? fileUrlToPath(uri) ?? uri
  const pattern = isHtmlExtension(file.ext) ? urlsInHtml : isMarkdownExtension(file.ext) && urlsInMarkdown
  const paths = [path, ...(pattern ? await pathsIn(path, pattern) : [])]
  const styles = paths.filter(path => path.endsWith(".css"))
  const inStyles = await Promise.all(styles.map(style => pathsIn(style, urlsInHtml)))
  const found = await Promise.all(
    [...new Set([...paths, ...inStyles.flat()])].map(path => hostApi.files.stat(path)),
  )
  return found.map(status => (status.ok ? status.mtime : "gone")).join()
}

/** Returns the paths of the files that a text refers to. Leaves out web URLs. */
async function pathsIn(path: string, pattern: RegExp): Promise<string[]> {
  const file = await hostApi.files.readText(path)
  const matches = file.ok ? [...file.content.matchAll(pattern)] : []
  const urls = matches.map(([, ...forms]) => forms.find(url => url !== undefined)!)
  const paths = urls.flatMap(url => fileUrlToPath(resolveUrl(url, pathToFileUrl(path)) ?? "") ?? [])
  return [...new Set(paths)].slice(0, 50)
}
