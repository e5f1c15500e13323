import type { ModelSettings } from "../resolve.ts"

/** Tokens. With less a chat is summed up again and again. */
const usualRoom = 16_384
const leastRoom = 4096
const anHour = 3_600_000

/** How many tokens Ollama gives to a model. Forgotten with the end of this program. */
const rooms = new Map<string, number>()

type Named = Pick<ModelSettings, "provider" | "id">
type Asked = Pick<ModelSettings, "provider" | "id" | "entry">

const nameOf = ({ provider, id }: Named) => `${provider}/${id}`

export const roomOf = (model: Named) => rooms.get(nameOf(model))
export const forgetRoom = (model: Named) => rooms.delete(nameOf(model))

const told = new Set<string>()

/** True only once for each model: then its user is told. */
export function mustTellOfRoom(model: Named): boolean {
  const name = nameOf(model)
  if (told.has(name) || (rooms.get(name) ?? Infinity) >= usualRoom) return false
  told.add(name)
  return true
}

/** Sends something below Ollama's address, or only asks. */
export type Ask = (path: string, body?: object) => Promise<Response>

const searches = new Map<string, Promise<unknown>>()

/** One search at a time for each model: two would load it by turns, and each find the room that the other has set. */
export async function findRoom(model: Asked, ask: Ask, signal?: AbortSignal | null) {
  const name = nameOf(model)
  while (searches.has(name)) await endOf(searches.get(name)!, signal)
  if (rooms.has(name)) return rooms.get(name)
  const search = lookForRoom(model, ask)
  const isOver = () => void searches.delete(name)
  searches.set(name, search.then(isOver, isOver))
  return await search
}

/** Or fails when the signal comes first. */
async function endOf(search: Promise<unknown>, signal?: AbortSignal | null) {
  signal?.throwIfAborted()
  const stopped = Promise.withResolvers<never>()
  const stop = () => stopped.reject(signal?.reason)
  signal?.addEventListener("abort", stop)
  try {
    await Promise.race([search, stopped.promise])
  } finally {
    signal?.removeEventListener("abort", stop)
  }
}

/**
 * On most machines Ollama gives a model 4,096 tokens, drops the beginning of what is longer and says nothing. Whoever
 * has set more keeps that, and the others get the usual room, or what of it the memory allows. Undefined for another
 * program that somebody entered as Ollama; Infinity where nothing is to be asked for, as in Ollama's cloud.
 */
async function lookForRoom(model: Asked, ask: Ask): Promise<number | undefined> {
  if (!(await listLoaded(ask))) return undefined
  const given = await load(model, ask)
  // It will say the reason when it is asked for an answer.
  if (given === undefined) return Infinity
  let room = given
  for (let wanted = usualRoom; wanted > room && wanted >= leastRoom; wanted /= 2)
    room = Math.max(given, (await load(model, ask, wanted)) ?? 0)
  if (!room) return Infinity
  rooms.set(nameOf(model), room)
  // By then there may be more memory, and each look costs time.
  if (room < usualRoom) setTimeout(() => forgetRoom(model), anHour).unref()
  return room
}

/** Answers how much room the model has then: none where the memory is too small for it, undefined when it failed. */
async function load({ id: model, entry }: Asked, ask: Ask, num_ctx?: number): Promise<number | undefined> {
  // Without messages Ollama only loads it. Some have it leave the memory at once, and then it can't be looked at.
  const answer = await ask("chat", { model, messages: [], options: { num_ctx }, keep_alive: "5m" })
  if (isMemoryShort(await answer.text())) return 0
  if (!answer.ok) return undefined
  const loaded = (await listLoaded(ask))?.find(one => withTag(one.model) === withTag(model))
  // One in Ollama's cloud is never there. Any other has just given way to the model of another chat.
  const isInCloud = model.endsWith("cloud") || URL.parse(entry.baseUrl ?? "")?.hostname === "ollama.com"
  if (!loaded) return num_ctx ?? (isInCloud ? Infinity : 0)
  // Older versions don't tell, or add up what several questions at once would get.
  const size = loaded.context_length || num_ctx || 0
  return Math.min(size, num_ctx ?? size)
}

export const isMemoryShort = (text: string) =>
  /out ?of ?(\w+ ?)?memory|more system memory|(failed|unable|cannot)\b.{0,20} alloc/i.test(text)

type Loaded = { model: string; context_length?: number }

async function listLoaded(ask: Ask): Promise<Loaded[] | undefined> {
  const answer = await ask("ps")
  const { models } = Object(await answer.json().catch(() => undefined)) as { models?: unknown }
  return Array.isArray(models) ? models : undefined
}

const withTag = (name = "") => (name.includes(":") ? name : `${name}:latest`).toLowerCase()
