/**
 * What models ask of a tool in the words of others, and how it is said here. Dropped without a word, each of these
 * would change the result; whatever else is unknown does no harm, and most of it are comments.
 * The names are without "_" and capitals. "!" means that it is false, and ":" may be followed by the value.
 */
const wishes: Record<string, Record<string, string>> = {
  read: {
    // What begins with a letter, such as a "headline", is a comment.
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

/** Why a call would do something else than its model expects. `known` has the arguments that the tool takes. */
export function foreignArguments(tool: string, given: Record<string, unknown>, known: object): string[] {
  return Object.entries(given).flatMap(([name, value]) => {
    if (name in known || value === null || value === "" || value === ".") return []
    const plain = `${String(value) === "false" ? "!" : ""}${name.replace(/[^a-z]/gi, "").toLowerCase()}:${value}`
    const wish = Object.entries(wishes[tool] ?? {}).find(([names]) =>
      new RegExp(`^(${names})(:|$)`).test(plain),
    )
    return wish ? `${name}: ${wish[1]}` : []
  })
}
