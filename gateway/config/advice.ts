import type { Config, ModelChoice } from "./schema.ts"

/** What works, but not as it was meant: one line each. */
export function adviceFor(config: Config): string[] {
  const choices: [string, ModelChoice | undefined][] = [
    ["agents.defaults.model", config.agents?.defaults?.model],
    ...(config.agents?.list ?? []).map((agent): [string, ModelChoice | undefined] => [
      `agents.list.${agent.id}.model`,
      agent.model,
    ]),
  ]
  const providers = config.models?.providers ?? {}
  return choices.flatMap(([place, choice]) =>
    references(choice).flatMap(reference => {
      const [provider = ""] = reference.split("/")
      return Object.hasOwn(providers, provider)
        ? []
        : [`${place}: "${reference}" names the provider "${provider}", which models.providers does not have`]
    }),
  )
}

const references = (choice: ModelChoice | undefined) =>
  typeof choice === "string"
    ? [choice]
    : [choice?.primary, ...(choice?.fallbacks ?? [])].filter(text => text !== undefined)
