import type { Channel } from "../channels/channel.ts"

export type LoadedPlugin = { id: string; folder: string; channels: Channel[] }

const loaded: LoadedPlugin[] = []
const faults = new Map<string, string>()

/** What plug-ins bring to the running program. */
export const loadedPlugins = (): readonly LoadedPlugin[] => loaded

export const addPlugin = (plugin: LoadedPlugin) => void loaded.push(plugin)

/** Why an installed plug-in is not among them. */
export const pluginFault = (id: string) => faults.get(id)

export const addFault = (id: string, reason: string) => void faults.set(id, reason)
