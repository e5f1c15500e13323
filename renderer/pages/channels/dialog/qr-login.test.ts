import { expect, test } from "vitest"
import { codeImage } from "./qr-login.ts"

test.each([
  [{ qr: " iVBORw0KGgo " }, "data:image/png;base64,iVBORw0KGgo"],
  [{ qr: "data:image/png;base64,iVBO", raw: "https://other" }, "data:image/png;base64,iVBO"],
  [{ qr: "", raw: "https://example.com/code.png" }, "https://example.com/code.png"],
  [{ raw: "2@abc" }, undefined],
  [undefined, undefined],
])("the code in %j", (payload, image) => {
  expect(codeImage(payload)).toBe(image)
})
