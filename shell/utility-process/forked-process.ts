import { type ChildProcess, spawn } from "node:child_process"
import { EventEmitter } from "node:events"
import { constants } from "node:os"
import type { Readable } from "node:stream"
import type { UtilityProcess, UtilityProcessEvents, UtilityProcessOptions } from "../types.ts"

const childPreload = new URL("./child-preload.ts", import.meta.url).href
/**
 * With `--use-system-ca`, Node accepts a company's certificate authority, which only the system knows. An environment
 * variable would also reach the commands of the agents.
 */
const nodeOptions = ["--use-system-ca", "--import", childPreload]

export class ForkedProcess extends EventEmitter<UtilityProcessEvents> implements UtilityProcess {
  readonly #child: ChildProcess
  readonly stdout: Readable | null
  readonly stderr: Readable | null
  #hasEnded = false

  constructor(entry: string, args: string[], options: UtilityProcessOptions) {
    super()
    this.#child = spawn(options.execPath ?? process.execPath, [...nodeOptions, entry, ...args], {
      cwd: options.cwd,
      env: options.env,
      stdio: ["ignore", "pipe", "pipe", "ipc"],
      serialization: "advanced",
      windowsHide: true,
      // Ctrl+C in the terminal reaches the whole group, but the application ends its children in its own order.
      detached: process.platform !== "win32",
    })
    this.stdout = this.#child.stdout
    this.stderr = this.#child.stderr
    this.#forwardEvents()
  }

  /** Undefined if the process couldn't start, and once it has ended: another one may have the id by then. */
  get pid(): number | undefined {
    return this.#hasEnded ? undefined : this.#child.pid
  }

  postMessage(message: unknown): void {
    if (this.#child.connected) this.#child.send(message as object, () => {})
  }

  kill(): boolean {
    return !this.#hasEnded && this.#child.kill()
  }

  #forwardEvents(): void {
    // An "error" event without a listener would end the application.
    this.on("error", () => {})
    this.#child.on("spawn", () => this.emit("spawn"))
    this.#child.on("message", message => this.emit("message", message))
    this.#child.on("error", error => this.emit("error", error))
    this.#child.on("exit", (code, signal) => {
      this.#hasEnded = true
      this.emit("exit", code ?? 128 + constants.signals[signal ?? "SIGTERM"], signal)
    })
  }
}
