import { logger } from "../../core/logger.ts"
import type { MarketplaceProvider } from "../skills/marketplace/provider.ts"
import type { Extension, ExtensionContext } from "./extension.ts"
import { waitWithTimeout } from "./wait-with-timeout.ts"

export class ExtensionRegistry {
  /** In the order in which they came. */
  readonly extensions = new Map<string, Extension>()
  ctx: ExtensionContext | undefined
  readonly hostApiUnregisters = new Map<string, () => void>()

  /**
   * Sets up everything that is registered, one after another. Extensions that need no time are ready when this
   * returns: the page's first requests find what they answer.
   */
  async initialize(context: ExtensionContext): Promise<void> {
    this.ctx = context
    // One that comes meanwhile is set up as it registers.
    for (const extension of this.getAll()) {
      if (this.ctx !== context) return
      const rest = this.#setUp(extension, context)
      if (rest) await waitWithTimeout(rest, `The setup of "${extension.id}"`)
    }
  }

  /** Answers nothing when it is done already. Never fails. */
  #setUp(extension: Extension, context: ExtensionContext, kind = "Extension"): Promise<void> | undefined {
    const fail = (error: unknown) =>
      logger.error(`[extensions] ${kind} "${extension.id}" failed to initialize:`, error)
    const finish = () => {
      if (this.ctx !== context) return
      this.registerHostApiContributions(extension, context)
      logger.info(`[extensions] Extension "${extension.id}" initialized`)
    }
    try {
      const setup = extension.setup(context)
      if (setup) return Promise.resolve(setup).then(finish).catch(fail)
      finish()
    } catch (error) {
      fail(error)
    }
  }

  register(extension: Extension): void {
    const { id } = extension
    if (this.extensions.has(id)) {
      logger.warn(`[extensions] Extension "${id}" is already registered; skipping duplicate`)
      return
    }
    this.extensions.set(id, extension)
    logger.debug(`[extensions] Registered extension "${id}"`)
    if (this.ctx) this.#setUp(extension, this.ctx, "Late-registered extension")
  }

  get(id: string): Extension | undefined {
    return this.extensions.get(id)
  }

  getAll(): Extension[] {
    return [...this.extensions.values()]
  }

  /** The latest one. */
  getMarketplaceProvider(): MarketplaceProvider | undefined {
    return this.getAll().findLast(isMarketplace)
  }

  /** All at once: the application ends soon, and none may miss it because another takes long. */
  async teardownAll(): Promise<void> {
    const all = this.getAll()
    this.extensions.clear()
    this.ctx = undefined
    await Promise.all(all.map(extension => this.#tearDown(extension)))
  }

  async #tearDown(extension: Extension): Promise<void> {
    try {
      this.#unregister(extension.id)
      await extension.teardown?.()
    } catch (error) {
      logger.warn(`[extensions] Extension "${extension.id}" teardown failed:`, error)
    }
  }

  registerHostApiContributions(extension: Extension, context: ExtensionContext): void {
    this.#unregister(extension.id)
    const contributions = extension.getHostApiContributions?.(context) ?? []
    if (!contributions.length) return
    this.hostApiUnregisters.set(extension.id, context.hostApi.register(extension.id, contributions))
  }

  #unregister(id: string): void {
    this.hostApiUnregisters.get(id)?.()
    this.hostApiUnregisters.delete(id)
  }
}

const isMarketplace = (extension: Extension): extension is Extension & MarketplaceProvider =>
  Boolean(extension.getCapability && extension.search && extension.install)
