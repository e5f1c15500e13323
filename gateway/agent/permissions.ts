import { randomUUID } from "node:crypto"
import { currentConfig } from "../config/config.ts"
import { realTarget } from "../config/real-target.ts"
import type { QuestionOption, ToolCall } from "../protocol/run-events.ts"
import { isInside } from "../tools/paths.ts"
import type { Tool } from "../tools/tool.ts"
import type { ActiveRun } from "./active-run.ts"
import { emit } from "./emit.ts"

const options: QuestionOption[] = [
  { optionId: "allow", name: "Allow once", kind: "allow_once" },
  { optionId: "always", name: "Allow in this chat", kind: "allow_always" },
  { optionId: "reject", name: "Reject", kind: "reject_once" },
]

/** Session and tool of what the user allowed for good; holds until the program ends. */
const alwaysAllowed = new Set<string>()

const openQuestions = new Map<string, (optionId?: string) => void>()

/** Resolves when the call may run, and throws the reason when it may not. */
export async function requirePermission(run: ActiveRun, tool: Tool, call: ToolCall) {
  const outside = tool.writes ? call.locations.filter(path => !isInside(run.cwd, path)) : []
  if (!tool.dangerous && !outside.length) return
  // A patch names no file in its title, and the name of a link is not the file that is written.
  const title = outside.length ? `${call.name}: ${outside.map(realTarget).join("\n")}` : call.title
  if (run.origin === "acp") return await askUser(run, { ...call, title })

  if (outside.length)
    throw new Error(`Not allowed: ${outside[0]} lies outside the folder of this chat, ${run.cwd}`)
  const { security, ask } = currentConfig().tools?.exec ?? {}
  if (security !== "full" || ask !== "off") {
    throw new Error("Not allowed: the settings (tools.exec) let no command run where nobody can be asked")
  }
}

async function askUser(run: ActiveRun, toolCall: ToolCall) {
  const key = `${run.sessionKey} ${toolCall.name}`
  if (alwaysAllowed.has(key)) return
  const questionId = randomUUID()
  const { promise, resolve } = Promise.withResolvers<string | undefined>()
  const giveUp = () => resolve(undefined)
  run.stop.signal.addEventListener("abort", giveUp, { once: true })
  openQuestions.set(questionId, resolve)
  run.question = { questionId, toolCall, options }
  run.waitsFor = "user"
  try {
    emit(run, { type: "question", ...run.question })
    const optionId = await promise
    run.stop.signal.throwIfAborted()
    const allowed = optionId === "allow" || optionId === "always"
    if (optionId === "always") alwaysAllowed.add(key)
    emit(run, { type: "question answered", questionId, toolCall, allowed })
    if (!allowed) throw new Error("The user rejected this call. Nothing was done.")
  } finally {
    run.question = undefined
    run.waitsFor = undefined
    openQuestions.delete(questionId)
    run.stop.signal.removeEventListener("abort", giveUp)
  }
}

/** No `optionId` counts as rejected. A question that is no longer open is ignored. */
export function answerQuestion(questionId: string, optionId?: string) {
  openQuestions.get(questionId)?.(optionId)
}

/** For an application that came back and no longer shows what was asked. */
export function askAgain(run: ActiveRun) {
  if (run.question) emit(run, { type: "question", ...run.question })
}
