/** The version that the update server offers. */
export interface UpdateInfo {
  version: string
  releaseDate?: string
  releaseNotes?: string
}

export interface UpdateProgress {
  total: number
  /** Bytes since the last event. */
  delta: number
  transferred: number
  percent: number
  bytesPerSecond: number
}

export interface UpdateStatus {
  status: "idle" | "checking" | "available" | "not-available" | "downloading" | "downloaded" | "error"
  info?: UpdateInfo
  progress?: UpdateProgress
  error?: string
}
