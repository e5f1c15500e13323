import { messageOf } from "../config/message-of.ts"

/** Texts by which the application knows a lost connection; in a failure they would start a recovery. */
const misread: [RegExp, string][] = [
  [/internal error/gi, "internal fault"],
  [/ECONNRESET/gi, "connection lost"],
  [/connection closed/gi, "connection ended"],
  [/transport disconnected/gi, "transport lost"],
]

/** What went wrong in a run, in words for the user. */
export const failureText = (error: unknown): string =>
  misread.reduce((text, [pattern, plain]) => text.replace(pattern, plain), messageOf(error))
