import { lastingRecords } from "../config/lasting-records.ts"
import { log } from "../config/log.ts"
import { callsIn } from "./calls-in-words.ts"
import type { RequestMessage } from "./model.ts"

/** In how many more chats the first call of a model was a proper one than one that it wrote in its words. */
type Habit = { model: string; balance: number }
/** So many chats are enough to know, and few enough to learn anew. */
const most = 5

const habits = lastingRecords<Habit>("calling-habits")
let known: Map<string, number> | undefined
const balances = () => (known ??= new Map(habits.all().map(({ model, balance }) => [model, balance])))

/** Whether a model has shown that it makes proper calls. Then its words are nothing but words. */
export const makesCalls = (model: string) => (balances().get(model) ?? -1) >= 0

/** Only the first call of a chat tells: behind it, small models copy the proper form in which they are shown it. */
export function noteCall(model: string, before: RequestMessage[], isProper: boolean) {
  const balance = balances().get(model)
  const next = Math.min(most, Math.max(-most, (balance ?? 0) + (isProper ? 1 : -1)))
  if (next === balance || before.some(hasCalls)) return
  balances().set(model, next)
  try {
    habits.keep(model, { model, balance: next })
  } catch (error) {
    log.error(`How ${model} makes calls is forgotten at the next start: ${(error as Error).message}`)
  }
}

const hasCalls = ({ role, content }: RequestMessage) =>
  role === "assistant" &&
  content.some(block => block.type === "toolCall" || (block.type === "text" && callsIn(block.text).length))
