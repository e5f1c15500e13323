/** The messenger and the account of "feishu-sales-bot": only the account can have hyphens. */
export function splitChannelKey(key: string): { channelType: string; accountId?: string } {
  const end = key.indexOf("-")
  return end < 0 ? { channelType: key } : { channelType: key.slice(0, end), accountId: key.slice(end + 1) }
}
