import { logger } from "../../../core/logger.ts"
import { seedAllWorkspaceIdentities } from "./identity.ts"
import { ensureAppContextMerged } from "./merge-context.ts"
import { repairAppOnlyBootstrapFiles } from "./repair.ts"

let seeding: Promise<void> | undefined

/**
 * Writes the application's texts into the agents' workspaces. Never rejects. Identities are written only by the first
 * call.
 */
export async function prepareWorkspaces(): Promise<void> {
  seeding ??= seed()
  await seeding
  await ensureAppContextMerged().catch(error =>
    logger.warn("Failed to merge Tessro context into workspace:", error),
  )
}

async function seed(): Promise<void> {
  try {
    await seedAllWorkspaceIdentities()
    await repairAppOnlyBootstrapFiles()
  } catch (error) {
    logger.warn("Failed to repair bootstrap files:", error)
  }
}
