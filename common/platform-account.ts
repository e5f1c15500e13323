/** The user's account on the LumarixAI platform, among the accounts of the providers. */
export const platformAccountId = "lumarix-ai"

/** The name under which the gateway knows the provider of the platform's models. */
export const platformProviderKey = "custom-lumarixa"

/** Whether one of the platform's models takes in pictures. Its catalog doesn't tell. */
export const seesPictures = (modelId: string) => /^doubao-seed-2-[01]|^doubao_seed_1\.8$/.test(modelId)
