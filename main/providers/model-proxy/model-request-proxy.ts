import { EventEmitter } from "node:events"
import { join } from "node:path"
import { isDeepStrictEqual } from "node:util"
import { type ProxyRoute, proxyPortVariable } from "../../../common/model-proxy-messages.ts"
import { currentProxyEnv } from "../../network/proxy-env.ts"
import type { ProxyWorker } from "./proxy-worker.ts"

interface Options {
  script: string
  /** The variables for the user's proxy, such as `https_proxy`. They override those of this process. */
  proxyEnv(): Promise<NodeJS.ProcessEnv>
  responseTimeoutMs: number
}

interface WorkerState {
  started: Promise<{ worker: ProxyWorker; port: number }>
  worker?: ProxyWorker
  proxyEnv?: NodeJS.ProcessEnv
}

const defaults: Options = {
  script: join(import.meta.dirname, "../../../model-proxy/index.ts"),
  proxyEnv: currentProxyEnv,
  responseTimeoutMs: 5000,
}

/**
 * Passes the gateway's requests on to the providers of custom accounts, through the user's proxy, and says in plain
 * words why a provider can't be reached. Its worker process starts with the first route. "lost" is emitted if the
 * worker ends on its own: its URLs don't work until their routes are added again.
 */
export class ModelRequestProxy extends EventEmitter<{ lost: [] }> {
  readonly #options: Options
  #state: WorkerState | undefined
  #lastPort = 0

  constructor(options: Partial<Options> = {}) {
    super()
    this.#options = { ...defaults, ...options }
  }

  /** To be called before the first start, with the port that the gateway knows from the last run. */
  preferPort(port: number): void {
    this.#lastPort ||= port
  }

  /** Returns the URL that leads to the route's provider. */
  async upsertRoute(route: ProxyRoute): Promise<string> {
    const { worker, port } = await this.ensureStarted()
    await worker.addRoute(route)
    return `http://127.0.0.1:${port}/providers/${encodeURIComponent(route.routeId)}`
  }

  ensureStarted(): WorkerState["started"] {
    if (this.#state) return this.#state.started
    const started = Promise.withResolvers<Awaited<WorkerState["started"]>>()
    const state: WorkerState = { started: started.promise }
    this.#state = state
    this.#start(state).then(started.resolve, error => {
      if (this.#state === state) this.#state = undefined
      started.reject(error)
    })
    return state.started
  }

  stop(): void {
    const state = this.#state
    this.#state = undefined
    state?.worker?.stop(stopped())
  }

  /** Stops the worker if the proxy variables have changed since its start. */
  async stopOutdated(): Promise<void> {
    const proxyEnv = await this.#options.proxyEnv()
    if (this.#state?.proxyEnv && !isDeepStrictEqual(this.#state.proxyEnv, proxyEnv)) this.stop()
  }

  async #start(state: WorkerState) {
    const { script, proxyEnv, responseTimeoutMs } = this.#options
    state.proxyEnv = await proxyEnv()
    const { ProxyWorker } = await import("./proxy-worker.ts")
    if (this.#state !== state) throw stopped()
    const env = { ...process.env, ...state.proxyEnv, [proxyPortVariable]: String(this.#lastPort) }
    const worker = new ProxyWorker({ script, env, responseTimeoutMs })
    state.worker = worker
    const port = await worker.started()
    this.#lastPort = port
    void worker.ended().then(() => {
      if (this.#state !== state) return
      this.#state = undefined
      this.emit("lost")
    })
    return { worker, port }
  }
}

const stopped = () => new Error("Model request proxy stopped")
