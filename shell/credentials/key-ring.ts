import { execFile } from "node:child_process"
import { randomBytes } from "node:crypto"
import type { KeyRingState } from "../types.ts"

/** Runs `secret-tool`; the desktop may ask the user to open the key ring meanwhile. Fails when nobody answers. */
export type SecretTool = (
  args: string[],
  input?: string,
) => Promise<{ status: number | null; stdout: string; stderr: string }>

const attributes = ["application", "tessro"]
/** Where nobody can be asked, as on some remote desktops, it never ends, and the gateway's start waits for it. */
const longestQuestion = 120_000

const runSecretTool: SecretTool = (args, input = "") =>
  new Promise((resolve, reject) => {
    const tool = execFile("secret-tool", args, { timeout: longestQuestion }, (error, stdout, stderr) => {
      process.off("exit", end)
      if (error?.killed) reject(error)
      else resolve({ status: tool.exitCode, stdout, stderr })
    })
    // Nobody is left to hear its answer.
    const end = () => void tool.kill()
    process.once("exit", end)
    // It may end without reading.
    tool.stdin?.on("error", () => {}).end(input)
  })

/**
 * The key that the desktop's key ring keeps for Tessro, or why there is none; it is made at the first call. Only a key
 * ring that says it has no key gets one: a new key would make everything unreadable that was sealed with the old one.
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
  // A key in a key ring that the user leaves locked is not found either, but it is listed.
  const listed = await run(["search", ...attributes])
  if (listed.stdout || listed.stderr) return "closed"
  const stored = await run(["store", "--label=Tessro", ...attributes], randomBytes(32).toString("base64"))
  if (stored.status !== 0) return "closed"
  // Another copy may have stored one at the same time; what the key ring kept is the key.
  const kept = await run(["lookup", ...attributes])
  return kept.status === 0 ? parseKey(kept.stdout) : "closed"
}

function parseKey(text: string): Buffer | "missing" {
  const key = Buffer.from(text, "base64")
  return key.length === 32 ? key : "missing"
}
