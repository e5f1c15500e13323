import { runBrantlixDoctor } from "../../../gateway/doctor/run-doctor.ts"

/** What the gateway says of its configuration. When it can't start with that, this fails with the same text. */
export async function runDoctor(): Promise<string> {
  const { success, stdout, stderr, error, exitCode } = await runBrantlixDoctor("diagnose", {
    timeoutMs: 30_000,
  })
  const said = stdout + stderr
  if (!success) throw new Error(said.trim() || error || `The gateway's doctor ended with code ${exitCode}`)
  return said
}
