/**
 * Returns an environment whose search path begins with a directory. `PATH` can be spelled in any case. Only one
 * spelling is kept, since a second one would hide the first.
 */
export function prependPathEnv(
  env: NodeJS.ProcessEnv,
  directory: string,
  platform = process.platform,
): { env: NodeJS.ProcessEnv; path: string } {
  const isWindows = platform === "win32"
  const spellings = Object.keys(env).filter(name => name.toUpperCase() === "PATH")
  const preferred = isWindows ? ["Path", "PATH"] : ["PATH"]
  const name = preferred.find(name => spellings.includes(name)) ?? spellings[0] ?? preferred[0]!
  // With an empty entry, the current folder would be on the search path.
  const path = env[name] ? `${directory}${isWindows ? ";" : ":"}${env[name]}` : directory

  const others = Object.entries(env).filter(([key]) => !spellings.includes(key))
  return { env: { ...Object.fromEntries(others), [name]: path }, path }
}
