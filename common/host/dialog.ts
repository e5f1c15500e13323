export interface FileFilter {
  name: string
  extensions: string[]
}

export interface OpenDialogOptions {
  title?: string
  buttonLabel?: string
  defaultPath?: string
  filters?: FileFilter[]
  properties?: ("openFile" | "openDirectory" | "multiSelections" | "createDirectory")[]
}

export interface MessageBoxOptions {
  type?: "none" | "info" | "error" | "question" | "warning"
  buttons?: string[]
  defaultId?: number
  cancelId?: number
  noLink?: boolean
  title?: string
  message: string
  detail?: string
  checkboxLabel?: string
  checkboxChecked?: boolean
}

export interface DialogActions {
  open(payload: OpenDialogOptions): { canceled: boolean; filePaths: string[] }
  message(payload: MessageBoxOptions): { response: number; checkboxChecked: boolean }
}
