import { listenersFromProc } from "./port-listeners-linux.ts"
import { type ProcessSystem, realSystem } from "./process-system.ts"

const timeoutMs = 5000

/** Returns the ids of the processes that listen on a TCP port, each once. Empty if they can't be determined. */
export async function listPortListeners(port: number, system: ProcessSystem = realSystem): Promise<string[]> {
  try {
    return [...new Set(await read(port, system))]
  } catch {
    return []
  }
}

function read(port: number, system: ProcessSystem): Promise<string[]> {
  if (system.platform === "win32") return listenersFromNetstat(port, system)
  // On Linux, `lsof` would return the same, but delay every start by a quarter of a second.
  return system.platform === "linux" ? listenersFromProc(port) : listenersFromLsof(port, system)
}

async function listenersFromNetstat(port: number, system: ProcessSystem): Promise<string[]> {
  const output = await system.run("netstat", ["-ano"], timeoutMs)
  return output.split(/\r?\n/).flatMap(line => {
    const [, localAddress = "", remoteAddress = "", , pid] = line.trim().split(/\s+/)
    // The state in the next column is in the system's language.
    const isListening = remoteAddress.endsWith(":0")
    return isListening && pid && localAddress.endsWith(`:${port}`) ? [pid] : []
  })
}

async function listenersFromLsof(port: number, system: ProcessSystem): Promise<string[]> {
  // Without -n and -P, `lsof` looks up names, which can take longer than the whole start.
  const output = await system.run("lsof", ["-nP", `-iTCP:${port}`, "-sTCP:LISTEN", "-t"], timeoutMs)
  return output.split(/\s+/).filter(Boolean)
}
