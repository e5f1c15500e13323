import { homedir } from "node:os"
import { join } from "node:path"
import { getBrantlixHome } from "../../gateway/config/paths.ts"
import { runProgram } from "./run-program.ts"

const timeoutMs = 5000

/** Returns the folder for Python if uv's own can't be used. */
export const getFallbackPythonDir = () => join(getBrantlixHome(), "uv-python")

/** Returns the folder in which uv keeps its Python versions. */
export async function findPythonDir(uv = "uv"): Promise<string> {
  return process.env.UV_PYTHON_INSTALL_DIR?.trim() || (await findDirOfUv(uv)) || defaultPythonDir()
}

async function findDirOfUv(uv: string): Promise<string | undefined> {
  try {
    const signal = AbortSignal.timeout(timeoutMs)
    const { code, stdout } = await runProgram(uv, ["python", "dir"], { signal })
    return code === 0 ? stdout.trim() : undefined
  } catch {
    return undefined
  }
}

function defaultPythonDir(): string {
  const home = homedir()
  if (process.platform === "win32")
    return join(process.env.APPDATA || join(home, "AppData", "Roaming"), "uv", "python")
  if (process.platform === "darwin") return join(home, "Library", "Application Support", "uv", "python")
  return join(process.env.XDG_DATA_HOME || join(home, ".local", "share"), "uv", "python")
}
