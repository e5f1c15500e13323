export interface PythonReset {
  removed: boolean
  /** The folder in which uv installs Python. */
  path: string
  error?: string
  /** This and the next two are about the folder that Tessro uses if uv's own can't be used. */
  fallbackRemoved?: boolean
  fallbackPath?: string
  fallbackError?: string
  /** Whether Python was in that folder, according to Tessro's record, which is removed. */
  overrideCleared?: boolean
}

/** Actions for the Python that the agents' skills and tools use. It is installed by uv, a package manager. */
export interface UvActions {
  installAll(): { success: true } | { success: false; error: string }
  /** Removes Python, so that the next installation starts from scratch. */
  resetPython(): { success: boolean } & PythonReset
}
