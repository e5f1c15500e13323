export interface PythonReset {
  removed: boolean
  /** The folder in which uv installs Python. */
  path: string
  error?: string
  fallbackRemoved?: boolean
  fallbackPath?: string
  fallbackError?: string
  overrideCleared?: boolean
}

/** Actions for the Python that the agents' skills and tools use. It is installed by uv, a package manager. */
export interface UvActions {
  installAll(): { success: true } | { success: false; error: string }
  /** Removes Python, so that the next installation starts from scratch. */
  resetPython(): { success: boolean } & PythonReset
}
