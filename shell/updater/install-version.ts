import { execFile } from "node:child_process"
import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs"
import { basename, join } from "node:path"
import { promisify } from "node:util"
import type { UpdateProgress } from "../../common/update-status.ts"
import { downloadArchive } from "./download-archive.ts"
import type { Installation } from "./installation.ts"
import type { Offer } from "./read-feed.ts"

const run = promisify(execFile)

interface Download {
  installation: Installation
  /** The running version. */
  running: string
  signal: AbortSignal
  report: (progress: UpdateProgress) => void
}

/** Installs the offered version beside the others, completely or not at all. */
export async function installVersion(offer: Offer, download: Download): Promise<void> {
  const { installation, running, signal, report } = download
  const { version, sha512 } = offer.record
  const checksum = installation.checksumOf(version)
  // Tessro has downloaded this version before, and ended before the user installed it.
  if (existsSync(checksum) && readFileSync(checksum, "utf8") === sha512) return

  const draftName = "download"
  const draft = join(installation.versionsFolder, draftName)
  const archive = join(draft, "archive.tar.gz")
  try {
    // A download that was killed may have left its folder.
    await installation.remove(draftName)
    mkdirSync(draft)
    await downloadArchive(offer, archive, signal, report)
    await unpack(archive, version, draft, signal)
    const fresh = join(draft, "tessro/versions", version)
    copyTool("bin/uv", join(installation.versionsFolder, running), fresh)
    writeFileSync(join(fresh, basename(checksum)), sha512)
    // This will soon be the only version that starts, and a power cut would leave empty files. Not every system has
    // `sync`.
    await run("sync", ["--file-system", draft], { signal }).catch(() => signal.throwIfAborted())
    await installation.remove(version)
    renameSync(fresh, join(installation.versionsFolder, version))
  } catch (error) {
    throw explained(error, version, installation.folder)
  } finally {
    // An error here must not hide the first one. The next download tries to remove the folder again.
    await installation.remove(draftName).catch(() => {})
  }
}

async function unpack(archive: string, version: string, folder: string, signal: AbortSignal): Promise<void> {
  const args = [
    "--extract",
    "--gzip",
    `--file=${archive}`,
    "--directory",
    folder,
    `tessro/versions/${version}`,
  ]
  await run("tar", args, { signal, env: { ...process.env, LC_ALL: "C" } })
}

/**
 * Copies a tool that Tessro has installed into the old version's folder. It would have to be downloaded again
 * otherwise.
 */
function copyTool(tool: string, from: string, to: string): void {
  const old = join(from, tool)
  if (existsSync(old) && !existsSync(join(to, tool))) copyFileSync(old, join(to, tool))
}

/**
 * Returns the error with a message for the user. `tar` reports its reasons in the message, everything else with a code.
 */
function explained(error: unknown, version: string, folder: string): Error {
  const { code, message } = error as NodeJS.ErrnoException
  if (["ENOSPC", "EDQUOT"].includes(code ?? "") || /No space left|quota exceeded/.test(message))
    return new Error(`There is not enough space in ${folder} for Tessro ${version}.`, { cause: error })
  if (["EACCES", "EPERM", "EROFS"].includes(code ?? "")) {
    return new Error(`Tessro can't write to its folder ${folder}, and so can't renew itself.`, {
      cause: error,
    })
  }
  if (/^Command failed/.test(message))
    return new Error(`Tessro ${version} could not be unpacked: ${lastLine(message)}`, { cause: error })
  return error as Error
}

const lastLine = (text: string) => text.trim().split("\n").at(-1)
