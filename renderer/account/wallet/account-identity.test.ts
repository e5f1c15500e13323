/*
 * Checks the texts that accountIdentity derives from complete, partial and absent profiles.
 */
import { expect, test } from "vitest"
import { accountIdentity } from "./account-identity.ts"

// A blank nickname counts as missing. The fox takes two UTF-16 units, so the initial must be a
// whole code point. Without a profile the initial is "U", not the first letter of primary.
test.each([
  [
    { nickName: " ", userName: "alice" },
    { primary: "alice", handle: "", initial: "A" },
  ],
  [
    { nickName: "Bob", userName: "bob123" },
    { primary: "Bob", handle: "bob123", initial: "B" },
  ],
  [{ nickName: "🦊 Fox" }, { primary: "🦊 Fox", handle: "", initial: "🦊" }],
  [null, { primary: "LumarixAI", handle: "", initial: "U" }],
])("finds name, handle and initial of the account %o", (info, identity) =>
  expect(accountIdentity(info)).toMatchObject(identity),
)
