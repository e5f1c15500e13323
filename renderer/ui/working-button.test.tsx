import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { WorkingButton } from "./working-button.tsx"

test("a screen reader hears that a working button takes no click", () => {
  const draw = (work: string | false) => renderToStaticMarkup(<WorkingButton work={work}>Save</WorkingButton>)
  expect(draw("Saving")).toContain('aria-disabled="true"')
  expect(draw(false)).not.toContain("aria-disabled")
})
