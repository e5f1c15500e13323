import { buildAppMenu } from "../../window/app-menu.ts"
import type { StartupStep } from "../step.ts"

export const appMenuStep: StartupStep = {
  name: "application menu",
  inTestMode: true,
  awaited: true,
  run: () => buildAppMenu(),
}
