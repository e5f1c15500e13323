import { logger } from "../../../core/logger.ts"
import { seedAllWorkspaceIdentities } from "./identity.ts"
import { ensureAppContextMerged } from "./merge-context.ts"
import { repairAppOnlyBootstrapFiles } from "./repair.ts"

let seeding: Promise<void> | undefined

/** What the application has to say in the agents' folders. Never fails; the first part is done once. */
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
