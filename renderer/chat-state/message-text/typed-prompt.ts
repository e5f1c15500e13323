import { detectSelectedSkill } from "../history/selected-skill.ts"

/** Also matches a block without an end: the gateway truncates the titles that it makes from prompts. */
const internalBlocks = /\[(TESSRO_INTERNAL_\w*)(?:\][\s\S]*?\[\/\1\]|[\s\S]*)/g

/**
 * Returns what the user typed of a prompt that was sent with notes or a skill. If that is nothing but the skill,
 * returns its name, as in "/cats". Other prompts are returned unchanged.
 */
export function typedPrompt(sent: string): string {
  const text = sent.replace(internalBlocks, "")
  if (text === sent) return sent
  const request = text.replace(/^\s*User request:\s*/, "")
  const typed = request.replace(/^\/skill \S+ /, "").trimEnd()
  const name = /^\/skill (\S+)/.exec(request)?.[1] ?? detectSelectedSkill(sent)?.name
  return typed || (name ? `/${name}` : "")
}
