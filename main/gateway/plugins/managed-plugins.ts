/** A plug-in that ships with Tessro. Its id is also the name of its folder among the gateway's plug-ins. */
export interface ManagedPlugin {
  id: string
  /** The configured channel that needs the plug-in, or the plug-in's own id if it serves none. */
  key: string
  /** The plug-in's name for the user. Undefined if it is only installed before a launch. */
  label?: string
  packageName: string
  /** The kind of source in the gateway's install record. */
  recordSource: "npm" | "path"
  /** The ids that the plug-in had in older versions. */
  olderIds?: readonly string[]
  /** Set if the plug-in stays installed without its channel. */
  staysInstalled?: true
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
    staysInstalled: true,
  },
  {
    id: "discord",
    key: "discord",
    label: "Discord",
    packageName: "@brantlix/discord",
    recordSource: "npm",
    staysInstalled: true,
  },
  { id: "qqbot", key: "qqbot", packageName: "@brantlix/qqbot", recordSource: "npm", staysInstalled: true },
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
    staysInstalled: true,
  },
]

export const findManagedPlugin = (id: string) => managedPlugins.find(plugin => plugin.id === id)

/** Returns the plug-in that a configured channel needs, or undefined for the channels that are part of the gateway. */
export const findPluginOfChannel = (channelId: string) =>
  managedPlugins.find(plugin => plugin.key === channelId)

/** Returns all ids under which a plug-in can have install records. */
export const managedIdsOf = (plugin: ManagedPlugin): string[] => [plugin.id, ...(plugin.olderIds ?? [])]

export const listManagedPluginIds = (): string[] => managedPlugins.flatMap(managedIdsOf)
