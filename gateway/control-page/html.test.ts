import { expect, test } from "vitest"
import { html } from "./html.ts"

test("values are escaped, parts of the page are not, and missing or false ones leave no text", () => {
  const page = html`<p>${0}${"<b>"}${[html`<i>${"&"}</i>`, "'"]}${undefined}${null}${false}</p>`
  expect(page.text).toBe("<p>0&lt;b&gt;<i>&amp;</i>&#39;</p>")
})
