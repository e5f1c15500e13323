import { messageOf } from "../core/error-message.ts"

/** Texts that the application takes for a lost connection (`isAcpTransportFailure`), with the replacement. */
const misleadingTexts: [RegExp, string][] = [
  [/internal error/gi, "internal fault"],
  [/ECONNRESET/gi, "connection lost"],
  [/connection closed/gi, "connection ended"],
  [/transport disconnected/gi, "transport lost"],
]

/** Returns an error's message, without the texts with which the application would start a recovery. */
export const errorTextForApplication = (error: unknown): string =>
  misleadingTexts.reduce((text, [pattern, plain]) => text.replace(pattern, plain), messageOf(error))
