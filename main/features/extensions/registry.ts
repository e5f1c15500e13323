import { logger } from "../../core/logger.ts"
import type { MarketplaceProvider } from "../skills/marketplace/provider.ts"
import type { Extension, ExtensionContext } from "./extension.ts"
import { waitWithTimeout } from "./wait-with-timeout.ts"

export class ExtensionRegistry {
  /** By id, in the order of their registration. */
  readonly extensions = new Map<string, Extension>()
  ctx: ExtensionContext | undefined
  readonly hostApiUnregisters = new Map<string, () => void>()

  /**
   * Sets up all registered extensions, one after another. If none of them needs time, they are ready when the call
   * returns, even before it resolves: the page's first requests find their actions.
   */
  async initialize(context: ExtensionContext): Promise<void> {
    this.ctx = context
    // An extension that is registered meanwhile is set up by `register`.
    for (const extension of this.getAll()) {
      if (this.ctx !== context) return
      const rest = this.#setUp(extension, context)
      if (rest) await waitWithTimeout(rest, `The setup of "${extension.id}"`)
    }
  }

  /** Returns undefined if the setup has already ended, even with an error. The promise never rejects. */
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

  /** Returns the marketplace that was registered last. */
  getMarketplaceProvider(): MarketplaceProvider | undefined {
    return this.getAll().findLast(isMarketplace)
  }

  /**
   * Ends all extensions at the same time: the application ends soon, and a slow one must not keep others from their
   * teardown.
   */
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
