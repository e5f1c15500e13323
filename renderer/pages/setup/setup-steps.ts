export const setupSteps = ["welcome", "runtime", "installing", "complete"] as const
