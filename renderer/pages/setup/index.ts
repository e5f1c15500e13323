import type { Page } from "../page.ts"

/** The wizard of the first start, and of each first start after a sign-in to the platform. */
export const setupPage: Page = {
  path: "/setup/*",
  load: async () => (await import("./setup-wizard.tsx")).SetupWizard,
  outsideLayout: true,
}
