import { isObject } from "./parse-json.ts"

/** A path of keys. "*" matches any key. */
type Pattern = (string | RegExp)[]

const privateKey = /^private/i
const discordChannel = ["guilds", "*", "channels", "*", "allow"]

const refused: Pattern[] = [
  ["tessroPrivate"],
  ["meta", privateKey],
  ["agents", privateKey],
  ["gateway", privateKey],
  ["plugins", "entries", "*", "metadata"],
  ["plugins", "entries", "acpx", "config", "command"],
  ["plugins", "entries", "acpx", "config", "expectedVersion"],
  ["skills", "enabled"],
  ["skills", "disabled"],
  ["tools", "web", "search", "kimi"],
  ["channels", "dingtalk", "defaultAccount"],
  ["channels", "discord", ...discordChannel],
  ["channels", "discord", "accounts", "*", ...discordChannel],
]

let furtherPatterns = (): Pattern[] => []

/** Sets the function that returns further refused keys, for tests. */
export function setFurtherRefusedKeys(patterns: typeof furtherPatterns) {
  furtherPatterns = patterns
}

type Value = Record<string, unknown>

function matches(value: unknown, [first, ...rest]: Pattern): string[][] {
  if (first === undefined) return [[]]
  if (!isObject(value)) return []
  const keys = Object.keys(value).filter(key =>
    typeof first === "string" ? first === "*" || first === key : first.test(key),
  )
  return keys.flatMap(key => matches(value[key], rest).map(path => [key, ...path]))
}

/**
 * Returns the paths of the keys with which the gateway refuses to start. They belong to the application or to older
 * versions.
 */
export function findRefusedKeys(config: Value): string[][] {
  return [...refused, ...furtherPatterns()].flatMap(pattern => matches(config, pattern))
}

export function removeKey(config: Value, path: string[]) {
  const holder = path.slice(0, -1).reduce<unknown>((value, key) => (value as Value)[key], config) as Value
  const key = path.at(-1)!
  // `allow: false` closed this Discord channel, and `enabled: false` keeps it closed.
  if (path[1] === "discord" && holder[key] === false) holder.enabled ??= false
  delete holder[key]
}
