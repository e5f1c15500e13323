import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { createRequire } from "node:module"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { gatewayEntry } from "./command-line.ts"
import type { TestControl } from "./control/test-control.ts"
import { openSocket, type Sent } from "./socket.ts"

/** The project's own Node: an older one would start the gateway in a second process, which SIGKILL doesn't reach. */
const node = createRequire(import.meta.url).resolve("node/bin/node")

export type TestGateway = Awaited<ReturnType<typeof startGateway>>

type Options = {
  /** The home folder of an earlier gateway, to continue with its data. */
  home?: string
  config?: object
  /** Scripted replies in place of the model: see `TestControl`. */
  turns?: object[][]
  control?: TestControl
  env?: Record<string, string>
}

/** Starts the real gateway on a free port, in a home folder of its own, and connects one client to it. */
export async function startGateway(options: Options = {}) {
  const home = options.home ?? mkdtempSync(join(tmpdir(), "gateway-"))
  const path = (...parts: string[]) => join(home, ".brantlix", ...parts)
  const write = (file: string, content: object) => {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, JSON.stringify(content))
  }
  const controlFile = join(home, "control.json")
  const configure = (config: object) => write(path("brantlix.json"), config)
  let currentControl: TestControl = {}
  const control = (more: TestControl) => {
    currentControl = { ...currentControl, ...more }
    write(controlFile, currentControl)
  }
  const setTurns = (turns: object[][]) => control({ turns })
  control({ ...options.control, turns: options.turns ?? [] })
  if (options.config) configure(options.config)
  rmSync(path("run", "gateway.json"), { force: true })

  const env = {
    ...process.env,
    HOME: home,
    USERPROFILE: home,
    BRANTLIX_TEST_CONTROL: controlFile,
    ...options.env,
  }
  const child = spawn(node, [gatewayEntry, "gateway", "--port", "0", "--token", "secret"], {
    env,
    stdio: ["ignore", "ignore", "pipe"],
  })
  let stderr = ""
  child.stderr.on("data", chunk => (stderr += chunk))
  const exited = once(child, "exit")

  const end = async (signal: NodeJS.Signals = "SIGTERM") => {
    child.kill(signal)
    await exited
  }
  const until = async <T>(find: () => T | undefined | false, what = "a condition"): Promise<T> => {
    for (let waited = 0; waited < 20_000; waited += 20) {
      const found = find()
      if (found) return found
      if (child.exitCode !== null) throw new Error(`The gateway ended: ${stderr}`)
      await wait(20)
    }
    throw new Error(`Waited in vain for ${what}. ${stderr}`)
  }

  await until(() => existsSync(path("run", "gateway.json")), "the gateway")
  const { port } = JSON.parse(readFileSync(path("run", "gateway.json"), "utf8"))
  const client = await connectClient(port, until)
  return {
    ...client,
    home,
    path,
    port,
    pid: child.pid!,
    configure,
    control,
    setTurns,
    until,
    end,
    stderr: () => stderr,
    /** Returns the stored records of a chat of the agent "main". */
    transcript(sessionKey: string): Sent[] {
      const index = JSON.parse(readFileSync(path("agents", "main", "sessions", "sessions.json"), "utf8"))
      const file = path("agents", "main", "sessions", index[sessionKey].sessionFile)
      return readFileSync(file, "utf8")
        .trim()
        .split("\n")
        .map(line => JSON.parse(line))
    },
    async remove() {
      if (child.exitCode === null && child.signalCode === null) await end()
      rmSync(home, { recursive: true, force: true })
    },
  }
}

async function connectClient(
  port: number,
  until: <T>(find: () => T | undefined | false, what?: string) => Promise<T>,
) {
  const { ask, events } = await openSocket(port)
  let count = 0
  const call = async (method: string, params: object = {}): Promise<Sent> => {
    const frame = await ask(String(++count), method, params)
    if (!frame.ok) throw new Error(frame.error.message)
    return frame.payload
  }
  const login = { client: { id: "gateway-client", mode: "ui" }, auth: { token: "secret" } }
  const isStarting = () =>
    call("connect", login).then(
      () => false,
      error => /gateway starting/.test(error.message),
    )
  while (await isStarting()) await wait(20)

  const findEvent = (event: string, matches: (payload: Sent) => unknown = () => true) =>
    events.find(one => one.event === event && matches(one.payload))?.payload
  return {
    call,
    events,
    /**
     * Waits for an event with this name that matches, unless it has already come. Returns the payload of the first one.
     */
    event: (name: string, matches?: (payload: Sent) => unknown) =>
      until(() => findEvent(name, matches), `the event ${name}`),
  }
}
