import { mkdir } from "node:fs/promises"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import { getUvMirrorEnv } from "../../network/uv-mirrors.ts"
import { clearPythonDir } from "./clear-folder.ts"
import { buildDownloadEnv } from "./download-env.ts"
import { recordPythonDir } from "./fallback-record.ts"
import { findPython, pythonVersion } from "./find-python.ts"
import type { UvBinary } from "./find-uv.ts"
import { type AttemptLabel, runUvPythonInstall } from "./install-attempt.ts"
import { findPythonDir, getFallbackPythonDir } from "./python-folder.ts"
import { isStaleFolderError, StaleUvPythonDirError } from "./stale-folder.ts"

/** Tries to install Python. Resolves with the error, or with undefined on success. */
type Attempt = (label: AttemptLabel, variables?: NodeJS.ProcessEnv) => Promise<unknown>

/**
 * Installs Python. After a failure, tries other ways: without the mirrors, in a cleared folder, or in the fallback
 * folder.
 */
export async function setupManagedPython({ bin, source }: UvBinary, signal: AbortSignal): Promise<void> {
  const mirrors = await getUvMirrorEnv()
  const hasMirrors = Object.keys(mirrors).length > 0
  logger.info(
    `Setting up managed Python ${pythonVersion} (uv=${bin}, source=${source}, arch=${process.arch}, mirror=${hasMirrors})`,
  )
  const attempt: Attempt = async (label, variables) => {
    const env = { ...(await buildDownloadEnv()), ...(label !== "no-mirror" && mirrors), ...variables }
    try {
      await runUvPythonInstall(bin, env, label, signal)
      return undefined
    } catch (error) {
      signal.throwIfAborted()
      return error
    }
  }

  let failure = hasMirrors ? await installWithMirrors(attempt) : await installByDefault(attempt)
  if (isStaleFolderError(failure)) failure = await installAfterClearing(attempt, bin, failure)
  if (isStaleFolderError(failure)) await installInFallback(attempt, bin, failure)
  // uv downloads Python from GitHub, which companies may block. Another version that the user has serves as well.
  else if (failure && !(await findPython(bin, undefined, ">=3.9").catch(() => undefined)))
    throw explain(failure)
  await logPythonPath(bin, mirrors)
}

/** The output of uv can fill the page that shows the message, so the consequences come first. */
const explain = (failure: unknown) =>
  new Error(
    `Python ${pythonVersion} could not be installed. Chats work without it. Skills that need Python will work once it is ` +
      `installed. Tessro tries again at its next start.\n${messageOf(failure)}`,
  )

async function installByDefault(attempt: Attempt): Promise<unknown> {
  const failure = await attempt("default")
  if (failure) logger.warn("Python install attempt 1 failed:", failure)
  return failure
}

async function installWithMirrors(attempt: Attempt): Promise<unknown> {
  const failure = await attempt("mirror")
  if (!failure) return undefined
  logger.warn("Python install attempt 1 failed:", failure)
  logger.info("Retrying Python install without mirror...")
  const nextFailure = await attempt("no-mirror")
  if (nextFailure) logger.error("Python install attempt 2 (no mirror) also failed:", nextFailure)
  return nextFailure
}

async function installAfterClearing(attempt: Attempt, uv: string, failure: unknown): Promise<unknown> {
  logger.warn(
    "Detected stale uv Python install directory (os error 4390 / not a reparse point); " +
      "attempting auto-recovery by clearing the cache.",
  )
  const folder = await findPythonDir(uv)
  const { removed, error } = await clearPythonDir(folder)
  if (error) logger.warn(`Could not clear ${folder}: ${error}`)
  if (!removed) return failure

  logger.info(`Cleared ${folder}, retrying Python install...`)
  const nextFailure = await attempt("after-reset")
  if (nextFailure) logger.error("Python install retry after cache reset still failed:", nextFailure)
  return nextFailure
}

async function installInFallback(attempt: Attempt, uv: string, failure: unknown): Promise<void> {
  const folder = await findPythonDir(uv)
  const fallback = getFallbackPythonDir()
  if (folder === fallback) throw new StaleUvPythonDirError(messageOf(failure), folder)

  logger.warn(
    `uv Python install at ${folder} keeps failing the reparse-point check; ` +
      `switching UV_PYTHON_INSTALL_DIR to fallback ${fallback} and retrying.`,
  )
  await mkdir(fallback, { recursive: true }).catch(error =>
    logger.warn(`Failed to ensure fallback dir ${fallback} exists:`, error),
  )
  const nextFailure = await attempt("fallback-dir", { UV_PYTHON_INSTALL_DIR: fallback })
  if (nextFailure) {
    logger.error("Python install attempt 4 (fallback dir) also failed:", nextFailure)
    const message = `${messageOf(nextFailure)}\nAlso tried fallback dir: ${fallback}`
    throw new StaleUvPythonDirError(message, fallback)
  }
  // The variable applies to all processes that the application starts until it ends, the record to its next start.
  process.env.UV_PYTHON_INSTALL_DIR = fallback
  await recordPythonDir(fallback)
  logger.info(`Managed Python installed at fallback location: ${fallback}`)
}

async function logPythonPath(uv: string, mirrors: NodeJS.ProcessEnv): Promise<void> {
  try {
    const path = await findPython(uv, { ...process.env, ...mirrors })
    if (path) logger.info(`Managed Python ${pythonVersion} installed at: ${path}`)
  } catch (error) {
    logger.warn("Could not determine Python path after install:", error)
  }
}
