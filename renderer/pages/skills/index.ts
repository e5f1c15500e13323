import { Puzzle } from "lucide-react"
import { loadOnce } from "../../core/load-once.ts"
import type { PageDefinition } from "../page-definition.ts"

const workshop = loadOnce(() => import("../../core/stores/skill-workshop.ts"))

/**
 * Updates the skills that ship with Tessro, in the background. A button on the settings page does the same and shows
 * the result.
 */
async function refreshShippedSkills() {
  const { useSkillsStore } = await import("../../core/stores/skills.ts")
  await useSkillsStore.getState().applyPreinstalledUpdatesFromGitHub()
}

export const skillsPage: PageDefinition = {
  path: "/skills",
  load: async () => (await import("./skills-page.tsx")).SkillsPage,
  sidebar: { icon: Puzzle, label: "skills", testId: "sidebar-nav-skills" },
  start() {
    // The store has logged the error.
    refreshShippedSkills().catch(() => {})
  },
  on: {
    "chat:runtime-event": async event => (await workshop()).trackSkillWorkshopApply(event),
  },
}
