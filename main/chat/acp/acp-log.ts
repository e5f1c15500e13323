import { logger } from "../../core/logger.ts"
import { maskSecrets } from "../../core/mask-secrets.ts"

const line =
  (level: "debug" | "info" | "warn" | "error") =>
  (text: string): void =>
    logger[level](`[acp-chat] ${maskSecrets(text)}`)

/** Masks secrets, since the agent's errors quote its providers, API keys included. */
export const acpLog = { debug: line("debug"), info: line("info"), warn: line("warn"), error: line("error") }
