import { createHash } from "node:crypto"
import { isPlainObject } from "../../../common/plain-object.ts"
import { isPath, isPlainText } from "./checks.ts"
import { pngIconDataUrl } from "./icon.ts"
import type { FoundProgram } from "./types.ts"

/** Parses a helper's output, which has one record for each program. Leaves out invalid records. */
export function parseOpenWithHandlers(output: string, platform: string): FoundProgram[] {
  const programs = new Map<string, FoundProgram>()
  for (const record of parseList(output)) {
    const program = programOf(record, platform)
    const known = program && programs.get(program.id)
    if (known) {
      known.isDefault ||= program.isDefault
      if (program.iconDataUrl) known.iconDataUrl ??= program.iconDataUrl
    } else if (program) programs.set(program.id, program)
  }
  return [...programs.values()].sort((a, b) => Number(b.isDefault) - Number(a.isDefault))
}

function parseList(output: string): unknown[] {
  try {
    const records = JSON.parse(output.replace(/^\uFEFF/, ""))
    return Array.isArray(records) ? records : []
  } catch {
    return []
  }
}

function programOf(record: unknown, platform: string): FoundProgram | undefined {
  if (!isPlainObject(record)) return undefined
  const { nativeId, name, isDefault, applicationPath, iconSourcePath, iconPngBase64 } = record
  if (!isPlainText(nativeId, 512) || !isPlainText(name, 256) || typeof isDefault !== "boolean")
    return undefined
  if (applicationPath === undefined ? platform === "darwin" : !isPath(applicationPath)) return undefined
  if (iconSourcePath !== undefined && !isPath(iconSourcePath)) return undefined
  const iconDataUrl = platform === "darwin" ? pngIconDataUrl(iconPngBase64) : undefined
  return {
    id: platform === "darwin" ? nativeId : createHash("sha256").update(`win32\0${nativeId}`).digest("hex"),
    nativeId,
    name,
    isDefault,
    ...(applicationPath !== undefined && { applicationPath: applicationPath as string }),
    ...(iconSourcePath !== undefined && { iconSourcePath: iconSourcePath as string }),
    ...(iconDataUrl && { iconDataUrl }),
  }
}
