import { realpathSync } from "node:fs"
import { homedir } from "node:os"
import { isAbsolute, join } from "node:path"

export const projectFolder = join(import.meta.dirname, "../..")

const entries = ["scripts/start.ts", "main/index.ts"].map(entry => join(projectFolder, entry))

/** Whether this process is the application. Child processes and tools import the shell, too, but have other folders. */
const isApplication = entries.includes(realPath(process.argv[1] ?? ""))

let userData: string | undefined

export const applicationFolder = (): string => (isApplication ? projectFolder : process.cwd())
export function userDataFolder(): string {
  userData ??= defaultUserData(process.env, homedir(), isApplication)
  return userData
}

export function setUserDataFolder(folder: string): void {
  userData = folder
}

function defaultUserData(env: NodeJS.ProcessEnv, home: string, isApplication: boolean): string {
  if (!isApplication) return env.TESSRO_USER_DATA_DIR?.trim() || join(home, ".tessro")
  const config = env.XDG_CONFIG_HOME ?? ""
  return join(isAbsolute(config) ? config : join(home, ".config"), "tessro")
}

function realPath(path: string): string {
  try {
    return realpathSync(path)
  } catch {
    return path
  }
}
