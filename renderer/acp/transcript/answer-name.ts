import i18next, { type TFunction } from "i18next"

/** The gateway's own answers to its questions (`permissions.ts` and `allowance/` in `gateway/agent`). */
const known = [
  ["once", /^Allow once$/],
  ["reject", /^Reject$/],
  ["this", /^Allow this in this chat$/],
  ["command", /^Allow this command in this chat$/],
  ["writing", /^Allow writing in (.+) in this chat$/s],
  ["named", /^Allow (.+) in this chat$/s],
] as const

/** In the user's language. What another agent offers stands as it gave it. */
export function answerName(name: string, t: TFunction<"chat">): string {
  for (const [key, pattern] of known) {
    const found = pattern.exec(name)
    if (found) return t(`acp.answers.${key}`, { what: key === "writing" ? listed(found[1]!) : found[1] })
  }
  return name
}

/** "~/a and ~/b" */
const listed = (folders: string) =>
  new Intl.ListFormat(i18next.language).format(folders.split(/ and (?=[~/])/))
