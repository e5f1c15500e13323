export type SkillFileCategory = "doc" | "script" | "hook" | "asset" | "other"

const documents = /^(?:readme|changelog|license|contributing|authors)|\.(?:md|markdown|rst|txt)$/
const scripts = /\.(?:py|[mc]?js|[jt]sx?|sh|bash|zsh|ps1|rb|go|rs|java|kt|swift|lua|r)$/
const assets =
  /\.(?:png|jpe?g|gif|svg|webp|bmp|ico|mp[34]|wav|ogg|flac|m4a|webm|mov|[ot]tf|woff2?|pdf|zip|tar|gz)$/

/** Returns what a file of a skill is for. Its folder counts more than its extension. */
export function categoryOf(relativePath: string): SkillFileCategory {
  const path = `/${relativePath.replaceAll("\\", "/").toLowerCase()}`
  const name = path.slice(path.lastIndexOf("/") + 1)
  if (path.includes("/hooks/")) return "hook"
  if (path.includes("/scripts/")) return "script"
  if (/\/(?:assets|references|templates|static|public)\//.test(path)) return "asset"
  if (documents.test(name)) return "doc"
  if (scripts.test(name)) return "script"
  return assets.test(name) ? "asset" : "other"
}
