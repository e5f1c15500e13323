import { isObject, parseObject } from "../config/parse.ts"

type Settings = { [key: string]: unknown }

const additions: [string[], unknown][] = [
  [
    ["models", "providers", "ollama"],
    { baseUrl: "http://127.0.0.1:11434", api: "ollama", models: [{ id: "qwen3" }] },
  ],
  [["agents", "defaults", "model"], "ollama/qwen3"],
]

/** Lines to paste, right behind the text `behind`; without one they are the whole file. */
export type Paste = { behind?: string; lines: string }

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
  let behind = "{"
  let [name, ...rest] = path
  for (; name && isObject(holder[name]); [name, ...rest] = rest) {
    behind = `"${name}": {`
    holder = holder[name] as Settings
  }
  if (!name) return []
  const comma = Object.keys(holder).length ? "," : ""
  const added = { [name]: rest.reduceRight((inner, key) => ({ [key]: inner }), value) }
  Object.assign(holder, added)
  const lines = JSON.stringify(added, null, 2).split("\n").slice(1, -1)
  return [{ behind, lines: lines.map(line => line.slice(2)).join("\n") + comma }]
}
