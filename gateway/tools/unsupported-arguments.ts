/**
 * Arguments that models know from other tools, with what to do here instead. If they were ignored, each would change
 * the result. All other unknown arguments are harmless, and most are comments. The patterns match names without "_" and
 * capitals. "!" in front means that the value is false, and ":" is followed by the value.
 */
const alternatives: Record<string, Record<string, string>> = {
  read: {
    // A value that begins with a letter is a comment, such as that of "headline".
    "(\\w*line\\w*|\\w*range|start|end|from|to|head|tail|length|pages?):[^a-zA-Z].*":
      "use offset, the first line, and limit, how many",
  },
  list: {
    "\\w*(path|dir|directory|folder)": "call it path",
    "recursive|\\w*depth:(?!1$).*": "list shows one folder at a time",
  },
  search: {
    "\\w*(path|dir|directory|folder)": "call it path",
    "include|(include|file)s?(pattern|glob)?s?|(file)?(type|extension)s?": "call it glob",
    "i|ignorecase|caseinsensitive|!casesensitive|!matchcase": "put (?i) in front of the pattern",
    "literal|fixedstrings?|!(is)?regexp?": "put a backslash before each sign with a meaning",
  },
  write: { "append|mode:a(ppend)?": "write replaces the whole file: add to it with edit" },
  edit: { dryrun: "edit always changes the file" },
  apply_patch: {
    dryrun: "apply_patch always changes the files",
    "cwd|\\w*(dir|directory|folder)": "put it in front of the paths in the patch",
  },
  exec: {
    "\\w*timeout\\w*|\\w*seconds|timelimit": "call it timeoutSeconds, and give it in seconds",
    "\\w*(path|dir|directory|folder)": "call it cwd",
    "\\w*background|detach(ed)?": "say it in the command: `command > file 2>&1 &`",
    "env|environment|\\w*variables": "say it in the command: `NAME=value command`",
    "stdin|input": "say it in the command: `command < file`",
  },
}

/**
 * Returns a message for each argument that would change what the call does, but isn't supported. `known` has the
 * arguments that the tool takes.
 */
export function unsupportedArguments(tool: string, given: Record<string, unknown>, known: object): string[] {
  return Object.entries(given).flatMap(([name, value]) => {
    if (name in known || value === null || value === "" || value === ".") return []
    const plain = `${String(value) === "false" ? "!" : ""}${name.replace(/[^a-z]/gi, "").toLowerCase()}:${value}`
    const alternative = Object.entries(alternatives[tool] ?? {}).find(([names]) =>
      new RegExp(`^(${names})(:|$)`).test(plain),
    )
    return alternative ? `${name}: ${alternative[1]}` : []
  })
}
