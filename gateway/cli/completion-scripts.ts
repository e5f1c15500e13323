/** The commands by name, as the program lists them. */
export type Commands = [name: string, command: { usage?: string; help: string }][]

/** The words that stand in the usage of a command as they are typed. */
const wordsOf = (usage = "") => usage.replace(/<[^>]*>/g, "").match(/[\w-]+/g) ?? []

export const quote = (text: string) => `'${text.replaceAll("'", "'\\''")}'`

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

/** A shell whose user has not switched completion on stays as it is. */
const zsh = (commands: Commands) => `_brantlix() {
  if (( CURRENT == 2 )); then
    local -a commands=(${commands.map(([name, { help }]) => quote(`${name}:${help}`)).join(" ")})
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
    `complete -c brantlix -n __fish_use_subcommand -a ${name} -d ${quote(help)}`,
    `complete -c brantlix -n '__fish_seen_subcommand_from ${name}' -a '${wordsOf(usage).join(" ")}'`,
  ])
  return `complete -c brantlix -f\n${lines.join("\n")}\n`
}

/** For each shell, what it has to read to know the commands. */
export const scripts = { bash, zsh, fish }
