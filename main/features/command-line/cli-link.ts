import { access, chmod, constants, lstat, mkdir, readlink, rm, symlink } from "node:fs/promises"
import { dirname } from "node:path"
import { app } from "#shell"
import { logger } from "../../core/logger.ts"
import { textOf } from "../../core/text-of.ts"
import { findCliWrapper, getUserCliLink } from "./paths.ts"

type LinkResult = { success: true; path: string } | { success: false; error: string }

/** Links the command to where the user's shell finds it. Never rejects. */
export async function installCliLink(platform = process.platform): Promise<LinkResult> {
  if (platform === "win32") return refuse("Windows CLI is configured by the installer.")
  if (!app.isPackaged) return refuse("CLI install is only available in packaged builds.")
  const wrapper = findCliWrapper(platform)
  if (!wrapper) return refuse("CLI wrapper not found in app resources.")
  const path = getUserCliLink()
  try {
    if ((await exists(path)) && !(await leadsToTessro(path))) {
      return refuse(
        `${path} is not from Tessro and stays as it is. Rename it to have Tessro's command there.`,
      )
    }
    await linkTo(wrapper, path)
    await makeExecutable(wrapper)
    logger.info(`Brantlix CLI symlink created: ${path} -> ${wrapper}`)
    return { success: true, path }
  } catch (error) {
    logger.error("Failed to install Brantlix CLI:", error)
    return refuse(textOf(error))
  }
}

const refuse = (error: string): LinkResult => ({ success: false, error })

const targetOf = (path: string) => readlink(path).catch(() => "")

/** Whether a link leads to Tessro's command, even to that of a version that no longer exists. */
export const leadsToTessro = async (path: string) => (await targetOf(path)).endsWith("/cli/brantlix")

/** Creates a link. Only for a path that is free, or where Tessro's own link is: anything there is removed. */
export async function linkTo(wrapper: string, path: string): Promise<void> {
  if ((await targetOf(path)) === wrapper) return
  await mkdir(dirname(path), { recursive: true })
  await rm(path, { force: true })
  await symlink(wrapper, path)
}

const exists = (path: string) =>
  lstat(path).then(
    () => true,
    error => {
      if (error.code === "ENOENT") return false
      throw error
    },
  )

/** Does nothing if the file is executable already: an installation that belongs to root would reject the change. */
async function makeExecutable(path: string): Promise<void> {
  await access(path, constants.X_OK).catch(() => chmod(path, 0o755))
}
