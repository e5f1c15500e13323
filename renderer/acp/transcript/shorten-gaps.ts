import type { TFunction } from "i18next"

/** White space, and characters that draw nothing though they are none. */
const blank = String.raw`[[\p{White_Space}\p{Default_Ignorable_Code_Point}\u2800]--\n]`
const emptyLines = new RegExp(String.raw`\n(?:${blank}*\n){2,}`, "gv")
const longBlank = new RegExp(`${blank}{100,}`, "gv")

/** A command with its long gaps written out: they would push the rest of it out of sight. */
export const shortenGaps = (command: string, t: TFunction<"chat">): string =>
  command
    .replace(emptyLines, gap => `\n${t("acp.emptyLines", { count: gap.split("\n").length - 2 })}\n`)
    .replace(longBlank, gap => ` ${t("acp.blankCharacters", { count: gap.length })} `)
