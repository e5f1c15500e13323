import { messageOf } from "../../core/text-of.ts"

const signsOfStaleFolder =
  /os error 4390|not a reparse point|ERROR_NOT_A_REPARSE_POINT|Failed to create Python minor version link directory|重分析点/i

/** Whether uv's folder is in a state in which uv itself can't replace it. This happens on Windows. */
export const isStaleFolderError = (error: unknown) => signsOfStaleFolder.test(messageOf(error))

export class StaleUvPythonDirError extends Error {
  override readonly name = "StaleUvPythonDirError"
  readonly code = "STALE_UV_PYTHON_DIR"
  /** The folder in which the installation kept failing. */
  readonly pythonInstallDir: string

  constructor(message: string, pythonInstallDir: string) {
    super(message)
    this.pythonInstallDir = pythonInstallDir
  }
}
