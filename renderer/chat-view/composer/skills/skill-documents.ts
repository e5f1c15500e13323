import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { hostApi } from "../../../core/host/host-api.ts"

/** The texts of files, by path. Each file is read once, until the page is reloaded. */
const textCache = new Map<string, Promise<string>>()

function cachedText(path: string): Promise<string> {
  const known = textCache.get(path)
  if (known) return known
  const text = hostApi.files.readText(path).then(
    file => (file.ok ? file.content : ""),
    () => "",
  )
  textCache.set(path, text)
  return text
}

/** Returns the text of a skill's manifest and README. */
export async function skillDocuments({ manifestPath, baseDir }: QuickAccessSkill): Promise<string> {
  const separator = baseDir.includes("\\") ? "\\" : "/"
  const readme = [baseDir.replace(/[\\/]+$/, ""), "README.md"].join(separator)
  return (await Promise.all([manifestPath, readme].map(cachedText))).join("\n")
}
