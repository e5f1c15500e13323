import { detectSelectedSkill } from "../history/selected-skill.ts"

/** In the gateway's titles the block has no end. */
const routingBlock =
  /\[TESSRO_INTERNAL_SKILL_ROUTING\](?:[\s\S]*?\[\/TESSRO_INTERNAL_SKILL_ROUTING\]|[\s\S]*)/

/** What the user typed of a prompt that was sent with a skill. All other prompts are as they were typed. */
export function typedPrompt(sent: string): string {
  const text = sent.replace(routingBlock, "")
  if (text === sent) return sent
  const typed = text.replace(/^\/skill \S+ /, "").trimEnd()
  const name = /^\/skill (\S+)/.exec(sent)?.[1] ?? detectSelectedSkill(sent)?.name
  return typed || (name ? `/${name}` : "")
}
