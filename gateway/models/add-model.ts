import { isObject, parseObject } from "../config/parse.ts"

type Settings = { [key: string]: unknown }

const additions: [string[], unknown][] = [
  [["models", "providers", "ollama"], { baseUrl: "http://127.0.0.1:11434", api: "ollama" }],
  [["agents", "defaults", "model"], "ollama/qwen3"],
]

/** Lines to paste, right after the text `after`; without one they are the whole file. */
export type Paste = { after?: string; lines: string }

/**
 * What makes a local Ollama answer. The settings have parts of their own by now, and a second "agents" would push
 * out the first: so each value goes into the part that is there. Throws for a file that cannot be read.
 */
export function linesForOllama(text = "{}"): Paste[] {
  const settings = parseObject(text)
  const isNew = Object.keys(settings).length === 0
  const pastes = additions.flatMap(([path, value]) => add(settings, path, value))
  return isNew ? [{ lines: JSON.stringify(settings, null, 2) }] : pastes
}

function add(settings: Settings, path: string[], value: unknown): Paste[] {
  let holder = settings
  let after = "{"
  let [name, ...rest] = path
  for (; name && isObject(holder[name]); [name, ...rest] = rest) {
    after = `"${name}": {`
    holder = holder[name] as Settings
  }
  if (!name) return []
  const comma = Object.keys(holder).length ? "," : ""
  holder[name] = rest.reduceRight((inner, key) => ({ [key]: inner }), value)
  // A new user reads this: the parts around the value need no lines of their own.
  const opening = [name, ...rest].map(key => `"${key}": `).join("{ ")
  return [{ after, lines: opening + JSON.stringify(value, null, 2) + " }".repeat(rest.length) + comma }]
}
