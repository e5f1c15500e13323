/** The names that agents use for tools that write or read files, and for the argument with the file's path. */
const writing = ["write", "write_file", "writefile", "create", "create_file", "createfile"]
const editing = [
  ...["edit", "edit_file", "editfile", "multiedit", "multi_edit"],
  ...["strreplace", "str_replace", "str_replace_editor"],
]
const reading = ["read", "read_file", "readfile", "list", "search"]
const pathKeys = [
  ...["path", "file_path", "filePath", "filepath"],
  ...["file", "fileName", "file_name", "target_path"],
]

/** Returns whether a tool writes a whole file or edits parts of one, or undefined for other tools. */
export function writingToolKind(name: string): "write" | "edit" | undefined {
  const tool = name.toLowerCase()
  return writing.includes(tool) ? "write" : editing.includes(tool) ? "edit" : undefined
}

export const isReadingTool = (name: string): boolean => reading.includes(name.toLowerCase())

export function toolFilePath(input: Record<string, unknown>, workspacePath?: string): string | undefined {
  for (const key of pathKeys) {
    const value = input[key]
    if (typeof value === "string" && value.trim()) return resolveToolFilePath(value.trim(), workspacePath)
  }
  return undefined
}

const isAbsoluteFilePath = (path: string): boolean => /^(?:~?\/|~\\|\\\\|[a-z]:[\\/])/i.test(path)

/** Converts a tool's relative path to one in the workspace. Without a workspace, the path stays relative. */
export function resolveToolFilePath(path: string, workspacePath = ""): string {
  const workspace = workspacePath.trim()
  if (!workspace || isAbsoluteFilePath(path)) return path
  const separator = workspace.includes("\\") ? "\\" : "/"
  const relative = path.replace(/^\.[\\/]/, "").replace(/[\\/]+/g, () => separator)
  return workspace.replace(/[\\/]+$/, "") + separator + relative
}
