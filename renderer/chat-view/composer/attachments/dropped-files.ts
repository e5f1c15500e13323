import "../../../core/host/bridge.ts"

export interface DroppedFiles {
  pathFiles: string[]
  /** Files without a path, whose content has to be read in the page. */
  bufferFiles: File[]
}

const withSlashes = (path: string) => path.replaceAll("\\", "/")

/**
 * Returns the same key for all spellings of a path: with both kinds of slashes, and on Windows in upper and lower case.
 */
export function pathKey(path: string): string {
  const key = withSlashes(path)
  return window.desktopBridge?.platform === "win32" ? key.toLowerCase() : key
}

const droppedFilePath = (file: File): string | undefined =>
  window.desktopBridge?.getPathForFile(file) || (file as File & { path?: string }).path || undefined

/**
 * Separates files that have a path from those that don't. To be called while the drop event is handled: afterwards, its
 * data is gone.
 */
export function splitDroppedFiles(transfer: DataTransfer): DroppedFiles {
  const files = [...transfer.files]
  const root = detectFolderDropRoot(files)
  if (root) return { pathFiles: [root], bufferFiles: [] }

  const items = [...(transfer.items ?? [])].filter(({ kind }) => kind === "file")
  const dropped = items.length ? items.map(item => readItem(item, files)) : files.map(readFile)
  const paths = new Map<string, string>()
  const bufferFiles: File[] = []
  for (const entry of dropped) {
    if (typeof entry === "string") paths.set(pathKey(entry), paths.get(pathKey(entry)) ?? entry)
    else if (entry) bufferFiles.push(entry)
  }
  return { pathFiles: [...paths.values()], bufferFiles }
}

const readFile = (file: File): string | File => droppedFilePath(file) ?? file

function readItem(item: DataTransferItem, files: readonly File[]): string | File | undefined {
  const file = item.getAsFile()
  const entry = item.webkitGetAsEntry?.()
  if (!entry?.isDirectory) return file ? readFile(file) : undefined
  const namesakes = files.filter(({ name }) => name === entry.name)
  return [file, ...namesakes].map(each => each && droppedFilePath(each)).find(Boolean) ?? undefined
}

/**
 * Returns the path of a dropped folder that arrives as all the files in it, each with its path within the folder. Some
 * systems do that.
 */
function detectFolderDropRoot(files: readonly File[]): string | null {
  const roots = files.map(file => {
    const path = droppedFilePath(file)
    const relative = withSlashes(file.webkitRelativePath?.trim() ?? "")
    const segments = relative.split("/").filter(Boolean)
    if (!path || segments.length < 2 || !withSlashes(path).endsWith(relative)) return null
    return path.slice(0, path.length - relative.length) + segments[0]
  })
  const [first] = roots
  return first && roots.every(root => root && pathKey(root) === pathKey(first)) ? first : null
}
