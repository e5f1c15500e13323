import type { ModelChoice } from "../config/schema.ts"
import { referencesIn } from "../models/resolve.ts"

/** The model that a setting names first, as "provider/model". */
export const resolveAgentModelPrimaryValue = (choice?: ModelChoice): string | undefined =>
  referencesIn(choice)[0]
