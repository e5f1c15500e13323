import { mkdirSync, readdirSync, renameSync } from "node:fs"
import { basename, dirname, join } from "node:path"
import { logger } from "../../../core/logger.ts"
import { entryAt } from "../files/entry-at.ts"
import { toLongPath } from "../files/long-path.ts"
import { removeTreeSafely } from "../files/remove-tree.ts"

const prefix = ".tessro-"

function swapPaths(target: string) {
  const draft = join(dirname(target), prefix + basename(target))
  return { draft, old: `${draft}.old` }
}

/**
 * Replaces a folder, which stays as it was until the new one is complete. A folder can't be renamed over one that isn't
 * empty, so the old one is renamed first.
 */
export function swapFolder(target: string, make: (draft: string) => void): void {
  const { draft, old } = swapPaths(target)
  mkdirSync(toLongPath(dirname(target)), { recursive: true, mode: 0o700 })
  finishInterruptedSwap(target)
  try {
    make(draft)
    if (entryAt(target)) renameSync(toLongPath(target), toLongPath(old))
    renameSync(toLongPath(draft), toLongPath(target))
  } finally {
    finishInterruptedSwap(target)
  }
}

/** Restores the old folder if the new one hasn't taken its place, and removes what is left over. */
function finishInterruptedSwap(target: string): void {
  const { draft, old } = swapPaths(target)
  if (!entryAt(target) && entryAt(old)) renameSync(toLongPath(old), toLongPath(target))
  for (const leftover of [draft, old]) {
    try {
      removeTreeSafely(leftover)
    } catch (error) {
      logger.warn(`[plugin] ${leftover} is of no use any more, but cannot be removed:`, error)
    }
  }
}

/** Calls `finishInterruptedSwap` for every folder whose replacement was interrupted by the end of the application. */
export function finishInterruptedSwaps(parent: string): void {
  if (!entryAt(parent)) return
  const leftovers = readdirSync(toLongPath(parent)).filter(name => name.startsWith(prefix))
  const names = leftovers.map(name => name.slice(prefix.length).replace(/\.old$/, ""))
  for (const name of new Set(names)) finishInterruptedSwap(join(parent, name))
}
