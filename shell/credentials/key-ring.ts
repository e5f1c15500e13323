import { execFile } from "node:child_process"
import { randomBytes } from "node:crypto"
import type { KeyRingState } from "../types.ts"

/** Runs `secret-tool`, which may ask the user to unlock the key ring. Rejects if nobody answers. */
export type SecretTool = (
  args: string[],
  input?: string,
) => Promise<{ status: number | null; stdout: string; stderr: string }>

const attributes = ["application", "tessro"]
/**
 * Milliseconds. Where the desktop can't show its prompt, as on some remote desktops, `secret-tool` never ends, and the
 * gateway's start waits for it.
 */
const unlockTimeoutMs = 120_000

const runSecretTool: SecretTool = (args, input = "") =>
  new Promise((resolve, reject) => {
    const tool = execFile("secret-tool", args, { timeout: unlockTimeoutMs }, (error, stdout, stderr) => {
      process.off("exit", end)
      if (error?.killed) reject(error)
      else resolve({ status: tool.exitCode, stdout, stderr })
    })
    // The result is useless once the application has ended.
    const end = () => void tool.kill()
    process.once("exit", end)
    // `secret-tool` may end without reading its input.
    tool.stdin?.on("error", () => {}).end(input)
  })

/**
 * Returns the encryption key that the desktop's key ring stores for Tessro, or why there is none. Creates it at the
 * first call, but only if the key ring says that it has no key: a new one would make everything unreadable that was
 * encrypted with the old one.
 */
export async function keyRingKey(
  run: SecretTool = runSecretTool,
): Promise<Buffer | Exclude<KeyRingState, "open">> {
  try {
    return await findOrMakeKey(run)
  } catch {
    return "unanswered"
  }
}

async function findOrMakeKey(run: SecretTool): Promise<Buffer | "closed" | "missing"> {
  const found = await run(["lookup", ...attributes])
  if (found.status === 0 && found.stdout) return parseKey(found.stdout)
  if (found.status !== 1 || found.stderr) return "missing"
  // `lookup` doesn't find a key in a locked key ring either, but `search` lists it.
  const listed = await run(["search", ...attributes])
  if (listed.stdout || listed.stderr) return "closed"
  const stored = await run(["store", "--label=Tessro", ...attributes], randomBytes(32).toString("base64"))
  if (stored.status !== 0) return "closed"
  // Another instance may have stored a key at the same time (a race). The one that was kept counts.
  const kept = await run(["lookup", ...attributes])
  return kept.status === 0 ? parseKey(kept.stdout) : "closed"
}

function parseKey(text: string): Buffer | "missing" {
  const key = Buffer.from(text, "base64")
  return key.length === 32 ? key : "missing"
}
