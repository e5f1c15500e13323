import { contentText } from "../../../common/user-turn-text.ts"
import type { ChatMessage, ContentBlock } from "../types.ts"

/** The block behind a prompt by which the page tells the agent which skill to use. */
const routing = /\[TESSRO_INTERNAL_SKILL_ROUTING\]([\s\S]*?)\[\/TESSRO_INTERNAL_SKILL_ROUTING\]/i

export function detectSelectedSkill(
  content: string | ContentBlock[] | undefined,
): { name: string } | undefined {
  const text = contentText(content)
  const block = routing.exec(text)
  const context = block?.[1]?.trim() ?? ""
  if (!block || !/^Selection mode:\s*explicit\s*$/im.test(context)) return undefined
  const command = /^\s*\/skill\s+(\S+)/i.exec(text.slice(0, block.index))?.[1]
  const name = command ?? folderOf(/^Skill manifest:(.*)$/im.exec(context)?.[1] ?? "")
  return name ? { name } : undefined
}

function folderOf(manifest: string): string | undefined {
  const parts = manifest.trim().replaceAll("\\", "/").replace(/\/+$/, "").split("/")
  if (parts.at(-1)?.toLowerCase() === "skill.md") parts.pop()
  return parts.at(-1)?.trim()
}

export const applySelectedSkills = (messages: readonly ChatMessage[]): ChatMessage[] =>
  messages.map(message => {
    const skill =
      message.role === "user" && !message._selectedSkill ? detectSelectedSkill(message.content) : undefined
    return skill ? { ...message, _selectedSkill: skill } : message
  })
