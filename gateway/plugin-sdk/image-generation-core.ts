import type { ModelChoice } from "../config/schema.ts"
import { referencesIn } from "../models/resolve-model.ts"

/** Returns the first model of a setting, as "provider/model". */
export const resolveAgentModelPrimaryValue = (choice?: ModelChoice): string | undefined =>
  referencesIn(choice)[0]
