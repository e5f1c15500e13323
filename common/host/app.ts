export type DoctorMode = "diagnose" | "fix"

export interface DoctorResult {
  mode: DoctorMode
  success: boolean
  exitCode: number | null
  stdout: string
  stderr: string
  command: string
  cwd: string
  durationMs: number
  error?: string
  timedOut?: boolean
}

export interface AppActions {
  /** Lets the gateway's own tool look for faults, and mend them in mode "fix". */
  brantlixDoctor(payload: { mode: DoctorMode }): DoctorResult
}
