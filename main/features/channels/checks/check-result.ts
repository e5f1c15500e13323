import type { ChannelCheck } from "../../../../common/host/channels.ts"

export const checkResult = (errors: string[], warnings: string[] = []): ChannelCheck => ({
  valid: !errors.length,
  errors,
  warnings,
})
