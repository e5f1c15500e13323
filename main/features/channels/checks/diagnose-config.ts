import { runBrantlixDoctor } from "../../../gateway/doctor/run-doctor.ts"

/**
 * Returns what the gateway's doctor finds in the configuration. If the gateway can't start with it, throws an error
 * with the same text.
 */
export async function diagnoseConfig(): Promise<string> {
  const { success, stdout, stderr, error, exitCode } = await runBrantlixDoctor("diagnose", {
    timeoutMs: 30_000,
  })
  const output = stdout + stderr
  if (!success) throw new Error(output.trim() || error || `The gateway's doctor ended with code ${exitCode}`)
  return output
}
