import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { WorkingButton } from "./working-button.tsx"

test("a working button is marked as disabled for screen readers", () => {
  const render = (work: string | false) =>
    renderToStaticMarkup(<WorkingButton work={work}>Save</WorkingButton>)
  expect(render("Saving")).toContain('aria-disabled="true"')
  expect(render(false)).not.toContain("aria-disabled")
})
