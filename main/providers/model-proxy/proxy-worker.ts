import { finished } from "node:stream/promises"
import { setTimeout as delay } from "node:timers/promises"
import { utilityProcess } from "#shell"
import type { FromProxyWorker, ProxyRoute, ToProxyWorker } from "../../../common/model-proxy-messages.ts"
import type { UtilityProcess } from "../../../shell/types.ts"
import { logger } from "../../core/logger.ts"
import { readStderrTail } from "../stderr-tail.ts"

const maxTailLength = 2000
/** Milliseconds. The last error output of a process can arrive shortly after its exit. */
const outputGraceMs = 50

export interface ProxyWorkerOptions {
  script: string
  env: NodeJS.ProcessEnv
  /** Milliseconds, for the start and for each route. */
  responseTimeoutMs: number
}

/** One process of the model-request proxy, from its start to its end. */
export class ProxyWorker {
  readonly #child: UtilityProcess
  readonly #responseTimeoutMs: number
  readonly #port = Promise.withResolvers<number>()
  readonly #pendingRoutes = new Map<string, PromiseWithResolvers<void>>()
  /** Rejects with the reason for the end, and never resolves. */
  readonly #end = Promise.withResolvers<never>()
  readonly #stderr = readStderrTail(maxTailLength, line =>
    logger.warn("[model-proxy] Worker diagnostic:", line),
  )
  #lastRequestId = 0

  constructor({ script, env, responseTimeoutMs }: ProxyWorkerOptions) {
    this.#responseTimeoutMs = responseTimeoutMs
    this.#end.promise.catch(() => {})
    this.#child = utilityProcess.fork(script, [], { env, stdio: "pipe" })
    this.#child.stdout?.resume()
    this.#child.stderr?.on("data", chunk => this.#stderr.write(chunk))
    this.#child.on("message", message => this.#receive(message as FromProxyWorker))
    this.#child.once("error", () => void this.#fail("Model request proxy worker error"))
    this.#child.once("exit", code => void this.#fail(`Model request proxy worker exited with code ${code}`))
  }

  /** Resolves once the process has ended or was told to end. */
  async ended(): Promise<void> {
    await this.#end.promise.catch(() => {})
  }

  /** Resolves with the port of the process. */
  async started(): Promise<number> {
    try {
      return await this.#withTimeout(this.#port.promise, () =>
        this.#withLastWords("Model request proxy worker startup timed out"),
      )
    } catch (error) {
      this.stop(error)
      throw error
    }
  }

  async addRoute(route: ProxyRoute): Promise<void> {
    const requestId = String(++this.#lastRequestId)
    const acknowledged = Promise.withResolvers<void>()
    this.#pendingRoutes.set(requestId, acknowledged)
    this.#post({ type: "route.upsert", requestId, ...route })
    try {
      await this.#withTimeout(
        acknowledged.promise,
        () => "Model request proxy route acknowledgement timed out",
      )
    } finally {
      this.#pendingRoutes.delete(requestId)
    }
  }

  /** Ends the process. All pending calls reject with the reason. */
  stop(reason: unknown): void {
    this.#end.reject(reason)
    this.#post({ type: "shutdown" })
    this.#child.kill()
  }

  #post(message: ToProxyWorker): void {
    this.#child.postMessage(message)
  }

  #receive(message: FromProxyWorker): void {
    if (message.type === "ready") this.#port.resolve(message.port)
    if (message.type === "route.ready") this.#pendingRoutes.get(message.requestId)?.resolve()
    if (message.type === "route.error") {
      this.#pendingRoutes.get(message.requestId)?.reject(new Error(message.message))
    }
  }

  async #withTimeout<T>(response: Promise<T>, timeoutMessage: () => string): Promise<T> {
    const timeout = Promise.withResolvers<never>()
    const timer = setTimeout(() => timeout.reject(new Error(timeoutMessage())), this.#responseTimeoutMs)
    try {
      return await Promise.race([response, this.#end.promise, timeout.promise])
    } finally {
      clearTimeout(timer)
    }
  }

  async #fail(message: string): Promise<void> {
    const { stderr } = this.#child
    if (stderr) await Promise.race([finished(stderr).catch(() => {}), delay(outputGraceMs)])
    this.#end.reject(new Error(this.#withLastWords(message)))
  }

  #withLastWords(message: string): string {
    const words = this.#stderr.flush()
    return words ? `${message}: ${words}` : message
  }
}
