import { mkdir, rename, rm } from "node:fs/promises"
import { join } from "node:path"
import { logger } from "../../core/logger.ts"
import { getResourceBinDir } from "../../gateway/config/paths.ts"
import { buildDownloadEnv } from "./download-env.ts"
import { ensureUvAvailable, findUv, type UvBinary, uvFileName } from "./find-uv.ts"
import { runProgram } from "./run-program.ts"

export async function findOrFetchUv(signal: AbortSignal): Promise<UvBinary> {
  if (!(await findUv())) {
    logger.info("uv is missing, fetching it with pip...")
    await fetchUv(signal).catch(error => logger.warn("Could not fetch uv with pip:", error))
    signal.throwIfAborted()
  }
  return ensureUvAvailable()
}

/** Installs uv with pip, which works for every user: the Python package "uv" contains the program. */
async function fetchUv(signal: AbortSignal): Promise<void> {
  const binDir = getResourceBinDir()
  const download = join(binDir, ".uv-download")
  await mkdir(binDir, { recursive: true })
  // An interrupted download may have left this folder.
  await rm(download, { recursive: true, force: true })
  try {
    const install = [
      "-m",
      "pip",
      "install",
      "--no-deps",
      "--only-binary",
      ":all:",
      "--target",
      download,
      "uv",
    ]
    // Users can have configured pip to refuse installations outside a virtual environment, or to use `--user`, which
    // excludes `--target`.
    const env = { ...(await buildDownloadEnv()), PIP_REQUIRE_VIRTUALENV: "0", PIP_USER: "0" }
    const { code, stderr } = await runProgram("python3", install, { env, signal })
    if (code !== 0) throw new Error(`pip ended with code ${code}: ${stderr.trim()}`)
    await rename(join(download, "bin", uvFileName), join(binDir, uvFileName))
  } finally {
    await rm(download, { recursive: true, force: true })
  }
}
