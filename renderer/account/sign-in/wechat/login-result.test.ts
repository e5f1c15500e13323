/*
 * Checks which state a response is mapped to, above all that 601 means waiting unless a phone has
 * to be bound, and that 200 without a key is still waiting.
 */
import { expect, test } from "vitest"
import { readWechatResult } from "./login-result.ts"

/**
 * Has no code of its own, so the 601 around it counts.
 */
const wechatUser = { status: "PHONE_BIND_REQUIRED", authTicket: "ticket" }

test.each([
  ["not scanned yet", { code: 601 }, { kind: "waiting" }],
  ["an empty response", {}, { kind: "waiting" }],
  ["confirmed, but still without a key", { code: 200, data: null }, { kind: "waiting" }],
  ["a phone number has to be bound", { code: "601", data: wechatUser }, { kind: "bind", wechatUser }],
  [
    "no account is bound",
    { code: 200, data: { bindRequired: "1" } },
    { kind: "unbound", message: "微信未绑定系统账号" },
  ],
  [
    "signed in with a key",
    { code: 200, data: { apiKey: "key" } },
    { kind: "signed-in", response: { code: 200, data: { apiKey: "key" } } },
  ],
])("reads the state of a WeChat login: %s", (_, response, result) =>
  expect(readWechatResult(response)).toEqual(result),
)

// `toThrow` looks for a substring, so this would pass with the spaces left in, too.
test("a rejected WeChat login throws the platform's message", () => {
  expect(() => readWechatResult({ code: 500, msg: " 已停用 " })).toThrow("已停用")
})
