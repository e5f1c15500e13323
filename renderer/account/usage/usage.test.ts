/*
 * Checks the helpers that turn raw platform values into text: amounts, media URLs, labels of
 * charges and date ranges. They are called directly, without a store or host. Many inputs are
 * incomplete or malformed on purpose, since the helpers must then return a fallback instead of
 * throwing.
 */
import { expect, test } from "vitest"
import { formatCoins } from "./charges/format-coins.ts"
import { mediaFileName, mediaKind } from "./charges/media-urls.ts"
import { sourceLabel, toModelOptions, toSourceOptions } from "./charges/source-options.ts"
import { rangeOf } from "./records/date-range.ts"

// Thousands are grouped and at least one decimal is shown. 1e-7 must not appear in exponent form,
// and what isn't a number counts as 0.
test.each([
  [1234, "1,234.0"],
  ["0.5", "0.5"],
  [1e-7, "0.0000001"],
  [9 * 1.37, "12.33"],
  [-1200.25, "-1,200.25"],
  ["free", "0.0"],
  [undefined, "0.0"],
])("%j coins are shown as %s", (coins, text) => expect(formatCoins(coins)).toBe(text))

// Of two URLs joined by a comma, the last gives the name. A file in the query can decide the kind
// but not the name, as "download?file=cat.png#1" shows. "100%.pdf" is no valid percent-encoding,
// so it must stay as it is.
test.each([
  ["https://made.example/a/mug%201.PNG?sign=4.2", "image", "mug 1.PNG"],
  ["https://made.example/a.png,https://made.example/b.png", "image", "b.png"],
  ["https://made.example/talk.ogg#t=3", "video", "talk.ogg"],
  ["https://made.example/talk.mp3", "audio", "talk.mp3"],
  ["https://made.example/", undefined, "download"],
  ["https://made.example/download?file=cat.png#1", "image", "download"],
  ["files/100%.pdf?x", undefined, "100%.pdf"],
])("finds the kind and file name of the media URL %s", (url, kind, name) =>
  expect([mediaKind(url), mediaFileName(url)]).toEqual([kind, name]),
)

test("a charge for a chat is labelled with its model, any other with its source", () => {
  const sources = toSourceOptions([
    { sourceValue: "auto", sourceCode: "1", sourceName: "Automatic" },
    { sourceValue: "chat", sourceCode: 5, sourceName: "Chat", sourceType: "CHAT_MODEL" },
    { sourceValue: "image", sourceCode: "21", sourceName: "Pictures", sourceType: "MEDIA" },
  ])
  // Values are trimmed and the first of two equal ones wins, so "pro" is labelled "Pro", not
  // "Twice".
  const models = toModelOptions([
    { dictValue: " pro ", dictLabel: "Pro", status: "0" },
    { dictValue: "pro", dictLabel: "Twice" },
    { dictValue: "old", dictLabel: "Old", status: 1 },
  ])
  const of = (source: string | number | null, dimensionInfo = '{"model":"pro"}') =>
    sourceLabel({ source, dimensionInfo }, sources, models)
  expect(of(5)).toBe("Pro")
  // Source 8 is not in the list, yet it is labelled with its model. The raw name "old" appears
  // rather than the label of the entry with status 1.
  expect(of("8", '{"model":"old"}')).toBe("old")
  // Details that can't be parsed name no model, so the label falls back to the source.
  expect(of(5, "{cut")).toBe("Chat")
  expect(of(21)).toBe("Pictures")
  expect([of("1"), of(null)]).toEqual(["1", "-"])
})

test("today's date range begins at midnight, a week's exactly seven days ago", () => {
  // Months count from 0, so this is 3 January in local time, and the week reaches back into the
  // previous year.
  const now = new Date(2026, 0, 3, 9, 5, 7)
  expect(rangeOf("today", now)).toEqual(["2026-01-03 00:00:00", "2026-01-03 09:05:07"])
  expect(rangeOf("week", now)).toEqual(["2025-12-27 09:05:07", "2026-01-03 09:05:07"])
  expect(rangeOf("all", now)).toBeNull()
})
