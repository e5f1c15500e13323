import { expect, test } from "vitest"
import { guessEncoding } from "./guess-encoding.ts"

/** The first lines of bank statements, in Base64, as LibreOffice saved them. */
test.each([
  ["GB18030", "yNXG2jvVqtKqO73wtu4KMjAyNi0wMS0wMzu157fROzEyMCw1MA==", "电费"],
  ["Shift_JIS", "k/qVdDuT4JdlO4vginoKMjAyNi0wMS0wMzuTZItDkeM7MTIwNTA=", "電気代"],
  ["Shift_JIS", "joGWvDuPWo+KCo5Sk2ORvphZO5OMi56Tc5DnkeOTY4vmCg==", "山田太郎"],
  ["GB18030", "0NXD+yy157uwCtXFzrAsMTM4CsDuxMgsMTM5Cg==", "张伟"],
  ["GB18030", "uuzJ1cji", "红烧肉"],
  ["EUC-KR", "s6/CpTuzu7/rO7HdvtcKMjAyNi0wMS0wMzvA/LHiIL/ksd07MTIwNTA=", "전기 요금"],
  [
    "windows-1251",
    "xODy4DvO7+jx4O3o5TvR8+zs4AowMy4wMS4yMDI2O87v6+Dy4CDz8evz4yDx4v/n6DstMzUwLDAw",
    "Оплата услуг связи",
  ],
  ["windows-1251", "xMDSwDvNwMfNwNfFzcjFO9HTzMzACjAzLjAxLjIwMjY7z9DOxNPK0ts7LTM1MCwwMA==", "ПРОДУКТЫ"],
  ["KOI8-R", "9+Xy8+nxIOTs8SDw5f7h9OkK8/Dp8+/rIPTv9+Hy7/cg7uEg8+vs4eTlCg==", "ДЛЯ ПЕЧАТИ"],
  [
    "windows-1250",
    "RGF0YTtPcGlzO0t3b3RhCjIwMjYtMDEtMDM7UKNBVE5PjMYgS0FSVKUgr0FCS0Ego9NEjzstMTIsNTAKMjAyNi0wMS0wNDtQUlpFTEVXIFBSWllDSE9EWqVDWTszMDAsMDA=",
    "PŁATNOŚĆ KARTĄ ŻABKA",
  ],
  [
    "windows-1250",
    "RGF0YTtPcGlzO0t3b3RhCjIwMjYtMDEtMDM7ULNhdG5vnOYga2FydLkgr2Fia2E7LTEyLDUwCjIwMjYtMDEtMDQ7UHJ6ZWxldyB3eWNob2R6uWN5Oy0zMDAsMDAKMjAyNi0wMS0wNTtXeW5hZ3JvZHplbmllIHphIGdydWR6aWXxOzUwMDAsMDA=",
    "Płatność kartą Żabka",
  ],
  [
    "windows-1252",
    "RGF0YTtEZXNjcml6aW9uZTtJbXBvcnRvCjAzLzAxLzIwMjY7QWRkZWJpdG8gc29jaWV04CBlbGV0dHJpY2E7LTg4LDIwIIA=",
    "società elettrica;-88,20 €",
  ],
  ["windows-1252", "Q2UgdGFwaXMgYSDpdOkg9HTpLgo=", "a été ôté"],
  [
    "ISO-8859-15",
    "QnVjaHVuZ3N0YWc7VmVyd2VuZHVuZ3N6d2VjaztCZXRyYWcKMDMuMDEuMjAyNjvcYmVyd2Vpc3VuZyBN/GxsZXI7LTEyMCw1MCCk",
    "Überweisung Müller;-120,50 €",
  ],
  ["UTF-8", Buffer.from("Grüße an Jörg").subarray(0, 13).toString("base64"), "Grüße an J"],
])("recognises a text in %s", (encoding, base64, words) => {
  const bytes = Buffer.from(base64, "base64")
  expect(guessEncoding(bytes)).toBe(encoding)
  expect(new TextDecoder(encoding).decode(bytes)).toContain(words)
})
