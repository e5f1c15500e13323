import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { TooltipProvider } from "../../ui/tooltip.tsx"
import { AcpGeneratedImagePart } from "./image-part.tsx"

test.each([
  ["data:image/png;base64,AAAA", true],
  ["https://example.com/a.png?secret", false],
])("whether the image %s is loaded without the user's consent: %s", (source, isLoaded) => {
  const html = renderToStaticMarkup(
    <TooltipProvider>
      <AcpGeneratedImagePart part={{ kind: "image", source }} />
    </TooltipProvider>,
  )
  expect(html.includes(`src="${source}"`)).toBe(isLoaded)
})
