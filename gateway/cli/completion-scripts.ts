export type Commands = [name: string, command: { usage?: string; help: string }][]

/** Returns the words to complete: `approve` and `--token` for "approve <request id> [--token <text>]". */
const wordsOf = (usage = "") => usage.replace(/<[^>]*>/g, "").match(/[\w-]+/g) ?? []

/** Quotes a text for bash, zsh and other POSIX shells. */
export const quoteForShell = (text: string) => `'${text.replaceAll("'", "'\\''")}'`

const bash = (commands: Commands) => `_brantlix() {
  local words
  case "$COMP_CWORD:\${COMP_WORDS[1]}" in
    1:*) words="${commands.map(([name]) => name).join(" ")}" ;;
${commands.map(([name, { usage }]) => `    *:${name}) words="${wordsOf(usage).join(" ")}" ;;`).join("\n")}
  esac
  COMPREPLY=($(compgen -W "$words" -- "\${COMP_WORDS[COMP_CWORD]}"))
}
complete -F _brantlix brantlix
`

/** Registers nothing if the user's zsh has no completion enabled (`compinit`). */
const zsh = (commands: Commands) => `_brantlix() {
  if (( CURRENT == 2 )); then
    local -a commands=(${commands.map(([name, { help }]) => quoteForShell(`${name}:${help}`)).join(" ")})
    _describe command commands
    return
  fi
  case "$words[2]" in
${commands.map(([name, { usage }]) => `    ${name}) compadd -- ${wordsOf(usage).join(" ")} ;;`).join("\n")}
  esac
}
if (( $+functions[compdef] )); then compdef _brantlix brantlix; fi
`

const fish = (commands: Commands) => {
  const lines = commands.flatMap(([name, { usage, help }]) => [
    `complete -c brantlix -n __fish_use_subcommand -a ${name} -d ${quoteForShell(help)}`,
    `complete -c brantlix -n '__fish_seen_subcommand_from ${name}' -a '${wordsOf(usage).join(" ")}'`,
  ])
  return `complete -c brantlix -f\n${lines.join("\n")}\n`
}

/** Functions that return the completion script for each shell. */
export const scripts = { bash, zsh, fish }
