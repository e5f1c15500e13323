/** What the agent gets of what the user typed. */
export const composePrompt = (draft: string): string => draft.trim()
