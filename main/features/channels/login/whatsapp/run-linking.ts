import { once } from "node:events"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { utilityProcess } from "#shell"
import { logger } from "../../../../core/logger.ts"
import { getBrantlixPackageRealDir } from "../../../../gateway/config/paths.ts"
import { endWithApplication } from "../../../../gateway/process/live-children.ts"
import { currentProxyEnv } from "../../../../network/proxy-env.ts"
import { connectionFailed, type LinkingMessage, type LinkingRequest } from "./messages.ts"

const script = join(import.meta.dirname, "linking-process.ts")
const codeTimeoutMs = 90_000

interface Options {
  signal: AbortSignal
  onCode(text: string): void
}

/**
 * Links WhatsApp in a process of its own. When this resolves or rejects, that process has ended, and nothing is written
 * to the folder any more.
 */
export async function runLinking(
  request: Omit<LinkingRequest, "proxyUse">,
  { signal, onCode }: Options,
): Promise<void> {
  const env = { ...process.env, ...(await currentProxyEnv()) }
  signal.throwIfAborted()
  const child = utilityProcess.fork(script, [], { env, stdio: "pipe" })
  endWithApplication(child)
  // The output is discarded, since the library prints the keys of chats.
  child.stdout?.resume()
  child.stderr?.resume()

  const { promise: linked, resolve, reject } = Promise.withResolvers<void>()
  const codeTimer = setTimeout(() => reject(new Error(connectionFailed)), codeTimeoutMs)
  const handleMessage = (message: LinkingMessage) => {
    if (message.type === "log") logger.info(`[WhatsAppLogin] ${message.text}`)
    if (message.type === "linked") resolve()
    if (message.type === "failed") reject(new Error(message.message))
    if (message.type !== "qr") return
    clearTimeout(codeTimer)
    onCode(message.text)
  }
  child.on("message", message => handleMessage(message as LinkingMessage))
  signal.addEventListener("abort", () => reject(signal.reason))
  const ended = once(child, "exit").then(
    () => reject(new Error("The process that links WhatsApp has ended. Try again.")),
    reject,
  )
  const proxyUse = pathToFileURL(join(getBrantlixPackageRealDir(), "network/global-proxy.ts")).href
  child.postMessage({ ...request, proxyUse } satisfies LinkingRequest)
  try {
    await linked
  } finally {
    clearTimeout(codeTimer)
    child.kill()
    await ended
  }
}
