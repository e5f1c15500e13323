import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import { openPage } from "./open-page.ts"

let page: Page
let close: (() => Promise<void>) | undefined

beforeAll(async () => {
  ;({ page, close } = await openPage("/"))
  await page.getByTestId("acp-chat-timeline").waitFor()
  await page.evaluate(html => document.body.insertAdjacentHTML("beforeend", html), text)
})
afterAll(() => close?.())

const text = `<div class="wide" id="all" style="color:red"><h2>Flights</h2>
<p>On <strong style="border:0 solid">Tuesday</strong> <button>Copy</button></p>
<table><tbody><tr><td id="a">TP 571</td><td id="b">129 €</td></tr></tbody></table>
<ul><li id="c">Passport</li><li id="d">Tickets</li></ul>
<pre><code><span id="e">a = 1</span>
<span id="f">b = 2</span></code></pre>
<p id="g"><span class="katex"><math><mi>E</mi><annotation>E^2</annotation></math><span aria-hidden="true">E</span></span></p></div>
<div class="whitespace-pre-wrap" id="h">if a:\n  b()</div><p id="i">Fine</p><p id="j">(שלום) PC.</p>
<table><tbody><tr><td id="k">007</td><td>+491701234567</td><td id="l">12</td></tr></tbody></table>`

test.each([
  [
    "all",
    "all",
    /^<h2>Flights<\/h2>\n<p>On <strong>Tuesday<\/strong> <\/p>\n<table>.*<p><span>E\^2<\/span><\/p>$/s,
  ],
  ["a", "b", "<table><tbody><tr><td>TP 571</td><td>129 €</td></tr></tbody></table>"],
  ["b", "b", "129 €"],
  ["c", "d", "<ul><li>Passport</li><li>Tickets</li></ul>"],
  ["e", "f", "<pre><code><span>a = 1</span>\n<span>b = 2</span></code></pre>"],
  ["h", "h", "if a:<br>&nbsp; b()"],
  ["h", "i", "<div>if a:<br>&nbsp; b()</div><p>Fine</p>"],
  ["i", "j", '<p>Fine</p><p dir="rtl" style="text-align: right;">(שלום) PC.</p>'],
  ["k", "l", /(<td sdnum="1033;0;@" style="mso-number-format:'\\@'">[^<]+<\/td>){2}<td>12<\/td>/],
])("copying from element %s to %s gives HTML without the page's styles", async (from, to, expected) => {
  const copied = await page.evaluate(
    ([from, to]) => {
      const [start, end] = [document.getElementById(from!)!, document.getElementById(to!)!]
      getSelection()!.setBaseAndExtent(start, 0, end, end.childNodes.length)
      const clipboardData = new DataTransfer()
      start.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true }))
      return { html: clipboardData.getData("text/html"), text: clipboardData.getData("text/plain") }
    },
    [from, to],
  )
  if (typeof expected === "string") expect(copied.html).toBe(expected)
  else expect(copied.html).toMatch(expected)
  expect(copied.text).not.toContain("<")
})

test("copying part of a formula copies its source once, and keeps the selection", async () => {
  const copied = await page.evaluate(() => {
    const sign = document.querySelector("#g [aria-hidden]")!.firstChild!
    getSelection()!.setBaseAndExtent(sign, 1, sign, 0)
    const clipboardData = new DataTransfer()
    sign.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true }))
    const { anchorNode, anchorOffset, focusOffset } = getSelection()!
    return [clipboardData.getData("text/plain"), anchorNode === sign, anchorOffset, focusOffset]
  })
  expect(copied).toEqual(["E^2", true, 1, 0])
})

test("a formula is copied with its dollars if text is copied with it", async () => {
  const copied = await page.evaluate(() => {
    const [formula, next] = [document.getElementById("g")!, document.getElementById("i")!]
    getSelection()!.setBaseAndExtent(formula, 0, next, 1)
    const clipboardData = new DataTransfer()
    formula.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true }))
    return clipboardData.getData("text/plain")
  })
  expect(copied).toMatch(/^\$E\^2\$\n/)
})

test.each([
  // Many diagrams have HTML in them for their labels.
  [
    "an SVG image is copied as PNG",
    "image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='30' height='20'><foreignObject/></svg>",
    /^<img .*src="data:image\/png;base64,[^"]+" width="30" height="20">$/,
  ],
  ["a missing image is copied as its alternative text", ",", /^Plan$/],
])("%s", async (_, data, expected) => {
  const html = await page.evaluate(async address => {
    const image = new Image()
    image.alt = "Plan"
    image.src = address
    document.getElementById("i")!.replaceChildren(image)
    await image.decode().catch(() => {})
    getSelection()!.selectAllChildren(image.parentElement!)
    const clipboardData = new DataTransfer()
    image.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true }))
    return clipboardData.getData("text/html")
  }, `data:${data}`)
  expect(html).toMatch(expected)
})

test("copying a reply puts both its Markdown and its HTML on the clipboard", async () => {
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"])
  await page.getByTestId("acp-assistant-copy").last().click()
  const read = () =>
    page.evaluate(async () => {
      const [item] = await navigator.clipboard.read()
      return Promise.all(["text/plain", "text/html"].map(async type => (await item!.getType(type)).text()))
    })
  await expect.poll(read).toEqual([expect.stringContaining("|---|"), expect.stringContaining("<table>")])
})
