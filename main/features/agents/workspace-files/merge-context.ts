import { isUtf8 } from "node:buffer"
import { existsSync } from "node:fs"
import { readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { editLiveFile } from "../../../core/files/edit-live-file.ts"
import { isPathInside } from "../../../core/files/is-path-inside.ts"
import { logger } from "../../../core/logger.ts"
import { getBrantlixHome, getResourcesDir } from "../../../gateway/config/paths.ts"
import { mergeContextBlock } from "./context-block.ts"
import { stripFirstRunSection } from "./first-run-section.ts"
import { isManagedFolder, leadsToNamesake, leadsToText, listWorkspaces } from "./workspaces.ts"

const contextExtension = ".tessro.md"
const maxRetries = 5
const retryMs = 2000

interface MergeOptions {
  /** Waits for the gateway's files in all workspaces, not only in the default ones. */
  waitForAllConfiguredWorkspaces?: boolean
}

let running: { waitsForAll: boolean; done: Promise<void> } | undefined

/**
 * Adds what an agent has to know about this application to the files of its workspace. Waits up to ten seconds for
 * those that the gateway has yet to write.
 */
export async function ensureAppContextMerged({
  waitForAllConfiguredWorkspaces: waitsForAll = false,
}: MergeOptions = {}): Promise<void> {
  while (running) {
    if (running.waitsForAll || !waitsForAll) return running.done
    await running.done.catch(() => {})
  }
  const done = mergeWithRetries(waitsForAll).finally(() => {
    running = undefined
  })
  running = { waitsForAll, done }
  return done
}

async function mergeWithRetries(waitsForAll: boolean): Promise<void> {
  for (let retry = 0; ; retry++) {
    const { missing, retryable } = await mergeOnce(waitsForAll)
    const left = `Tessro context merge: ${retryable} startup file(s) still missing`
    if (!retryable) {
      if (retry) logger.info(`Tessro context merge completed after ${retry} retry(ies)`)
      else if (missing) logger.debug(`Tessro context merge skipped ${missing} non-ready file(s)`)
      return
    }
    if (retry === maxRetries) {
      logger.warn(`${left} after ${maxRetries} retries`)
      return
    }
    if (retry) logger.debug(`${left} (retry ${retry}/${maxRetries})`)
    await wait(retryMs)
  }
}

async function mergeOnce(waitsForAll: boolean): Promise<{ missing: number; retryable: number }> {
  const contexts = await readContexts()
  const counts = { missing: 0, retryable: 0 }
  for (const { dir, waitForGatewaySeed } of contexts.length ? await listWorkspaces() : []) {
    const canAppear = existsSync(dir) || isPathInside(dir, getBrantlixHome())
    for (const { name, context } of contexts) {
      if (existsSync(join(dir, name))) {
        await mergeInto(dir, name, context).catch(error =>
          logger.warn("Failed to merge Tessro context into workspace:", error),
        )
        continue
      }
      counts.missing++
      if ((waitForGatewaySeed || waitsForAll) && canAppear) counts.retryable++
    }
  }
  return counts
}

/** Returns the texts to add, and the name of the workspace file that each belongs to. */
async function readContexts(): Promise<{ name: string; context: string }[]> {
  const folder = join(getResourcesDir(), "context")
  if (!existsSync(folder)) logger.debug("Tessro context directory not found, skipping context merge")
  const files = (await readdir(folder).catch(() => [])).filter(file => file.endsWith(contextExtension))
  return Promise.all(
    files.map(async file => ({
      name: `${file.slice(0, -contextExtension.length)}.md`,
      context: await readFile(join(folder, file), "utf8"),
    })),
  )
}

async function mergeInto(dir: string, name: string, context: string): Promise<void> {
  const path = join(dir, name)
  if (!(await leadsToText(path))) return
  const bytes = await readFile(path).catch(() => undefined)
  // A text in an older encoding would be written back garbled.
  if (!bytes || !isUtf8(bytes)) return
  // The file can be a link to a project's README, which may have such a section of its own.
  const mayStrip = name === "AGENTS.md" && (await isManagedFolder(dir)) && (await leadsToNamesake(path))
  let isStripped = false
  const isChanged = await editLiveFile(path, text => {
    const rest = mayStrip ? stripFirstRunSection(text) : text
    isStripped = rest !== text
    const merged = mergeContextBlock(rest, context)
    return merged === text ? undefined : merged
  })
  if (isStripped) logger.info(`Stripped First Run section from AGENTS.md (${dir})`)
  if (isChanged) logger.info(`Merged Tessro context into ${name} (${dir})`)
}
