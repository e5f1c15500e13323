import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { Tooltip, TooltipProvider } from "./tooltip.tsx"

test.each([
  ["says more than the name describes its element", false],
  ["repeats the name is not said once more", true],
])("a tooltip that %s", (_, isName) => {
  const page = renderToStaticMarkup(
    <TooltipProvider>
      <Tooltip open isName={isName} label="Attach files">
        <button type="button" aria-label="Attach files" />
      </Tooltip>
    </TooltipProvider>,
  )
  expect(page.includes("aria-describedby")).toBe(!isName)
})
