import { hash } from "node:crypto"
import { lstatSync } from "node:fs"
import { join } from "node:path"
import { app } from "#shell"
import { trimmedText } from "../../../core/text-of.ts"
import { getBrantlixSkillsDir } from "../../../gateway/config/paths.ts"
import { proxyAwareFetch } from "../../../network/proxy-aware-fetch.ts"
import { installSkillFolder } from "../install-skill.ts"
import { isOwnSkillFolder, writeOrigin } from "../skill-metadata.ts"
import { checkCompatibility } from "./check-compatibility.ts"
import { type DownloadOptions, downloadSkillArchive } from "./download-archive.ts"
import { findSkillRoot } from "./find-skill-root.ts"
import { unpack } from "./unpack-archive.ts"

/** A skill as a marketplace describes it. Any field may be invalid, since it comes from the network. */
export interface SkillArtifact {
  slug?: unknown
  version?: unknown
  archiveUrl?: unknown
  /** Bytes. */
  archiveSize?: unknown
  sha256?: unknown
  minTessroVersion?: unknown
  provider?: string
}

interface InstallOptions extends Partial<DownloadOptions> {
  appVersion?: string
}

/** Downloads a skill, checks it, and installs it. Returns its folder. */
export async function installSkillArchive(
  artifact: SkillArtifact,
  { appVersion = app.getVersion(), fetch = proxyAwareFetch, idleTimeoutMs }: InstallOptions = {},
): Promise<{ baseDir: string; sha256: string }> {
  const { archiveSize, provider = "lumarix" } = artifact
  const slug = trimmedText(artifact.slug)?.toLowerCase() ?? ""
  if (!/^[a-z\d][a-z\d-]{1,63}$/.test(slug)) throw new Error("Skill slug is invalid")
  const [archiveUrl, expected] = [trimmedText(artifact.archiveUrl), trimmedText(artifact.sha256)]
  if (!archiveUrl || !expected) throw new Error("Skill artifact metadata is incomplete")
  const minimum = trimmedText(artifact.minTessroVersion)
  if (minimum) checkCompatibility(appVersion, minimum)
  const baseDir = join(getBrantlixSkillsDir(), slug)
  await assertNoOwnSkill(baseDir, slug)

  const archive = await downloadSkillArchive(archiveUrl, { fetch, idleTimeoutMs })
  if (archiveSize != null && Number(archiveSize) !== archive.length) {
    throw new Error("Skill archive size mismatch")
  }
  const sha256 = hash("sha256", archive)
  if (sha256 !== expected.toLowerCase()) throw new Error("Skill archive checksum mismatch")
  await installSkillFolder(baseDir, async draft => {
    await unpack(archive, draft)
    const root = await findSkillRoot(draft)
    // An agent may have written a skill there meanwhile.
    await assertNoOwnSkill(baseDir, slug)
    await writeOrigin(root, { provider, slug, version: trimmedText(artifact.version), sha256, archiveUrl })
    return root
  })
  return { baseDir, sha256 }
}

async function assertNoOwnSkill(folder: string, slug: string): Promise<void> {
  const isThere = lstatSync(folder, { throwIfNoEntry: false })?.isDirectory()
  if (isThere && (await isOwnSkillFolder(folder))) {
    throw new Error(`You have a skill of your own called ${slug}. Rename its folder first.`)
  }
}
