/** The steps of the wizard, in their order. */
export const setupSteps = ["welcome", "runtime", "installing", "complete"] as const
