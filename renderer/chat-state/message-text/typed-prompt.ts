import { detectSelectedSkill } from "../history/selected-skill.ts"

/** In the gateway's titles a block may have no end. */
const internalBlocks = /\[(TESSRO_INTERNAL_\w*)(?:\][\s\S]*?\[\/\1\]|[\s\S]*)/g

/** What the user typed of a prompt that was sent with notes or a skill. All others are as they were typed. */
export function typedPrompt(sent: string): string {
  const text = sent.replace(internalBlocks, "")
  if (text === sent) return sent
  const request = text.replace(/^\s*User request:\s*/, "")
  const typed = request.replace(/^\/skill \S+ /, "").trimEnd()
  const name = /^\/skill (\S+)/.exec(request)?.[1] ?? detectSelectedSkill(sent)?.name
  return typed || (name ? `/${name}` : "")
}
