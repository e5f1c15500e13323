export interface MediaLine {
  /** Counted from 0. */
  line: number
  uri: string
}

/** Finds the files that a reply names on lines of their own, such as `MEDIA:/some/file`. Ignores code blocks. */
export function findMediaLines(text: string, executionCwd: string): MediaLine[] {
  return linesOutsideCodeFences(text).flatMap(({ line, text }) => {
    const uri = parseMediaLine(text, executionCwd)
    return uri === undefined ? [] : { line, uri }
  })
}

function linesOutsideCodeFences(text: string): { line: number; text: string }[] {
  let fence = ""
  return text.split(/\r?\n/).flatMap((text, line) => {
    const mark = /^ {0,3}(`{3,}|~{3,})(.*)$/.exec(text)
    if (fence) {
      const closes = mark && mark[1]!.startsWith(fence) && /^[ \t]*$/.test(mark[2]!)
      if (closes) fence = ""
      return []
    }
    if (mark && !(mark[1]!.startsWith("`") && mark[2]!.includes("`"))) {
      fence = mark[1]!
      return []
    }
    return { line, text }
  })
}

const maxPathLength = 4096

/** Returns the path or URL that a line names. */
export function parseMediaLine(line: string, executionCwd: string): string | undefined {
  const named = /^\s*media:\s*(\S.*?)\s*$/i.exec(line)?.[1]
  const value = named && unquote(named)
  if (!value?.trim() || value.length > maxPathLength) return undefined
  if (/^[`*_[(<{]/.test(value) || /[\]>)}`*]$/.test(value)) return undefined
  if (/^https?:\/\//i.test(value)) return URL.canParse(value) ? value : undefined
  if (/^file:\/\//i.test(value)) return value
  const hasDrive = /^[a-z]:[/\\]/i.test(value)
  if (hasDrive || /^~?\//.test(value)) return value
  if (/^[a-z][a-z\d+.-]*:/i.test(value)) return undefined
  return executionCwd.trim() ? value : undefined
}

function unquote(value: string): string | undefined {
  const quote = /^["']/.exec(value)?.[0]
  if (!quote) return /\s/.test(value) ? undefined : value
  return value.length >= 2 && value.endsWith(quote) ? value.slice(1, -1) : undefined
}
