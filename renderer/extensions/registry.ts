import i18next from "i18next"
import type { RendererExtension, SendContext, SendVerdict } from "./extension.ts"

export class RendererExtensionRegistry {
  /** In the order of their registration. */
  extensions: RendererExtension[] = []

  register(extension: RendererExtension): void {
    if (this.extensions.some(({ id }) => id === extension.id)) {
      console.warn(`[extensions] Renderer extension "${extension.id}" already registered`)
      return
    }
    this.extensions.push(extension)
    if (extension.i18nResources) this.loadI18nResources(extension.i18nResources)
  }

  loadI18nResources(resources: NonNullable<RendererExtension["i18nResources"]>): void {
    for (const [language, namespaces] of Object.entries(resources)) {
      for (const [namespace, texts] of Object.entries(namespaces)) {
        i18next.addResourceBundle(language, namespace, texts, true, true)
      }
    }
  }

  getAll = () => [...this.extensions]
  getExtraNavItems = () => this.extensions.flatMap(({ sidebar }) => sidebar?.navItems ?? [])
  getHiddenRoutes = () => new Set(this.extensions.flatMap(({ sidebar }) => sidebar?.hiddenRoutes ?? []))
  getExtraRoutes = () => this.extensions.flatMap(({ routes }) => routes?.routes ?? [])
  getExtraSettingsSections = () =>
    this.extensions
      .flatMap(({ settings }) => settings?.sections ?? [])
      .sort((one, other) => (one.order ?? 100) - (other.order ?? 100))
  getSkillDetailMetaComponents = () =>
    this.extensions.flatMap(({ skills }) => skills?.detailMetaComponents ?? [])
  getChatComposerStatusComponents = () =>
    this.extensions.flatMap(({ chat }) => chat?.composerStatusComponents ?? [])
  hasChatBeforeSendHooks = () => this.extensions.some(({ chat }) => chat?.beforeSend)

  /**
   * Asks the extensions one after the other until one blocks the message, and returns its verdict, or `ok: true` if
   * none does. Rejects if one of them throws.
   */
  async runChatBeforeSend(context: SendContext): Promise<SendVerdict> {
    for (const { chat } of this.getAll()) {
      const verdict = await chat?.beforeSend?.(context)
      if (verdict?.ok === false) return verdict
    }
    return { ok: true }
  }

  async initializeAll(): Promise<void> {
    for (const extension of this.getAll()) {
      try {
        await extension.setup?.()
      } catch (error) {
        console.error(`[extensions] Renderer extension "${extension.id}" setup failed:`, error)
      }
    }
  }

  teardownAll(): void {
    for (const extension of this.getAll()) {
      try {
        extension.teardown?.()
      } catch (error) {
        console.warn(`[extensions] Renderer extension "${extension.id}" teardown failed:`, error)
      }
    }
    this.extensions = []
  }
}

export const rendererExtensions = new RendererExtensionRegistry()
