/** The environment variable with the API key for the platform's skills. */
export const platformKeyVariable = "LUMARIX_API_KEY"
/**
 * The environment variable with the names of those that the application has set to the platform's key. A process that
 * inherits them can tell them from the user's.
 */
export const managedNamesVariable = "__TESSRO_MANAGED_API_KEY_VARS__"

const { [managedNamesVariable]: ours = "", ...inherited } = process.env

/** The variables that the user has set, from before the application replaced any by its own keys. */
export const userEnvironment: Readonly<NodeJS.ProcessEnv> = Object.fromEntries(
  Object.entries(inherited).filter(([name]) => !ours.split(",").includes(name)),
)
