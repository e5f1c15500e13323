import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { folderMimeType } from "../../../files/file-types.ts"
import { pathKey } from "../attachments/dropped-files.ts"
import type { ComposerAttachment, Draft } from "../draft-types.ts"
import { findSkills, getSkills } from "./composer-skills.ts"
import { commentSkill, imageSkill } from "./in-house-skills.ts"
import { asksForCommentReply, asksForImage, mentionsSkill } from "./intent.ts"
import { findTokens } from "./tokens.ts"

const isFolder = ({ mimeType }: ComposerAttachment) => mimeType === folderMimeType

const mayMeanSkill = (text: string) =>
  [mentionsSkill, asksForImage, asksForCommentReply].some(isMeant => isMeant(text))

/** Whether a message may have to do with skills. Most don't, and need no requests to the main process. */
export const mayNeedSkill = ({ text, attachments }: Draft) =>
  findTokens(text).length > 0 || attachments.some(isFolder) || mayMeanSkill(text)

/** Returns the skills whose tokens are in a text. What looks like a token can also be a path in a table. */
export async function namedSkills(text: string): Promise<QuickAccessSkill[]> {
  const tokens = findTokens(text)
  const found = tokens.length ? await findSkills(tokens.map(({ name }) => name)) : []
  return [...new Set(found)].filter(skill => skill !== undefined)
}

/**
 * Returns the skill whose folder is attached, if it is one on the user's desktop. The gateway doesn't know these
 * skills.
 */
export async function attachedSkill(
  attachments: readonly ComposerAttachment[],
): Promise<QuickAccessSkill | undefined> {
  const folders = new Set(attachments.filter(isFolder).map(({ stagedPath }) => pathKey(stagedPath)))
  const skills = folders.size ? await getSkills() : []
  return skills.find(({ source, baseDir }) => source === "external" && folders.has(pathKey(baseDir)))
}

/** Returns the skill that a request asks for without a token. */
export async function automaticSkill(text: string): Promise<QuickAccessSkill | undefined> {
  if (findTokens(text).length > 0 || !mayMeanSkill(text)) return undefined
  const skills = await getSkills()
  const words = text.toLowerCase()
  const isMentioned = ({ name, aliases = [], source }: QuickAccessSkill) =>
    source === "external" && [name, ...aliases].some(one => words.includes(one.toLowerCase()))
  const mentioned = mentionsSkill(text) ? skills.find(isMentioned) : undefined
  if (mentioned) return mentioned
  const meant = asksForImage(text) ? imageSkill : asksForCommentReply(text) ? commentSkill : undefined
  return skills.find(({ name }) => name === meant)
}
