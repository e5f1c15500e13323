export interface PythonReset {
  removed: boolean
  /** Where uv keeps its Python versions. */
  path: string
  error?: string
  fallbackRemoved?: boolean
  fallbackPath?: string
  fallbackError?: string
  overrideCleared?: boolean
}

/** The Python that skills and tools of the agents use, installed by the program uv. */
export interface UvActions {
  installAll(): { success: true } | { success: false; error: string }
  /** Removes it; the next installation begins anew. */
  resetPython(): { success: boolean } & PythonReset
}
