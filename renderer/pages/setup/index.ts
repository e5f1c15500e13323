import type { PageDefinition } from "../page-definition.ts"

/** The wizard that is shown at the first start, and again after each sign-in to the platform. */
export const setupPage: PageDefinition = {
  path: "/setup/*",
  load: async () => (await import("./setup-wizard.tsx")).SetupWizard,
  outsideLayout: true,
}
