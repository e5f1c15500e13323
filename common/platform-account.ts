/** The id of the user's LumarixAI account among the provider accounts. */
export const platformAccountId = "lumarix-ai"

/** The gateway's name for the provider of the platform's models. */
export const platformProviderKey = "custom-lumarixa"

/** Whether one of the platform's models has vision support. The platform's catalogue doesn't say. */
export const hasVisionSupport = (modelId: string) => /^doubao-seed-2-[01]|^doubao_seed_1\.8$/.test(modelId)
