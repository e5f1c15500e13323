/** A plug-in that ships with Tessro. Its id is also the name of its folder among the gateway's extensions. */
export interface ManagedPlugin {
  id: string
  /** What needs it: a configured channel, or the plug-in's own id when it serves none. */
  key: string
  /** Its name for the user; absent when it is installed before a launch only. */
  label?: string
  packageName: string
  /** As what the gateway records it. */
  recordSource: "npm" | "path"
  /** Under these it was known to older versions. */
  olderIds?: readonly string[]
  /** It is not removed when its channel is. */
  stays?: true
}

export const managedPlugins: readonly ManagedPlugin[] = [
  {
    id: "dingtalk",
    key: "dingtalk",
    label: "DingTalk",
    packageName: "@tessro/dingtalk",
    recordSource: "npm",
  },
  {
    id: "wecom",
    key: "wecom",
    label: "WeCom",
    packageName: "@wecom/wecom-brantlix-plugin",
    recordSource: "path",
    olderIds: ["wecom-brantlix-plugin"],
  },
  {
    id: "feishu-brantlix-plugin",
    key: "feishu",
    label: "Feishu",
    packageName: "@larksuite/brantlix-lark",
    recordSource: "path",
    olderIds: ["brantlix-lark", "feishu"],
  },
  {
    id: "whatsapp",
    key: "whatsapp",
    label: "WhatsApp",
    packageName: "@brantlix/whatsapp",
    recordSource: "npm",
    stays: true,
  },
  {
    id: "discord",
    key: "discord",
    label: "Discord",
    packageName: "@brantlix/discord",
    recordSource: "npm",
    stays: true,
  },
  { id: "qqbot", key: "qqbot", packageName: "@brantlix/qqbot", recordSource: "npm", stays: true },
  {
    id: "brantlix-weixin",
    key: "brantlix-weixin",
    label: "WeChat",
    packageName: "@tencent-weixin/brantlix-weixin",
    recordSource: "npm",
  },
  {
    id: "tessro-openai-image",
    key: "tessro-openai-image",
    label: "Tessro OpenAI Image",
    packageName: "tessro-openai-image-plugin",
    recordSource: "path",
  },
  {
    id: "tessro-doubao-search",
    key: "tessro-doubao-search",
    packageName: "tessro-doubao-search-plugin",
    recordSource: "path",
    stays: true,
  },
]

export const findManagedPlugin = (id: string) => managedPlugins.find(plugin => plugin.id === id)

/** The plug-in that a configured channel needs; nothing for the channels built into the gateway. */
export const findPluginOfChannel = (channelId: string) =>
  managedPlugins.find(plugin => plugin.key === channelId)

/** Every id under which records of a plug-in may stand. */
export const managedIdsOf = (plugin: ManagedPlugin): string[] => [plugin.id, ...(plugin.olderIds ?? [])]

export const listManagedPluginIds = (): string[] => managedPlugins.flatMap(managedIdsOf)
