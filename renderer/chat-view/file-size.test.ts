import { expect, test } from "vitest"
import { formatAttachmentSize } from "./file-size.ts"

test.each([
  [1023, "1023 B"],
  [1024, "1.0 KB"],
  [1024 ** 2 - 1, "1024.0 KB"],
  [1.5 * 1024 ** 2, "1.50 MB"],
  [5 * 1024 ** 4, "5120.00 GB"],
])("%d bytes are shown as %s", (bytes, text) => expect(formatAttachmentSize(bytes)).toBe(text))
