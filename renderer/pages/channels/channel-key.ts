/**
 * Splits "feishu-sales-bot" into messenger and account at the first hyphen: only the account's id can contain hyphens.
 */
export function splitChannelKey(key: string): { channelType: string; accountId?: string } {
  const end = key.indexOf("-")
  return end < 0 ? { channelType: key } : { channelType: key.slice(0, end), accountId: key.slice(end + 1) }
}
