/** What the one installation of the environment is for. Their texts are "defaultSkills.<id>". */
export const defaultSetupSkills = ["opencode", "python-env", "code-assist", "file-tools", "terminal"] as const

/** They come with Tessro, and work even if the installation has failed. */
export const shippedSkills: readonly SetupSkill[] = defaultSetupSkills.filter(skill => skill !== "python-env")

export type SetupSkill = (typeof defaultSetupSkills)[number]
