import i18next, { type TFunction } from "i18next"

/**
 * Finds the names that the gateway gives the possible answers, in ACP the options (`optionsFor`, and the functions
 * whose names begin with `permissionFor`).
 */
const gatewayOptions = [
  ["once", /^Allow once$/],
  ["reject", /^Reject$/],
  ["this", /^Allow this in this chat$/],
  ["command", /^Allow this command in this chat$/],
  ["all", /^Allow all commands for this answer$/],
  ["writing", /^Allow writing in (.+) in this chat$/s],
  ["named", /^Allow (.+) in this chat$/s],
] as const

/** Translates an answer to a request for permission, such as "Allow once". Those of other agents stay as they are. */
export function optionName(name: string, t: TFunction<"chat">): string {
  for (const [key, pattern] of gatewayOptions) {
    const found = pattern.exec(name)
    if (found) return t(`acp.answers.${key}`, { what: key === "writing" ? listed(found[1]!) : found[1] })
  }
  return name
}

/** Translates the "and" in "~/a and ~/b". */
const listed = (folders: string) =>
  new Intl.ListFormat(i18next.language).format(folders.split(/ and (?=[~/])/))
