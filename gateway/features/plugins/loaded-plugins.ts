import type { Channel } from "../channels/channel.ts"

export type LoadedPlugin = { id: string; folder: string; channels: Channel[] }

const loaded: LoadedPlugin[] = []
const faults = new Map<string, string>()

/** Returns the plug-ins of the running gateway. */
export const loadedPlugins = (): readonly LoadedPlugin[] => loaded

export const addPlugin = (plugin: LoadedPlugin) => void loaded.push(plugin)

/** Returns why a plug-in wasn't loaded, or undefined if it was, or if there is none with this id. */
export const pluginFault = (id: string) => faults.get(id)

export const addFault = (id: string, reason: string) => void faults.set(id, reason)
