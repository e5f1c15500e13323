import {
  findApiKeyInProfiles,
  profileIdOf,
  readAuthProfiles,
} from "../../../providers/gateway-files/auth-profiles.ts"

/** Whether an agent has a key or a sign-in for a provider. */
export async function hasCredentials(agentId: string, provider: string): Promise<boolean> {
  const store = await readAuthProfiles(agentId)
  // A sign-in with OpenAI is stored under a name of its own.
  const names = provider === "openai" ? [provider, "openai-codex"] : [provider]
  return names.some(name => {
    const profile = store.profiles[profileIdOf(name)]
    return (
      findApiKeyInProfiles(store, name) !== null || (profile?.type === "oauth" && Boolean(profile.access))
    )
  })
}
