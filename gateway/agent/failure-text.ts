import { messageOf } from "../core/error-message.ts"

/** The application takes these texts for a lost connection. In an error message they would start a recovery. */
const misleadingTexts: [RegExp, string][] = [
  [/internal error/gi, "internal fault"],
  [/ECONNRESET/gi, "connection lost"],
  [/connection closed/gi, "connection ended"],
  [/transport disconnected/gi, "transport lost"],
]

export const failureText = (error: unknown): string =>
  misleadingTexts.reduce((text, [pattern, plain]) => text.replace(pattern, plain), messageOf(error))
