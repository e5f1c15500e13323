import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { pythonVersion } from "./find-python.ts"
import { runProgram } from "./run-program.ts"

export type AttemptLabel = "mirror" | "default" | "no-mirror" | "after-reset" | "fallback-dir"

export async function runUvPythonInstall(
  uv: string,
  env: NodeJS.ProcessEnv,
  label: AttemptLabel,
  signal: AbortSignal,
): Promise<void> {
  const circumstances = `\n  uv binary: ${uv}\n  platform: ${process.platform}/${process.arch}`
  const onOutput = (stream: "stdout" | "stderr", text: string) => {
    const line = `[python-setup:${label}] ${stream}: ${text.trim()}`
    if (text.trim()) logger[stream === "stdout" ? "debug" : "info"](line)
  }
  const running = runProgram(uv, ["python", "install", pythonVersion], { env, signal, onOutput })
  const { code, stdout, stderr } = await running.catch(error => {
    throw new Error(`Python installation spawn error [${label}]: ${messageOf(error)}${circumstances}`)
  })
  if (code === 0) return
  const output = stderr.trim() || stdout.trim() || "(no output captured)"
  throw new Error(
    `Python installation failed with code ${code} [${label}]${circumstances}\n  output: ${output}`,
  )
}
