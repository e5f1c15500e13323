/** The values of the setting `chatRuntime` that have a page. */
export const chatRuntimes = ["acp", "legacy"] as const
export type ChatRuntime = (typeof chatRuntimes)[number]

export const hasRuntime = (name: string) => (chatRuntimes as readonly string[]).includes(name)
