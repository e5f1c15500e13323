import type { TFunction } from "i18next"

/** Whitespace and invisible characters, such as U+200D, but no line feed. */
const blank = String.raw`[[\p{White_Space}\p{Default_Ignorable_Code_Point}\u2800]--\n]`
const emptyLines = new RegExp(String.raw`\n(?:${blank}*\n){2,}`, "gv")
const longBlank = new RegExp(`${blank}{100,}`, "gv")

/**
 * Replaces long gaps in a command by their length, as in "(120 empty lines)". They could hide the rest of the command.
 */
export const shortenGaps = (command: string, t: TFunction<"chat">): string =>
  command
    .replace(emptyLines, gap => `\n${t("acp.emptyLines", { count: gap.split("\n").length - 2 })}\n`)
    .replace(longBlank, gap => ` ${t("acp.blankCharacters", { count: gap.length })} `)
