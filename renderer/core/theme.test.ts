import { expect, test, vi } from "vitest"
import type { Theme } from "../../common/app-settings.ts"
import { applyTheme } from "./theme.ts"

test.each([
  ["light", "light"],
  ["dark", "dark"],
  ["system", "dark"],
  ["no theme", "dark"],
  ["", "dark"],
])("with the theme %j on a dark system the page is %s", (theme, look) => {
  const classes = new Set(["light", "other"])
  const classList = {
    add: (name: string) => classes.add(name),
    remove: (...names: string[]) => names.forEach(name => void classes.delete(name)),
  }
  vi.stubGlobal("document", { documentElement: { classList, dataset: {} }, getAnimations: () => [] })
  vi.stubGlobal("matchMedia", () => ({ matches: true }))
  applyTheme(theme as Theme)
  expect([...classes]).toEqual(["other", look])
})
