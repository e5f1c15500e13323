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
  /** Runs the gateway's doctor, which looks for faults. In the mode "fix", it also repairs them. */
  brantlixDoctor(payload: { mode: DoctorMode }): DoctorResult
}
