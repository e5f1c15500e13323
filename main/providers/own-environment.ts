/** Where the platform's skills look for the key. */
export const platformVariable = "LUMARIX_API_KEY"
/** Lists the variables in which keys of ours stand, also for a process that inherits them. */
export const managedVariables = "__TESSRO_MANAGED_API_KEY_VARS__"

const { [managedVariables]: ours = "", ...inherited } = process.env

/** What the user has set, as it was before a key of ours took its place. */
export const ownEnvironment: Readonly<NodeJS.ProcessEnv> = Object.fromEntries(
  Object.entries(inherited).filter(([name]) => !ours.split(",").includes(name)),
)
