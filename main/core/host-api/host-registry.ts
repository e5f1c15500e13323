import type { HostServices } from "../../../common/host-api.ts"

export type HostAction = (payload?: unknown) => unknown

export interface HostApiContribution {
  module: string
  actions: Record<string, HostAction>
}

interface HostActionEntry {
  action: HostAction
  ownerId: string
}

const contributedName = /^[A-Za-z][A-Za-z0-9_-]*$/

function checkHostApiName(kind: "module" | "action", name: string): void {
  if (!contributedName.test(name)) throw new Error(`Invalid host API ${kind}: ${name}`)
}

/** The functions that handle the page's requests, by module and action. The first to register an action keeps it. */
export class HostApiRegistry {
  readonly modules = new Map<string, Map<string, HostActionEntry>>()

  registerCoreServices(services: HostServices): void {
    for (const [module, service] of Object.entries(services)) {
      if (typeof service !== "object" || service === null) continue
      for (const [name, action] of Object.entries(service)) {
        if (typeof action === "function") this.registerAction(module, name, action as HostAction, "core")
      }
    }
  }

  /**
   * Registers the actions of an extension, and returns a function that removes them. If one can't be registered, those
   * before it stay.
   */
  registerExtensionContributions(ownerId: string, contributions: HostApiContribution[]): () => void {
    const registered: [module: string, action: string][] = []
    for (const { module, actions } of contributions) {
      checkHostApiName("module", module)
      for (const [name, action] of Object.entries(actions)) {
        checkHostApiName("action", name)
        this.registerAction(module, name, action, ownerId)
        registered.push([module, name])
      }
    }
    return () => {
      for (const [module, name] of registered) this.#remove(module, name, ownerId)
    }
  }

  resolve(module: string, action: string): HostAction | undefined {
    return this.modules.get(module)?.get(action)?.action
  }

  registerAction(module: string, name: string, action: HostAction, ownerId: string): void {
    const actions = this.modules.get(module) ?? new Map<string, HostActionEntry>()
    if (actions.has(name)) throw new Error(`Host API action already registered: ${module}.${name}`)
    actions.set(name, { action, ownerId })
    this.modules.set(module, actions)
  }

  #remove(module: string, name: string, ownerId: string): void {
    const actions = this.modules.get(module)
    if (actions?.get(name)?.ownerId !== ownerId) return
    actions.delete(name)
    if (!actions.size) this.modules.delete(module)
  }
}
