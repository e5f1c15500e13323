import type { Page } from "../page.ts"

/** The wizard that is shown at the first start, and again after each sign-in to the platform. */
export const setupPage: Page = {
  path: "/setup/*",
  load: async () => (await import("./setup-wizard.tsx")).SetupWizard,
  outsideLayout: true,
}
