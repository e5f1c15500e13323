/**
 * Links WhatsApp with the phone that scans the code. Importing the library blocks a process for more than a second, and
 * some of its promises have no catch, so the application runs this script as a process of its own for each login.
 */

import https from "node:https"
import { basename } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { messageOf } from "../../../../core/text-of.ts"
import { connectionFailed, type LinkingMessage, type LinkingRequest } from "./messages.ts"
import { createWriteQueue } from "./write-queue.ts"

type Library = Pick<
  typeof import("baileys"),
  "makeWASocket" | "useMultiFileAuthState" | "DisconnectReason" | "fetchLatestWaWebVersion"
>

const maxRetries = 5
const retriesAfterLogout = 2

const application = process.parentPort
if (!application) throw new Error("The application starts this script")
const sendMessage = (message: LinkingMessage) => application.postMessage(message)
const log = (text: string) => sendMessage({ type: "log", text })

process.on("unhandledRejection", error => log(`The library failed in the background: ${error}`))
// Only the user may read the files with the keys.
process.umask(0o077)

// The listener also keeps the process alive until the application has received all messages.
application.on("message", ({ data }) => {
  const request = data as LinkingRequest
  link(request)
    .then(message => sendMessage(message))
    .catch(error => sendMessage({ type: "failed", message: messageOf(error) }))
})

async function link(request: LinkingRequest): Promise<LinkingMessage> {
  const { folder, second } = request
  const isBehindProxy = Boolean(process.env.https_proxy ?? process.env.HTTPS_PROXY)
  if (isBehindProxy) {
    const { setGlobalProxy } = await import(request.proxyUse)
    await setGlobalProxy()
  }
  log(`Network mode: ${isBehindProxy ? "proxy" : "direct"}`)
  const library: Library = await import(request.library)

  for (let retries = 0; ; retries++) {
    log(`Connecting for ${basename(folder)} at ${folder} (Attempt ${retries + 1})`)
    try {
      const end = await connect(library, request, () => {
        retries = 0
      })
      if (!end) return { type: "linked" }
      log(`Connection closed. ${end.message}`)
      const isLoggedOut = statusOf(end) === library.DisconnectReason.loggedOut
      if (isLoggedOut && retries >= retriesAfterLogout) return { type: "failed", message: "Logged out" }
      if (retries === maxRetries) return { type: "failed", message: connectionFailed }
      log(`Reconnecting in 1s... (Attempt ${retries + 1}/${maxRetries})`)
      await sleep(second)
    } catch (error) {
      log(`Fatal Connect Error: ${messageOf(error)}`)
      if (retries === maxRetries) throw error
      await sleep(2 * second)
    }
  }
}

/**
 * Returns why the connection ended, or undefined once the phone is linked and all keys are saved. After a scan, the
 * service always ends the first connection and expects a new one.
 */
async function connect(library: Library, { folder, second }: LinkingRequest, whenOpen: () => void) {
  const { useMultiFileAuthState: openKeys } = library
  const { state, saveCreds } = await openKeys(folder)
  const { write, finish } = createWriteQueue()
  const { version } = await library.fetchLatestWaWebVersion({ signal: AbortSignal.timeout(5 * second) })
  log(`Starting login for ${basename(folder)}, version: ${version.join(".")}`)
  const socket = library.makeWASocket({
    version,
    auth: { creds: state.creds, keys: { ...state.keys, set: data => write(() => state.keys.set(data)) } },
    logger: silent,
    connectTimeoutMs: 60 * second,
    agent: https.globalAgent,
  })

  const open = Promise.withResolvers<void>()
  const saved = Promise.withResolvers<void>()
  const closed = Promise.withResolvers<Error>()
  let isOpen = false
  socket.ev.on("creds.update", () => {
    const isLast = isOpen
    write(saveCreds).then(() => isLast && saved.resolve(), closed.resolve)
  })
  socket.ev.on("connection.update", ({ connection, lastDisconnect, qr }) => {
    if (qr) {
      log("QR received")
      sendMessage({ type: "qr", text: qr })
    }
    if (connection === "close") closed.resolve(lastDisconnect?.error ?? new Error("no reason given"))
    if (connection === "open") {
      log("Connection opened! Waiting for credentials to be saved...")
      isOpen = true
      whenOpen()
      open.resolve()
    }
  })

  const linked = open.promise
    .then(() => Promise.race([saved.promise, sleep(15 * second)]))
    .then(() => sleep(3 * second))
  const end = await Promise.race([linked, closed.promise])
  if (!end) log("Finishing login, closing socket to hand over to Gateway...")
  socket.end(undefined)
  await finish()
  return end
}

const drop = () => {}
const silent = {
  level: "silent",
  child: () => silent,
  trace: drop,
  debug: drop,
  info: drop,
  warn: drop,
  error: drop,
}

const statusOf = (error: Error) => (error as { output?: { statusCode?: number } }).output?.statusCode
