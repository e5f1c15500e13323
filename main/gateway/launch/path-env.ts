/**
 * An environment whose search path begins with a directory. Its variable may be spelled in any case, and a second
 * spelling would hide the first.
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
  // An empty entry would put the current folder on the path.
  const path = env[name] ? `${directory}${isWindows ? ";" : ":"}${env[name]}` : directory

  const others = Object.entries(env).filter(([key]) => !spellings.includes(key))
  return { env: { ...Object.fromEntries(others), [name]: path }, path }
}
