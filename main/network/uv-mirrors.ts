import { chmod, readFile } from "node:fs/promises"
import { join } from "node:path"
import { writeFileAtomic } from "../core/files/write-file-atomic.ts"
import { logger } from "../core/logger.ts"
import { getBrantlixHome } from "../gateway/config/paths.ts"
import { networkUrl } from "./endpoints.ts"
import { getRegionMirrorDecision } from "./region-mirrors.ts"

/** Returns the environment variables that make uv download from mirrors. Empty if it uses its usual servers. */
export async function getUvMirrorEnv(): Promise<Record<string, string>> {
  const index = networkUrl("packageIndexMirrorUrl")
  const python = networkUrl("pythonMirrorUrl")
  if (!index || !python || !(await getRegionMirrorDecision())) return {}
  const file = await ensureUvConfigFile(index, python)
  return {
    UV_PYTHON_INSTALL_MIRROR: python,
    UV_INDEX_URL: index,
    ...(file && { UV_CONFIG_FILE: file }),
  }
}

async function ensureUvConfigFile(index: string, python: string): Promise<string | undefined> {
  const path = join(getBrantlixHome(), "tessro", "uv.toml")
  const text = `${[
    "# This file is managed by Tessro.",
    "# It lets uv use Tessro-selected mirrors even when host exec filters UV_INDEX_URL.",
    `index-url = ${JSON.stringify(index)}`,
    `python-install-mirror = ${JSON.stringify(python)}`,
  ].join("\n")}\n`
  try {
    const present = await readFile(path, "utf8").catch(() => undefined)
    if (present === text) return path
    await writeFileAtomic(path, text)
    await chmod(path, 0o644)
    return path
  } catch (error) {
    logger.warn("Failed to write Tessro uv config file:", error)
    return undefined
  }
}
