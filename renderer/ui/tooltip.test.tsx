import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { Tooltip, TooltipProvider } from "./tooltip.tsx"

test.each([
  ["adds to the name describes its element", false],
  ["repeats the name isn't announced again", true],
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
