export interface UpdateStatus {
  status: "idle" | "checking" | "available" | "not-available" | "downloading" | "downloaded" | "error"
  info?: { version: string; releaseDate?: string; releaseNotes?: string }
  progress?: {
    total: number
    delta: number
    transferred: number
    percent: number
    bytesPerSecond: number
  }
  error?: string
}
