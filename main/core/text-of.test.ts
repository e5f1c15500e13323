import { expect, test } from "vitest"
import { messageOf } from "./text-of.ts"

const failure = (message: string, fields: object) => Object.assign(new Error(message), fields)

test.each([
  [failure("ENOSPC: no space left on device, write", { code: "ENOSPC" }), "The disk is full"],
  [
    failure("UNKNOWN: …", { code: "UNKNOWN", errno: -122, path: "/home/a/b.json" }),
    "The disk is full: /home/a/b.json",
  ],
  [failure("EROFS: …", { code: "EROFS", path: "/mnt/a" }), "The disk can only be read: /mnt/a"],
  [
    failure("EEXIST: …", { code: "EEXIST", syscall: "rename", path: "/mnt/a.csv" }),
    "Somebody else has the file open: /mnt/a.csv",
  ],
  [
    failure("ENOSPC: System limit for number of file watchers reached", { code: "ENOSPC", syscall: "watch" }),
    "ENOSPC: System limit for number of file watchers reached",
  ],
  [failure("No such bot", { code: "constructor" }), "No such bot"],
  ["just a text", "just a text"],
])("an error's message names the disk that is full or read-only: %s", (error, message) => {
  expect(messageOf(error)).toBe(message)
})
