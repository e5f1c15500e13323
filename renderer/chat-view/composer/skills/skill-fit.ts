import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { skillKeywordMap } from "./in-house-skills.ts"
import { withoutSkill } from "./tokens.ts"

/** Words that say nothing about the subject of a request. */
const stopWords = new Set(
  (
    "the and for with this that from into please using create make help task content output " +
    "帮我 请帮 使用 进行 一个 这个 那个 需要 生成 创建 处理 分析 内容 任务 用户 当前 可以 输出 根据 一下"
  ).split(" "),
)

/** Whether a request has to do with a skill. `documents` is the text of the skill's own files. */
export function skillFitsPrompt(skill: QuickAccessSkill, text: string, documents: string): boolean {
  const request = withoutSkill(text, skill).toLowerCase()
  const isAskedFor = (name: string) => skillKeywordMap[name]!.some(word => request.includes(word))
  if (Object.hasOwn(skillKeywordMap, skill.name)) {
    if (isAskedFor(skill.name)) return true
    if (Object.keys(skillKeywordMap).some(isAskedFor)) return false
  }
  const requestWords = relevantWords(request)
  if (!requestWords.size) return true
  const skillWords = relevantWords([skill.name, skill.description, documents].join("\n"))
  return requestWords.intersection(skillWords).size >= 2
}

function relevantWords(text: string): Set<string> {
  const lower = text.toLowerCase()
  const latin = [...lower.matchAll(/[a-z0-9][a-z0-9_-]{2,}/g)].flatMap(([word]) => [
    word,
    ...word.split(/[-_]+/).filter(part => part.length >= 3),
  ])
  // Chinese and Japanese have no spaces between words, so each pair of neighbouring characters counts as a word.
  const pairs = [...lower.matchAll(/[\u3040-\u30ff\u3400-\u9fff](?=([\u3040-\u30ff\u3400-\u9fff]))/g)]
  return new Set([...latin, ...pairs.map(([first, next]) => first + next)]).difference(stopWords)
}
